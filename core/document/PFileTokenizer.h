#pragma once

// Reads one source into nodes. An included file has a tokenizer of its own, within the same reading.

#include <cstdint>
#include <map>
#include <vector>

#include "core/PString.h"
#include "core/RefCounted.h"
#include "core/document/PFileNode.h"

class PFileParser;

// What all files of one document share while it is read.
struct PFileReading {
    const PFileParser& parser;
    PFileDiagnostics& diagnostics;
    std::vector<PString> files = {};  // from the document's own down to the one that is being read
    uint32_t includes = 0;            // so far
    // Included files by their full paths, each read once.
    std::map<PString, RefHandle<PFileSource>> sources = {};
};

class PFileTokenizer {
public:
    PFileTokenizer(PFileReading& documentReading, const PFileSource& readSource);

    // `level` is the root's in the whole document. What was read before a failure stays in the root.
    [[nodiscard]] bool ReadDocument(PFileNode& root, uint32_t level);

private:
    // An opener is the place of the bracket that began a list; 0 for the document, which has none.
    bool ReadList(PFileNode& owner, uint32_t opener, uint32_t level);
    bool ReadNodes(PFileNode& owner, uint32_t opener, uint32_t level);
    bool ReadNode(PFileNode& owner, uint32_t level);
    void ReadValue(PFileNode& node);
    PString ReadEscaped(const char* start, uint8_t ends);

    void ReadLeadingComment(PFileNode& root);
    void ReadComment();
    void SkipSeparators();
    void GiveComment(PFileNode& node);

    bool FollowDirective(uint32_t level);
    bool Include(PFileNode& owner, PFileNode& name, PString& comment, uint32_t level);

    uint32_t PlaceOf(const char* position) const { return static_cast<uint32_t>(position - source.text.Text()) + 1; }
    char CharacterAt(uint32_t place) const { return source.text.Text()[place - 1]; }
    bool Fail(uint32_t place, const PString& text);
    void Warn(uint32_t place, const PString& text);

    PFileReading& reading;
    const PFileSource& source;
    const char* at;
    const char* const end;
    PString pendingComment;                   // for the next node
    std::vector<RefHandle<PFileNode>> nodes;  // of all lists that are being read, the innermost last
};
