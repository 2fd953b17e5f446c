#include "listening/Spectrogram.h"

#include <kiss_fftr.h>
#include <png.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <stdexcept>

#include "base/Angles.h"

namespace Torvane::Listening {

namespace {

constexpr int Height = 640, PixelsPerSecond = 100, Window = 8192;
constexpr double LowestHz = 25, HighestHz = 16000;
/// Black and white on the scale of loudness.
constexpr double SilentDb = -95, LoudDb = -20;

struct Color {
    std::uint8_t R, G, B;
};

double HzOf(double row) { return LowestHz * std::pow(HighestHz / LowestHz, 1 - row / Height); }
int RowOf(double hz) { return static_cast<int>(Height * (1 - std::log(hz / LowestHz) / std::log(HighestHz / LowestHz))); }

// From black over blue and orange to white.
Color Heat(double x) {
    const auto channel = [x](double from, double to) {
        return static_cast<std::uint8_t>(255 * std::clamp((x - from) / (to - from), 0.0, 1.0));
    };
    return {channel(0.25, 0.7), channel(0.45, 0.95),
            static_cast<std::uint8_t>(
                std::max<int>(channel(0.8, 1), 160 * std::sin(std::numbers::pi * std::clamp(x * 1.4, 0.0, 1.0))))};
}

}  // namespace

void DrawSpectrogram(const std::string& file, const Sound& sound, const std::vector<SpeedPoint>& speeds, double firingsPerTurn) {
    const std::vector<float> mono = sound.Mono();
    const int width = std::max(1, static_cast<int>(sound.Seconds() * PixelsPerSecond));
    std::vector<Color> picture(static_cast<std::size_t>(width) * Height);

    kiss_fftr_cfg plan = kiss_fftr_alloc(Window, 0, nullptr, nullptr);
    std::vector<float> part(Window);
    std::vector<kiss_fft_cpx> bins(Window / 2 + 1);
    std::size_t speed = 0;
    for (int x = 0; x < width; x++) {
        const std::int64_t middle = static_cast<std::int64_t>(x) * sound.Rate / PixelsPerSecond;
        for (int i = 0; i < Window; i++) {
            const std::int64_t at = middle + i - Window / 2;
            const double hann = 0.5 - 0.5 * std::cos(Tau * i / Window);
            part[i] = at >= 0 && at < std::ssize(mono) ? static_cast<float>(mono[at] * hann) : 0;
        }
        kiss_fftr(plan, part.data(), bins.data());
        for (int y = 0; y < Height; y++) {
            const double from = HzOf(y + 1) * Window / sound.Rate, to = HzOf(y) * Window / sound.Rate;
            double power = 0;
            for (auto i = static_cast<std::size_t>(from); i <= static_cast<std::size_t>(to) && i < bins.size(); i++)
                power = std::max(power, static_cast<double>(bins[i].r) * bins[i].r + static_cast<double>(bins[i].i) * bins[i].i);
            const double db = 10 * std::log10(power * 16 / Window / Window + 1e-20);
            picture[static_cast<std::size_t>(y) * width + x] = Heat(std::clamp((db - SilentDb) / (LoudDb - SilentDb), 0.0, 1.0));
        }

        while (speed + 1 < speeds.size() && speeds[speed + 1].Sample <= middle) speed++;
        if (speeds.empty() || speeds[speed].Rpm < 100 || x % 24 >= 8) continue;
        const double firing = speeds[speed].Rpm / 60 * firingsPerTurn;
        for (int half = 1; half <= 8; half++) {
            // Just above the sound that it names.
            const int row = RowOf(firing * half / 2) - 3;
            if (row >= 0 && row < Height)
                picture[static_cast<std::size_t>(row) * width + x] = half % 2 == 0 ? Color{0, 255, 255} : Color{60, 200, 60};
        }
    }
    kiss_fftr_free(plan);

    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = static_cast<png_uint_32>(width);
    image.height = Height;
    image.format = PNG_FORMAT_RGB;
    if (!png_image_write_to_file(&image, file.c_str(), 0, picture.data(), 0, nullptr))
        throw std::runtime_error("Cannot write " + file + ": " + image.message);
}

}  // namespace Torvane::Listening
