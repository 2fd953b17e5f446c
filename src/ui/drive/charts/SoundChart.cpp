#include "ui/drive/charts/SoundChart.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "base/Rounding.h"
#include "physics/values/Js.h"
#include "platform/audio/AudioOutput.h"
#include "ui/kit/ChartColors.h"
#include "ui/kit/NumberText.h"

namespace Torvane::UI {

namespace {

constexpr float FallPerReading = 3;
// The level of an empty bar, and from there to a full one, in dB
constexpr float BarBottom = -90, BarRange = 78;
/// An engine that turns slower has no orders.
constexpr double LowestRpm = 60;

TextCache levels([](std::int64_t db) { return Text(NumberText::Int(db).Str() + " dBFS"); }, 4096);

std::string OrderText(double order) { return Physics::Js::ToFixed(order, IsWholeOrder(order) ? 0 : 1) + "×"; }

}  // namespace

void PlayedSound::Read() {
    if (const auto* output = Platform::AudioOutput::Current()) output->Tap().Latest(Samples);
}

double PlayedSound::Level() const {
    double sum = 0;
    for (const float sample : Samples) sum += static_cast<double>(sample) * static_cast<double>(sample);
    return sum > 1e-12 ? 10 * std::log10(sum / static_cast<double>(Samples.size())) : -std::numeric_limits<double>::infinity();
}

Text PlayedSound::LevelText(double dbfs) { return levels.Get(static_cast<std::int64_t>(RoundHalfEven(std::max(-99.0, dbfs)))); }

SoundChart::SoundChart() : ChartTile("声音波形 · 阶次谱", "chart-tile--sound") {
    AddLegend("signal", "输出波形");
    AddLegend("intake", "阶次能量");
    AddLegend("power", "点火阶次");
    _shown.fill(OrderSpectrum::Silence);
}

float SoundChart::DesiredHeight(float width) const { return std::clamp(0.6f * width, 190.0f, 300.0f); }

void SoundChart::OnEngine() {
    _firingOrder = Engine()->Rotary ? Engine()->Rotors : std::max(1, Engine()->PhysicalCylinders) * 0.5;
    _orders = OrderSpectrum::Plan(_firingOrder);
    _firingBar = _orders.BarOf(_firingOrder);
    _shown.fill(OrderSpectrum::Silence);
}

float SoundChart::BarX(int bar) const {
    return _spectrum.X + (static_cast<float>(bar) + 0.5f) * _spectrum.Width / static_cast<float>(_orders.Bars);
}

float SoundChart::BarWidth() const { return std::max(_spectrum.Width / static_cast<float>(_orders.Bars) * 0.62f, 1.5f); }

void SoundChart::DrawStatic(ChartMesh& mesh, const Rect& area) {
    const float waveHeight = 0.34f * area.Height;
    _wave = {8, 6, area.Width - 16, waveHeight};
    _spectrum = {8, waveHeight + 22, area.Width - 16, area.Height - waveHeight - 42};

    mesh.FillRoundRect(_wave, 6, ChartColors::Metal.WithAlpha(0.55f));
    const float middle = _wave.Y + _wave.Height / 2;
    mesh.Line({_wave.X, middle}, {_wave.Right(), middle}, 1, ChartColors::GridStrong);

    const float width = BarWidth();
    for (int bar = 0; bar < _orders.Bars; bar++)
        mesh.FillRect({BarX(bar) - width / 2, _spectrum.Y, width, _spectrum.Height},
                      bar == _firingBar ? ChartColors::Power.WithAlpha(0.16f) : ChartColors::GridStrong.WithAlpha(0.45f));
    for (int i = 0; i <= 2; i++) {
        const float y = _spectrum.Bottom() - _spectrum.Height * static_cast<float>(i) / 2;
        mesh.Line({_spectrum.X, y}, {_spectrum.Right(), y}, 1, i == 0 ? ChartColors::GridStrong : ChartColors::Grid);
    }
    PlaceOrders();
}

void SoundChart::PlaceOrders() {
    using enum ChartLabels::Align;
    const float y = _spectrum.Bottom() + 10;
    float firingX = -999, lastX = -999;
    if (_firingBar >= 0 && _firingBar < _orders.Bars) {
        firingX = BarX(_firingBar);
        Labels().Place(OrderText((_firingBar + 1) * _orders.Step) + " 点火", firingX, y, Center, "chart__label--firing");
    }
    for (int bar = 0; bar < _orders.Bars; bar++) {
        const double order = (bar + 1) * _orders.Step;
        const float x = BarX(bar);
        if (bar == _firingBar || !IsWholeOrder(order) || x - lastX < 30 || std::fabs(x - firingX) < 42 ||
            x > _spectrum.Right() - 8)
            continue;
        Labels().Place(OrderText(order), x, y, Center);
        lastX = x;
    }
}

void SoundChart::DrawDynamic(ChartMesh& mesh, const Rect& /*area*/, const ChartContext& context) {
    _sound.Read();
    DrawWave(mesh);
    if (_readsSpectrum) ReadSpectrum(context);
    _readsSpectrum = !_readsSpectrum;
    DrawBars(mesh);
}

void SoundChart::DrawWave(ChartMesh& mesh) {
    // Begins where the wave rises through zero, so that it stands still.
    const auto& samples = _sound.Samples;
    std::size_t start = 0;
    for (std::size_t i = 0; i < _line.size() - 1 && start == 0; i++)
        if (samples[i] < 0 && samples[i + 1] >= 0) start = i + 1;
    for (std::size_t i = 0; i < _line.size(); i++)
        _line[i] = {_wave.X + _wave.Width * static_cast<float>(i) / static_cast<float>(_line.size() - 1),
                    _wave.Y + _wave.Height / 2 - 0.46f * _wave.Height * std::clamp(samples[start + i], -1.0f, 1.0f)};
    mesh.Polyline(_line, 1.4f, ChartColors::Signal.WithAlpha(0.9f));
}

void SoundChart::ReadSpectrum(const ChartContext& context) {
    std::array<float, OrderSpectrum::MaxBars> now;
    now.fill(OrderSpectrum::Silence);
    if (const auto* output = Platform::AudioOutput::Current(); output && context.Ready && context.Frame->Rpm > LowestRpm) {
        output->Tap().Spectrum(_magnitudes);
        _orders.Compute(_magnitudes, output->SampleRate(), context.Frame->Rpm, now);
    }
    for (std::size_t i = 0; i < _shown.size(); i++) _shown[i] = std::max(now[i], _shown[i] - FallPerReading);
}

void SoundChart::DrawBars(ChartMesh& mesh) const {
    const float width = BarWidth();
    for (int bar = 0; bar < _orders.Bars; bar++) {
        const float level = std::clamp((_shown[static_cast<std::size_t>(bar)] - BarBottom) / BarRange, 0.0f, 1.0f);
        const float height = std::max(level * _spectrum.Height, 1.0f);
        const Color color = bar == _firingBar ? ChartColors::Power
                            : IsWholeOrder((bar + 1) * _orders.Step / _firingOrder)
                                ? ChartColors::Power.WithAlpha(0.55f)
                                : ChartColors::Intake.WithAlpha(0.35f + 0.6f * level);
        mesh.FillRect({BarX(bar) - width / 2, _spectrum.Bottom() - height, width, height}, color);
    }
    if (_firingBar < 0 || _firingBar >= _orders.Bars) return;
    const float x = BarX(_firingBar), y = _spectrum.Y;
    mesh.FillTriangle({x, y - 2}, {x - 4, y - 9}, {x + 4, y - 9}, ChartColors::Power);
}

void SoundChart::TickText(const ChartContext& context) {
    SetMeta(context.Running ? PlayedSound::LevelText(OutputDbfs()) : Text("等待引擎启动"));
}

}  // namespace Torvane::UI
