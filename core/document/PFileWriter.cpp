#include "core/document/PFileWriter.h"

#include <algorithm>
#include <array>
#include <string_view>
#include <utility>

namespace {

enum Need : uint8_t { WantsQuotes = 1, WantsBackslash = 2 };

constexpr std::array<uint8_t, 256> Needs = [] {
    std::array<uint8_t, 256> needs{};
    for (const char c : std::string_view("\t #(),[]{}"))
        needs[static_cast<uint8_t>(c)] = WantsQuotes;
    for (const char c : std::string_view("\n\r\"\\\0", 5))
        needs[static_cast<uint8_t>(c)] = WantsBackslash;
    return needs;
}();

}  // namespace

PString PFileWriter::Write(const PFileNode& root) {
    WriteComment(root);
    WriteChildren(root);
    return std::move(text);
}

void PFileWriter::WriteChildren(const PFileNode& node) {
    bool isFirst = true;
    separateNext = false;
    for (const RefHandle<PFileNode>& child : node.Children())
        WriteNode(*child, std::exchange(isFirst, false));
}

void PFileWriter::WriteNode(const PFileNode& node, bool isFirst) {
    const bool isLong = isManyLine && IsLong(node);
    const bool isApart = depth == 0 || separateNext || (isLong && !isFirst);
    if (isApart && !HasComment(node)) Put("\n");  // a comment begins with a line end of its own
    WriteComment(node);
    WriteIndentation();
    WriteValueText(node);

    const bool hasChildren = node.ChildCount() > 0;
    if (hasChildren) {
        const bool wasManyLine = std::exchange(isManyLine, isLong);
        WriteSeparator();
        WriteIndentation();
        Put("[");
        WriteSeparator();
        depth++;
        WriteChildren(node);
        depth--;
        WriteIndentation();
        Put("]");
        isManyLine = wasManyLine;
    }
    separateNext = hasChildren && isLong;
    WriteSeparator();
}

bool PFileWriter::HasComment(const PFileNode& node) {
    return node.extras && !node.extras->comment.IsEmpty();
}

bool PFileWriter::IsLong(const PFileNode& node) {
    constexpr size_t LongestLine = 80;
    constexpr int MostLevelsOnLine = 3;
    const auto& children = node.Children();
    return EstimateLength(node, LongestLine, MostLevelsOnLine) > LongestLine ||
           std::any_of(children.begin(), children.end(), [](const auto& child) { return HasComment(*child); });
}

// Of the node on one line, and no further than it takes to see that it is over the limit.
size_t PFileWriter::EstimateLength(const PFileNode& node, size_t limit, int levels) {
    constexpr size_t Brackets = 6;
    if (levels == 0) return limit + 1;
    PString made;
    size_t length = node.ValueText(made).size();
    if (node.ChildCount() > 0) length += Brackets;
    for (const RefHandle<PFileNode>& child : node.Children()) {
        if (length > limit) break;
        length += EstimateLength(*child, limit - length, levels - 1);
    }
    return length;
}

void PFileWriter::WriteComment(const PFileNode& node) {
    if (!HasComment(node)) return;
    Put("\n");
    for (std::string_view rest = node.extras->comment.AsView(); !rest.empty();) {
        const std::string_view line = rest.substr(0, rest.find('\n') + 1);
        WriteIndentation();
        Put("#");
        Put(line);
        rest.remove_prefix(line.size());
    }
}

void PFileWriter::WriteIndentation() {
    for (uint32_t level = 0; isManyLine && level < depth; level++)
        Put("  ");
}

void PFileWriter::WriteValueText(const PFileNode& node) {
    PString made;
    const std::string_view value = node.ValueText(made);
    uint8_t wants = value.empty() ? WantsQuotes : 0;
    for (const char c : value)
        wants |= Needs[static_cast<uint8_t>(c)];

    if (wants & WantsQuotes) Put("\"");
    if (value.starts_with('!') && IsDirective(node)) Put("\\");
    if (wants & WantsBackslash) {
        for (const char c : value) {
            if (Needs[static_cast<uint8_t>(c)] & WantsBackslash) Put("\\");
            Put({&c, 1});
        }
    } else {
        Put(value);
    }
    if (wants & WantsQuotes) Put("\"");
}

// Whether a reader would obey the value instead of keeping it.
bool PFileWriter::IsDirective(const PFileNode& node) const {
    return node.ValueIs("!error") || node.ValueIs("!warning") || (includesAreFollowed && node.ValueIs("!include"));
}
