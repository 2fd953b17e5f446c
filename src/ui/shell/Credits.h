#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "ui/kit/Ui.h"

namespace Torvane::UI {

/// Where the app's sounds and fonts come from.
struct Credits {
    struct Row {
        std::string Title, Author, Link, License, UsedIn, Changes;
    };
    struct Document {
        std::string Intro;
        /// Must be named.
        std::vector<Row> Attribution;
        std::vector<Row> PublicDomain;
        /// What is said of sounds that the app made itself.
        std::string Synthesised;
    };

    /// Reads the delivered text: headings, table rows and single lines; everything else is ignored.
    static Document Parse(std::string_view markdown);
    /// Adds them to the parent, and the licence of the font below.
    static void Build(Element& parent, std::string_view markdown, const Text& fontLicense);
    /// The user can select its text, to copy a link.
    static Label& Selectable(const Text& text, std::string_view classes, Element& parent);

    // What the cells of a table say to a reader
    /// What stands in full-width parentheses is for that reader, the rest for whoever builds the sounds.
    static std::string Used(std::string_view cell);
    static std::string Chinese(std::string_view cell);
    static std::string LicenseName(std::string_view cell);
    /// Characters from U+4E00 to U+9FFF.
    static bool ContainsCjk(std::string_view text);
};

}  // namespace Torvane::UI
