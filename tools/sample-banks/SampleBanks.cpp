// Makes the sample banks that the app is delivered with: sample-banks DIRECTORY. Every run writes the same bytes.
#include <cstdio>
#include <exception>
#include <filesystem>
#include <fstream>

#include "sample-banks/CycleLibrary.h"
#include "sample-banks/Shots.h"

using namespace Torvane;

namespace {

void Save(const std::filesystem::path& file, const SampleBanks::Library& library) {
    const std::string bytes = Audio::AudioBank::Write(library.SampleRate, "synthesised", library.Clips);
    std::ofstream out(file, std::ios::binary);
    out << bytes;
    if (!out.flush()) throw std::runtime_error("Cannot write " + file.string());
}

}  // namespace

int main(int argc, char** argv) {
    if (argc != 2) {
        std::fprintf(stderr, "usage: sample-banks DIRECTORY\n");
        return 2;
    }
    try {
        const std::filesystem::path folder = argv[1];
        std::filesystem::create_directories(folder);
        for (const char* name : {"v8", "v10", "i4", "diesel"})
            Save(folder / (std::string(name) + ".qvab"), SampleBanks::MakeCycles(name));
        Save(folder / "shots.qvab", SampleBanks::MakeShots());
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
}
