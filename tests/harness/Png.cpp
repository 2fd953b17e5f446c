#include "harness/Png.h"

#include <png.h>

#include <stdexcept>
#include <string>
#include <vector>

namespace Torvane {

void SavePng(const std::filesystem::path& file, int width, int height, std::span<const std::uint8_t> pixels) {
    std::vector<std::uint8_t> colors;
    colors.reserve(pixels.size() / 4 * 3);
    for (std::size_t i = 0; i < pixels.size(); ++i)
        if (i % 4 != 3) colors.push_back(pixels[i]);
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = static_cast<png_uint_32>(width);
    image.height = static_cast<png_uint_32>(height);
    image.format = PNG_FORMAT_RGB;
    if (!png_image_write_to_file(&image, file.c_str(), 0, colors.data(), 0, nullptr))
        throw std::runtime_error(file.string() + ": " + image.message);
}

}  // namespace Torvane
