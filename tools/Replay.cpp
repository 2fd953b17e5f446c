// Plays a scenario through the simulation and prints its answer, a JSON value a line.
#include <cstdio>
#include <exception>
#include <fstream>
#include <iterator>

#include "physics/simulation/Scenario.h"
#include "physics/values/JsonText.h"

int main(int argc, char** argv) {
    using namespace Torvane::Physics;
    if (argc != 2) {
        std::fprintf(stderr, "usage: replay SCENARIO.json\n");
        return 2;
    }
    try {
        std::ifstream file(argv[1]);
        if (!file) throw std::runtime_error(std::string("Cannot read ") + argv[1]);
        const std::string text((std::istreambuf_iterator<char>(file)), {});
        PlayScenario(JsonReader::Parse(text, true),
                     [](const JsonValue& line) { std::printf("%s\n", JsonWriter::Write(line, false).c_str()); });
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
}
