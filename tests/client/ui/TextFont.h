#pragma once

// A font of letters with plain widths: 10 pixels each, 20 for East-Asian ones, 5 for the blank. All are black boxes.

#include "client/render/Font.h"

inline RefHandle<Font> MakeTextFont(uint32_t height, std::u16string_view characters = {}) {
    constexpr uint32_t Widest = 20;
    std::vector<Glyph> glyphs;
    const auto add = [&glyphs](char16_t c) {
        const uint32_t width = c == u' ' ? 5 : c < 0x1100 ? 10 : Widest;
        glyphs.push_back({.width = width, .code = c, .bitmapX = 0});
    };
    for (char16_t c = u' '; c < 0x7F; c++)
        add(c);
    for (const char16_t c : characters)
        add(c);
    RefHandle<Font> font = MakeRef<Font>();
    font->SetGlyphs(std::move(glyphs), height, std::vector<uint8_t>(size_t{Widest} * height, 255));
    return font;
}
