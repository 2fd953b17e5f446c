#include "ui/shell/Credits.h"

#include <algorithm>
#include <memory>

#include "ui/kit/Collapsible.h"

namespace Torvane::UI {

namespace {

constexpr std::string_view Space = " \t\r\v\f";

std::string_view Trim(std::string_view text, std::string_view characters = Space) {
    const std::size_t begin = text.find_first_not_of(characters);
    return begin == text.npos ? std::string_view() : text.substr(begin, text.find_last_not_of(characters) + 1 - begin);
}

bool Contains(std::string_view text, std::string_view part) { return text.find(part) != text.npos; }

/// All of it where there is no separator behind the first character.
std::string Before(std::string_view text, std::string_view separator) {
    const std::size_t at = text.find(separator);
    return std::string(at == text.npos || at == 0 ? text : text.substr(0, at));
}

std::string WithoutCode(std::string_view text) {
    std::string rest;
    while (true) {
        const std::size_t begin = text.find('`');
        const std::size_t end = begin == text.npos ? text.npos : text.find('`', begin + 1);
        if (end == text.npos) return rest + std::string(text);
        // Two marks without anything between them are no code.
        rest += text.substr(0, end == begin + 1 ? end : begin);
        text.remove_prefix(end == begin + 1 ? end : end + 1);
    }
}

std::vector<std::string_view> Cells(std::string_view line) {
    line = Trim(line, "|");
    std::vector<std::string_view> cells;
    while (true) {
        const std::size_t end = line.find('|');
        cells.push_back(Trim(line.substr(0, end)));
        if (end == line.npos) return cells;
        line.remove_prefix(end + 1);
    }
}

void ReadRow(std::string_view line, std::string_view section, Credits::Document& document) {
    if (line.starts_with("|---") || Contains(line, "作品 Title")) return;
    const auto cells = Cells(line);
    const auto cell = [&](std::size_t i) { return std::string(cells[i]); };
    if (Contains(section, "CC BY") && cells.size() >= 6)
        document.Attribution.push_back({cell(0), cell(1), cell(2), cell(3), Credits::Used(cells[4]), Credits::Chinese(cells[5])});
    else if (Contains(section, "CC0") && cells.size() >= 5)
        document.PublicDomain.push_back(
            {cell(0), cell(1), cell(2), "CC0 1.0", Credits::Used(cells[3]), Credits::Chinese(cells[4])});
}

}  // namespace

bool Credits::ContainsCjk(std::string_view text) {
    for (std::size_t i = 0; i + 2 < text.size(); i++) {
        const auto lead = static_cast<unsigned char>(text[i]), next = static_cast<unsigned char>(text[i + 1]);
        if ((lead == 0xE4 && next >= 0xB8) || (lead >= 0xE5 && lead <= 0xE9)) return true;
    }
    return false;
}

std::string Credits::Used(std::string_view cell) {
    constexpr std::string_view open = "（", close = "）", comma = "，";
    std::string parts;
    for (std::size_t begin = cell.find(open); begin != cell.npos; begin = cell.find(open, begin)) {
        begin += open.size();
        const std::size_t end = cell.find(close, begin);
        if (end == cell.npos) break;
        if (!parts.empty()) parts += "；";
        parts += cell.substr(begin, end - begin);
    }
    if (!parts.empty()) return parts;
    const std::string plain = WithoutCode(cell);
    std::string_view rest = Trim(plain, " ,");
    while (rest.starts_with(comma)) rest = Trim(rest.substr(comma.size()), " ,");
    while (rest.ends_with(comma)) rest = Trim(rest.substr(0, rest.size() - comma.size()), " ,");
    return std::string(rest);
}

std::string Credits::Chinese(std::string_view cell) { return Before(cell, " / "); }

std::string Credits::LicenseName(std::string_view cell) { return Before(cell, " — "); }

Credits::Document Credits::Parse(std::string_view markdown) {
    Document document;
    std::string_view section;
    while (!markdown.empty()) {
        const std::size_t end = markdown.find('\n');
        const std::string_view line = Trim(markdown.substr(0, end));
        markdown.remove_prefix(end == markdown.npos ? markdown.size() : end + 1);
        if (line.starts_with("## ")) {
            section = line;
        } else if (line.starts_with("# ") || line.empty()) {
            continue;
        } else if (line.starts_with("|")) {
            ReadRow(line, section, document);
        } else if (ContainsCjk(line)) {
            if (section.empty() && document.Intro.empty()) document.Intro = line;
            if (Contains(section, "合成") && document.Synthesised.empty()) document.Synthesised = line;
        }
    }
    return document;
}

Label& Credits::Selectable(const Text& text, std::string_view classes, Element& parent) {
    Label& label = Ui::Text(text, classes, parent);
    label.SetSelectable(true);
    return label;
}

void Credits::Build(Element& parent, std::string_view markdown, const Text& fontLicense) {
    const Document document = Parse(markdown);
    if (!document.Intro.empty()) Ui::Text(document.Intro, "body-text body-text--muted", parent);

    if (!document.Attribution.empty()) {
        Ui::Text("录音素材（CC BY 4.0，须署名）", "credits__heading", parent);
        for (const Row& row : document.Attribution) {
            Element& credit = Ui::Box("credit", parent);
            Ui::Text(row.Title, "credit__title", credit);
            Ui::Text("作者 " + row.Author + " · " + LicenseName(row.License), "credit__author", credit);
            Selectable(row.Link, "credit__link", credit);
            if (!row.UsedIn.empty()) Ui::Text("用于：" + row.UsedIn, "credit__line", credit);
            if (!row.Changes.empty()) Ui::Text("改动：" + row.Changes, "credit__line", credit);
        }
        Ui::Text("许可证：CC BY 4.0 — https://creativecommons.org/licenses/by/4.0/", "credit__license", parent);
    }
    if (!document.PublicDomain.empty()) {
        Ui::Text("录音素材（CC0 公共领域，无署名义务，仍列出）", "credits__heading", parent);
        for (const Row& row : document.PublicDomain) {
            Element& credit = Ui::Box("credit credit--compact", parent);
            Ui::Text(row.Title, "credit__title", credit);
            Ui::Text("作者 " + row.Author + " · CC0 1.0", "credit__author", credit);
            if (!row.UsedIn.empty()) Ui::Text("用于：" + row.UsedIn, "credit__line", credit);
        }
    }
    if (!document.Synthesised.empty()) {
        Ui::Text("合成部分", "credits__heading", parent);
        Ui::Text(document.Synthesised, "body-text body-text--muted", parent);
    }

    Ui::Text("字体", "credits__heading", parent);
    Ui::Text("界面字体：思源黑体 Noto Sans SC（SIL Open Font License 1.1）。", "body-text", parent);
    auto& license = parent.Make<Collapsible>("SIL OFL 1.1", "字体许可全文", false);
    license.AddClass("collapsible--flat");
    Ui::Text(fontLicense, "license-text", license.Content);
}

}  // namespace Torvane::UI
