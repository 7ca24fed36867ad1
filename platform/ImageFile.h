#pragma once

// Pictures as files: JPEG and PNG. Rows run from the top; a pixel is blue, green, red and, where there are four
// channels, alpha.

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace platform {

struct PictureView {
    uint32_t width = 0;
    uint32_t height = 0;
    uint32_t channels = 3;  // bytes of a pixel, 3 or 4
    size_t pitch = 0;       // bytes from one row to the next
    std::byte* bits = nullptr;
};

struct Picture {
    uint32_t width = 0;
    uint32_t height = 0;
    uint32_t channels = 3;
    std::vector<std::byte> bits;

    PictureView View() { return {width, height, channels, size_t{width} * channels, bits.data()}; }
};

struct JpegHeader {
    uint32_t width = 0;
    uint32_t height = 0;
    uint32_t channels = 0;  // as stored: 1 for grey, 3 for colour
};

[[nodiscard]] bool ReadJpegHeader(std::span<const std::byte> file, JpegHeader& out);
// Into a view of the header's size and three channels. False for a damaged or cut file, even when a part could be read.
[[nodiscard]] bool DecodeJpeg(std::span<const std::byte> file, const PictureView& out);
[[nodiscard]] bool DecodePng(std::span<const std::byte> file, Picture& out);

// Quality is 1 to 100; colour is stored at half the resolution. A fourth channel is left out.
[[nodiscard]] bool EncodeJpeg(const PictureView& picture, int quality, std::string& out);
[[nodiscard]] bool EncodePng(const PictureView& picture, std::string& out);

}  // namespace platform
