/*
 * Keeps a picture as one buffer of colours, row after row, which callers paint by the pixel or by
 * the rectangle and then save. Channels may go beyond 1 while painting, as they are clamped only
 * in Save. Coordinates are not checked, so callers must stay within the width and the height.
 */
#pragma once

// A picture in the making, written as a PNG.

#include <algorithm>
#include <cstdio>
#include <string>

#include "core/math/RGBAColor.h"
#include "platform/File.h"
#include "platform/ImageFile.h"

class Canvas {
public:
    Canvas(int32_t pixelsWide, int32_t pixelsHigh)
        : width(pixelsWide),
          height(pixelsHigh),
          pixels(static_cast<size_t>(pixelsWide) * static_cast<size_t>(pixelsHigh), RGBAColor{0, 0, 0, 1}) {}

    int32_t Width() const { return width; }
    int32_t Height() const { return height; }
    // From the top left.
    RGBAColor& At(int32_t x, int32_t y) {
        return pixels[static_cast<size_t>(y) * static_cast<size_t>(width) + static_cast<size_t>(x)];
    }
    void Fill(int32_t x, int32_t y, int32_t wide, int32_t high, const RGBAColor& color) {
        for (int32_t row = y; row < y + high; row++) {
            for (int32_t column = x; column < x + wide; column++)
                At(column, row) = color;
        }
    }

    // Every so many pixels each way become one. Answers the program's exit code.
    int Save(const std::string& path, int32_t reduce = 1) {
        // Pixels at the right and at the bottom that fill no whole square are left out: 5 wide,
        // reduced by 2, becomes 2 wide.
        platform::Picture picture{static_cast<uint32_t>(width / reduce), static_cast<uint32_t>(height / reduce), 3, {}};
        picture.bits.reserve(size_t{picture.width} * picture.height * 3);
        const float share = 255.0f / static_cast<float>(reduce * reduce);
        for (int32_t y = 0; y + reduce <= height; y += reduce) {
            for (int32_t x = 0; x + reduce <= width; x += reduce) {
                for (const auto channel : {&RGBAColor::b, &RGBAColor::g, &RGBAColor::r}) {
                    float sum = 0;
                    // Each channel is clamped before it is added, so one glaring pixel cannot
                    // outweigh its neighbours or overflow the byte. With reduce 2, the values 1,
                    // 1, 0, 0 give 2 * 63.75 + 0.5, which is 128.
                    for (int32_t i = 0; i < reduce * reduce; i++)
                        sum += std::clamp(At(x + i % reduce, y + i / reduce).*channel, 0.0f, 1.0f);
                    picture.bits.push_back(static_cast<std::byte>(sum * share + 0.5f));
                }
            }
        }
        std::string file;
        if (EncodePng(picture.View(), file) && platform::WriteWholeFile(path, file)) return 0;
        std::fprintf(stderr, "%s cannot be written\n", path.c_str());
        return 1;
    }

private:
    int32_t width;
    int32_t height;
    std::vector<RGBAColor> pixels;
};
