#include <benchmark/benchmark.h>

#include "physics/values/Js.h"
#include "physics/values/JsMath.h"
#include "physics/values/JsonText.h"

using namespace Torvane::Physics;

namespace {

// Records of the shape of the delivered data files, about 2 MB of text.
JsonValue DataFile() {
    JsonValue records = Js::Arr();
    for (int i = 0; i < 5600; ++i) {
        JsonValue record = Js::Obj();
        record.Set("id", "engine-" + std::to_string(i)).Set("label", "4.0 V8 双涡轮").Set("turbo", i % 2 == 0);
        for (int k = 0; k < 12; ++k) record.Set("value" + std::to_string(k), i * 0.37 + k);
        record.Set("points", Js::NumArray({1, 2.5, 3.25, 1200, 6500}));
        records.Add(record);
    }
    return records;
}

void ParseText(benchmark::State& state) {
    const std::string text = JsonWriter::Write(DataFile(), false);
    for (auto _ : state) benchmark::DoNotOptimize(JsonReader::Parse(text, false));
    state.SetBytesProcessed(static_cast<std::int64_t>(state.iterations() * text.size()));
}
BENCHMARK(ParseText)->Unit(benchmark::kMillisecond);

void WriteText(benchmark::State& state) {
    const JsonValue data = DataFile();
    const std::size_t size = JsonWriter::Write(data, false).size();
    for (auto _ : state) benchmark::DoNotOptimize(JsonWriter::Write(data, false));
    state.SetBytesProcessed(static_cast<std::int64_t>(state.iterations() * size));
}
BENCHMARK(WriteText)->Unit(benchmark::kMillisecond);

void NumberText(benchmark::State& state) {
    double value = 0.1;
    for (auto _ : state) {
        benchmark::DoNotOptimize(JsMath::NumberToString(value));
        value = value * 1.0000001 + 0.01;
    }
    state.SetItemsProcessed(state.iterations());
}
BENCHMARK(NumberText);

void ReadMember(benchmark::State& state) {
    const JsonValue object = Js::Obj();
    for (int i = 0; i < 30; ++i) object.Set("member" + std::to_string(i) + "Name", i);
    for (auto _ : state) benchmark::DoNotOptimize(Js::Num(object, "member23Name"));
}
BENCHMARK(ReadMember);

}  // namespace
