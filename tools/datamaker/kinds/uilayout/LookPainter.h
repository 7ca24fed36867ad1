#pragma once

// Draws the pictures of the interface, in any size, from one text (LAYOUTS.md). So all of them have the same colours,
// edges and grain.

#include <memory>
#include <string>
#include <vector>

#include "core/document/PFileNode.h"
#include "tools/datamaker/kinds/uilayout/LookCanvas.h"

class LookPainter {
public:
    // Keeps the document, where it reports what makes no sense.
    explicit LookPainter(std::shared_ptr<PFileNode> looks) : document(std::move(looks)) {}

    std::vector<std::string> Names() const;
    bool Has(std::string_view look) const { return FindLook(look) != nullptr; }
    // Those that it shows in different ways; none when it has one picture for all.
    std::vector<std::string> StatesOf(std::string_view look) const;
    // False for a look that has no size of its own, and takes any.
    bool SizeOf(std::string_view look, uint32_t& width, uint32_t& height) const;
    LookCanvas Draw(std::string_view look, std::string_view state, uint32_t width, uint32_t height) const;

private:
    PFileNode* FindLook(std::string_view look) const;
    void Draw(const PFileNode& steps, LookCanvas& canvas, uint32_t levels) const;
    void DrawLook(PFileNode& look, std::string_view state, LookCanvas& canvas, uint32_t levels) const;
    void DrawStep(PFileNode& step, LookCanvas& canvas, uint32_t levels) const;
    void DrawBox(PFileNode& step, LookCanvas& canvas) const;
    RGBAColor ReadColor(PFileNode& node) const;
    LookCanvas::Paint ReadPaint(const PFileNode& block) const;

    std::shared_ptr<PFileNode> document;
};
