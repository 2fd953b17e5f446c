#include "audio/platform/AudioTestPanel.h"

#include <imgui.h>

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "audio/AudioBenchmark.h"
#include "platform/app/Application.h"
#include "platform/audio/AudioOutput.h"
#include "platform/system/Log.h"
#include "platform/system/SystemInfo.h"
#include "runtime/SimulationBridge.h"

namespace Torvane::Audio {

using Platform::Application;

namespace {

constexpr const char* Engines[] = {"v8",  "hellcat", "f20c",    "supra2jz",  "brz",     "v12",
                                   "w16", "rotary",  "cbr1000", "cummins67", "tractor1"};
constexpr const char* MeasuredEngines[] = {"v8", "v12", "rotary", "cummins67"};
// In seconds
constexpr double StartHold = 1.2, BenchmarkDelay = 2.5, BenchmarkLength = 20;

}  // namespace

void AudioTestPanel::Started() {
    Application::Current()->ShowsDebugPanels = true;
    if (_benchmarkOnStart) Application::Current()->After(BenchmarkDelay, *this, [this] { StartBenchmark(); });
}

void AudioTestPanel::Destroyed() { _benchmark.Join(); }

void AudioTestPanel::Say(std::string text) {
    const std::lock_guard lock(_textLock);
    _text = std::move(text);
}

void AudioTestPanel::StartEngine(Runtime::SimulationBridge& bridge) {
    if (bridge.BeginStartHold(false) == Runtime::StartRequestResult::NeedsRiskAcknowledgement) bridge.BeginStartHold(true);
    Application::Current()->After(StartHold, *this, [this] {
        if (_runner.Bridge()) _runner.Bridge()->ReleaseStartHold();
    });
}

void AudioTestPanel::SetThrottle(Runtime::SimulationBridge& bridge, float percent) {
    _throttle = percent;
    bridge.SetControlValue("throttle", static_cast<double>(percent));
    bridge.SetPressed(percent > 0);
}

void AudioTestPanel::DrawDebugPanel() {
    const ImVec2 screen = ImGui::GetIO().DisplaySize;
    ImGui::SetNextWindowPos({10, 10});
    ImGui::SetNextWindowSize({screen.x - 20, screen.y - 20});
    ImGui::Begin("引擎声音测试 / Engine audio test", nullptr,
                 ImGuiWindowFlags_NoResize | ImGuiWindowFlags_NoMove | ImGuiWindowFlags_NoCollapse);
    if (Runtime::SimulationBridge* bridge = _runner.Bridge()) {
        DrawDriving(*bridge);
        DrawEngineChoice(*bridge);
        DrawSound();
        ImGui::BeginDisabled(_benchmark.IsRunning());
        if (ImGui::Button("CPU 基准测试 Benchmark (≈1 min)", {0, 40})) StartBenchmark();
        ImGui::EndDisabled();
        const std::lock_guard lock(_textLock);
        ImGui::TextUnformatted(_text.c_str());
    } else {
        ImGui::TextUnformatted("simulation not ready");
    }
    ImGui::End();
}

void AudioTestPanel::DrawDriving(Runtime::SimulationBridge& bridge) {
    const auto button = [](const char* label, float height) {
        const bool clicked = ImGui::Button(label, {0, height});
        ImGui::SameLine();
        return clicked;
    };
    if (button("启动 Start", 44)) StartEngine(bridge);
    if (button("熄火 Stop", 44)) bridge.StopEngine();
    if (button("挡位 − Gear", 44)) bridge.Shift(-1);
    if (button("挡位 + Gear", 44)) bridge.Shift(1);
    ImGui::NewLine();
    float throttle = _throttle;
    if (ImGui::SliderFloat("油门 Throttle", &throttle, 0, 100, "%.0f%%")) SetThrottle(bridge, throttle);
    if (button("全油门 WOT", 40)) SetThrottle(bridge, 100);
    if (button("松油 Lift", 40)) SetThrottle(bridge, 0);
    ImGui::NewLine();
}

void AudioTestPanel::DrawEngineChoice(Runtime::SimulationBridge& bridge) {
    ImGui::Text("发动机 Engine: %s", bridge.Model.State.EngineType.Str().c_str());
    ImGui::SameLine();
    if (!ImGui::Button("下一台 Next")) return;
    _engine = (_engine + 1) % std::size(Engines);
    if (bridge.EngineState() == "off")
        bridge.ApplyTuning([this](Tuning::TuningModel& model) { model.SelectEngine(Engines[_engine]); });
    else
        Say("先熄火再换发动机 (stop the engine first)");
}

void AudioTestPanel::DrawSound() {
    EngineSoundEngine* engine = _audio.Engine();
    if (!engine) return;
    bool interior = engine->Interior();
    if (ImGui::Checkbox("车内 Interior", &interior)) engine->SetInterior(interior);
    ImGui::SameLine();
    ImGui::SetNextItemWidth(160);
    float volume = engine->MasterVolume();
    if (ImGui::SliderFloat("音量 Volume", &volume, 0, 2, "%.2f")) engine->SetMasterVolume(volume);

    const AudioStats& stats = engine->Stats;
    const auto number = [](const auto& value) { return static_cast<double>(value); };
    ImGui::Text("rpm %.0f  load %.2f  grains %d  pops %lld+%lld  cuts %lld  latency %.0f ms", number(stats.Rpm),
                number(stats.Load), stats.ActiveGrains.load(), static_cast<long long>(stats.PopsFired),
                static_cast<long long>(stats.Crackles), static_cast<long long>(stats.LimiterCuts), number(stats.LatencyMs));
    const double playedMs = number(stats.Samples) / engine->SampleRate * 1000;
    ImGui::Text("audio CPU %.2f%%  last block %.3f ms  max %.3f ms  peak %.1f dBFS  source %s",
                stats.TotalRenderMs / std::max(0.001, playedMs) * 100, stats.LastRenderMs.load(), stats.MaxRenderMs.load(),
                20 * std::log10(std::max(1e-6, number(stats.PeakOut))), stats.Source.Str().c_str());
}

void AudioTestPanel::StartBenchmark() {
    if (_benchmark.IsRunning() || !_audio.Engine() || !_runner.Model()) return;
    struct Job {
        std::string Engine;
        Tuning::TuningModel::SimulationInput Input;
    };
    std::vector<Job> jobs;
    const Tuning::TuningModel factory = Tuning::TuningModel::CreateDefault(_runner.Model()->Catalog);
    for (const char* id : MeasuredEngines) {
        try {
            jobs.push_back({id, Tuning::TuningModel::Configure(factory.Catalog, factory.State, Text(id))});
        } catch (const std::exception& fault) {
            Platform::Log::Warning(std::string("bench: ") + id + " " + fault.what());
        }
    }
    const Platform::AudioOutput& output = Application::Current()->GetAudio();
    const int rate = output.SampleRate(), block = output.BlockLength();
    Say("benchmark running…");
    _benchmark = Thread("EngineAudioBench", [this, jobs = std::move(jobs), banks = _audio.Engine()->Banks(), rate, block] {
        const Platform::SystemInfo& device = Platform::SystemInfo::Current();
        std::string report = "EngineAudioBench device=" + device.DeviceModel.Str() + " cpu=" + device.Processor.Str() +
                             " cores=" + std::to_string(device.ProcessorCount) + " rate=" + std::to_string(rate) +
                             " block=" + std::to_string(block);
        for (const Job& job : jobs) {
            report += "\nEngineAudioBench ";
            try {
                EngineSoundEngine engine(rate);
                for (const auto& bank : banks) engine.LoadBank(bank);
                report += AudioBenchmark::Run(engine, job.Input.Config, job.Input.Controls, BenchmarkLength, block, 2).ToString();
            } catch (const std::exception& fault) {
                report += job.Engine + ": " + fault.what();
            }
        }
        Platform::Log::Info(report);
        Say(std::move(report));
    });
}

}  // namespace Torvane::Audio
