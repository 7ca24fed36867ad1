/*
 * Draws a look by carrying out the steps of its block in the document, one after the other, on a
 * LookCanvas. Draw finds the look, DrawLook runs the shared steps and then those of the state, and
 * DrawStep carries out a single one. A step may bring in another look, which leads back to
 * DrawLook, with a count of levels that ends the descent. Mistakes are reported at their node, and
 * drawing goes on with the next step.
 */
#include "tools/datamaker/kinds/uilayout/LookPainter.h"

#include <algorithm>

namespace {

// Each look within a look uses up one level, so a look that names itself ends with a report and
// not with a full stack. Sixteen looks deep still draws; the next one is refused.
constexpr uint32_t MostLevels = 16;  // of looks within looks

// A missing child is no mistake and gives the value for absent; a child that is there but is no
// number is reported.
float FloatAt(const PFileNode& block, uint32_t index, float absent = 0) {
    PFileNode* const node = block.GetChild(index);
    float number = absent;
    if (node && !node->GetFloat(number)) node->ReportError("\"%s\" is no number", node->GetString());
    return number;
}

// The number stands one level further down, as in "round [ 4 ]". A name with nothing in it counts
// as absent too.
float NumberBelow(const PFileNode& block, std::string_view name, float absent) {
    const PFileNode* const node = block.FindChild(name);
    return node ? FloatAt(*node, 0, absent) : absent;
}

// Pairs of numbers, from a child on.
std::vector<LookCanvas::Point> PointsFrom(const PFileNode& block, uint32_t first) {
    // Two numbers make a point, and an odd one at the end is left out: with first 2 and six
    // children there are two points, and a seventh child changes nothing.
    std::vector<LookCanvas::Point> points;
    for (uint32_t i = first; i + 1 < block.ChildCount(); i += 2)
        points.push_back({FloatAt(block, i), FloatAt(block, i + 1)});
    return points;
}

}  // namespace

// --- what there is --------------------------------------------------------------------------------------------------

PFileNode* LookPainter::FindLook(std::string_view look) const {
    const PFileNode* const looks = document->FindChild("looks");
    return looks ? looks->FindChild(look) : nullptr;
}

std::vector<std::string> LookPainter::Names() const {
    std::vector<std::string> names;
    if (const PFileNode* const looks = document->FindChild("looks")) {
        for (const RefHandle<PFileNode>& each : looks->Children())
            names.emplace_back(each->GetString().AsView());
    }
    return names;
}

// Only the look's own states are listed, not those of a look it brings in with "like". An unknown
// look gives an empty list, just as one without states does.
std::vector<std::string> LookPainter::StatesOf(std::string_view look) const {
    std::vector<std::string> names;
    const PFileNode* const found = FindLook(look);
    const PFileNode* const states = found ? found->FindChild("states") : nullptr;
    if (!states) return names;
    for (const RefHandle<PFileNode>& each : states->Children())
        names.emplace_back(each->GetString().AsView());
    return names;
}

// Both numbers have to be whole and from 1 to 1024. On false, width and height may already have
// been changed, so they are to be used only after true.
bool LookPainter::SizeOf(std::string_view look, uint32_t& width, uint32_t& height) const {
    const PFileNode* const found = FindLook(look);
    const PFileNode* const size = found ? found->FindChild("size") : nullptr;
    return size && size->ChildCount() == 2 && size->GetChild(0)->GetUInt(width) && size->GetChild(1)->GetUInt(height) &&
           width > 0 && height > 0 && width <= 1024 && height <= 1024;
}

// --- drawing --------------------------------------------------------------------------------------------------------

LookCanvas LookPainter::Draw(std::string_view look, std::string_view state, uint32_t width, uint32_t height) const {
    LookCanvas canvas(width, height);
    if (PFileNode* const found = FindLook(look)) DrawLook(*found, state, canvas, MostLevels);
    return canvas;
}

// First what all states have.
void LookPainter::DrawLook(PFileNode& look, std::string_view state, LookCanvas& canvas, uint32_t levels) const {
    // The steps of the state come second because they may work on the finished picture: a state
    // with only "light [ 0.8 ]" darkens all that the shared steps have painted. A state that is
    // not found adds nothing.
    if (levels == 0) return look.ReportError("this look contains itself");
    Draw(look, canvas, levels - 1);
    const PFileNode* const states = look.FindChild("states");
    if (const PFileNode* const own = states ? states->FindChild(state) : nullptr) Draw(*own, canvas, levels - 1);
}

void LookPainter::Draw(const PFileNode& steps, LookCanvas& canvas, uint32_t levels) const {
    for (const RefHandle<PFileNode>& step : steps.Children()) {
        // These two blocks tell about the look and paint nothing; as steps they would be reported
        // as having no meaning.
        if (!step->ValueIs("states") && !step->ValueIs("size")) DrawStep(*step, canvas, levels);
    }
}

// A step with too few children fails its condition and ends in the last branch, where it is
// reported. Numbers left out for "grain", "light" and "fade" are chosen so that the picture stays
// as it is.
void LookPainter::DrawStep(PFileNode& step, LookCanvas& canvas, uint32_t levels) const {
    if (step.ValueIs("box")) {
        DrawBox(step, canvas);
    } else if (step.ValueIs("grain")) {
        canvas.Grain(FloatAt(step, 0));
    } else if (step.ValueIs("light")) {
        canvas.Light(FloatAt(step, 0, 1));
    } else if (step.ValueIs("fade")) {
        canvas.Fade(FloatAt(step, 0, 1));
    } else if (step.ValueIs("line") && step.ChildCount() >= 6) {
        // The colour comes first, then the thickness, then the points; six children are the least
        // that make two points. A shape has no thickness, so its seven make three.
        canvas.Line(PointsFrom(step, 2), FloatAt(step, 1), ReadColor(*step.GetChild(0)));
    } else if (step.ValueIs("shape") && step.ChildCount() >= 7) {
        const RGBAColor color = ReadColor(*step.GetChild(0));
        canvas.Polygon(PointsFrom(step, 1), {color, color});
    } else if ((step.ValueIs("like") || step.ValueIs("put")) && step.ChildCount() >= 1) {
        // "like [ button normal ]" fills the whole picture, "put [ cross ]" is laid into its middle.
        PFileNode* const other = FindLook(step.GetChildString(0).AsView());
        uint32_t width = canvas.Width(), height = canvas.Height();
        // "like" keeps the size of this canvas, while for "put" SizeOf sets the other look's own.
        // A look without a valid size can therefore be used with "like" but not with "put".
        if (!other || (step.ValueIs("put") && !SizeOf(step.GetChildString(0).AsView(), width, height)))
            return step.ReportError("there is no such look");
        // The other look gets a canvas of its own, or its "light", "fade" and "grain" would also
        // change what is already painted here.
        LookCanvas drawn(width, height);
        const bool isPut = step.ValueIs("put");
        // The second child is a state for "like" but the way to the right for "put", which is why
        // "put" asks for no state.
        DrawLook(*other, isPut ? std::string_view() : step.GetChildString(1).AsView(), drawn, levels);
        // Signed, since the look may be larger than the room: 10 and 16 give -3, and Put cuts off
        // what sticks out on both sides.
        const auto middle = [](uint32_t room, uint32_t size) {
            return (static_cast<int32_t>(room) - static_cast<int32_t>(size)) / 2;
        };
        const auto moved = [&](uint32_t index) { return isPut ? static_cast<int32_t>(FloatAt(step, index)) : 0; };
        canvas.Put(drawn, middle(canvas.Width(), width) + moved(1), middle(canvas.Height(), height) + moved(2));
    } else {
        step.ReportError("\"%s\" has no meaning here", step.GetString());
    }
}

// The four numbers are distances from the left, top, right and bottom of the canvas, so a box
// grows with the picture: with 2 for each, on 100 by 30, it reaches from (2, 2) to (98, 28). They
// have to stand before the other parts, as the first four children are read as numbers. Parts are
// painted in their written order, so a fill after an edge covers it.
void LookPainter::DrawBox(PFileNode& step, LookCanvas& canvas) const {
    const LookCanvas::Box box{FloatAt(step, 0),
                              FloatAt(step, 1),
                              static_cast<float>(canvas.Width()) - FloatAt(step, 2),
                              static_cast<float>(canvas.Height()) - FloatAt(step, 3),
                              NumberBelow(step, "round", 0),
                              NumberBelow(step, "soft", 1)};
    for (const RefHandle<PFileNode>& part : step.Children()) {
        if (part->ValueIs("fill")) canvas.Fill(box, ReadPaint(*part));
        if (part->ValueIs("edge")) canvas.Edge(box, NumberBelow(*part, "wide", 1), ReadPaint(*part));
    }
}

// One colour, or an upper and a lower one.
LookCanvas::Paint LookPainter::ReadPaint(const PFileNode& block) const {
    // "wide" belongs to an edge and is passed over, wherever it stands. A single colour is both
    // first and last and gives an even paint; of more than two, only the first and the last count.
    std::vector<RGBAColor> colors;
    for (const RefHandle<PFileNode>& each : block.Children()) {
        if (!each->ValueIs("wide")) colors.push_back(ReadColor(*each));
    }
    if (colors.empty()) {
        block.ReportError("this needs a colour");
        return {};
    }
    return {colors.front(), colors.back()};
}

// "wood", "8E3B2E" or either with its alpha: "wood [ 0.5 ]".
RGBAColor LookPainter::ReadColor(PFileNode& node) const {
    // Names come before digits, so a named colour may itself look like six digits. A name is
    // followed only once: its value has to be digits and not another name.
    PString text = node.GetString();
    const PFileNode* const colors = document->FindChild("colors");
    if (const PFileNode* const named = colors ? colors->FindChild(text.AsView()) : nullptr)
        text = named->GetChildString(0);
    const std::string_view digits = text.AsView();
    // Exactly six hexadecimal digits get through, so stoul below can neither throw nor give more
    // than 24 bits.
    if (digits.size() != 6 || digits.find_first_not_of("0123456789abcdefABCDEF") != digits.npos) {
        node.ReportError("\"%s\" is no colour", node.GetString());
        return {};
    }
    RGBAColor color;
    color.FromARGB(0xFF000000 | static_cast<uint32_t>(std::stoul(std::string(digits), nullptr, 16)));
    // The alpha is read where the colour is used, not where it is named, so one named colour can
    // serve at several strengths. Without a number it is solid.
    color.a = FloatAt(node, 0, 1);
    return color;
}
