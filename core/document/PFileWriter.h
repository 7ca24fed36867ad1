#pragma once

// Puts a document into its text form: a short node on one line, a long one over many, with its children indented.

#include <cstdint>
#include <string_view>

#include "core/document/PFileNode.h"

class PFileWriter {
public:
    // Where "!include" is followed on reading, a value of this text is kept from being taken for one.
    explicit PFileWriter(bool readerFollowsIncludes) : includesAreFollowed(readerFollowsIncludes) {}

    PString Write(const PFileNode& root);

private:
    void WriteNode(const PFileNode& node, bool isFirst);
    void WriteChildren(const PFileNode& node);
    void WriteComment(const PFileNode& node);
    void WriteValueText(const PFileNode& node);
    void WriteIndentation();
    void WriteSeparator() { Put(isManyLine ? "\n" : " "); }
    void Put(std::string_view piece) { text.Append(piece); }
    bool IsDirective(const PFileNode& node) const;
    static bool HasComment(const PFileNode& node);
    static bool IsLong(const PFileNode& node);
    static size_t EstimateLength(const PFileNode& node, size_t limit, int levels);

    const bool includesAreFollowed;
    PString text;
    uint32_t depth = 0;
    bool isManyLine = true;
    bool separateNext = false;  // a node with many lines came just before
};
