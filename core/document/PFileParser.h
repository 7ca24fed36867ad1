#pragma once

// Reads and writes text documents.
//
//     # A comment belongs to the node below it.
//     door
//     [
//       name [ "Cellar door" ]
//       origin [ 12.5 -3.25 0 ]
//     ]
//     !include [ more_doors.txt ]
//
// Blanks, line ends and commas separate. A value is a word, or text in double quotes; a backslash takes the next
// character as it is. The brackets may be [ ], ( ) or { }. "!error [ text ]" and "!warning [ text ]" speak to whoever
// reads the file. A block of comments at the top, with a blank line below it, belongs to the document.

#include <algorithm>
#include <cstdint>

#include "core/List.h"
#include "core/PString.h"
#include "core/document/PFileNode.h"
#include "platform/File.h"

struct PFileReading;

class PFileParser {
public:
    // How often a file that another program holds is tried, and how many seconds lie between.
    void SetRetries(uint32_t count, double delay) {
        retryCount = std::max(count, 1u);
        retryDelay = delay;
    }
    // An included file is looked for in these, then beside the file that includes it, then among all known source
    // files.
    void AddIncludeFolder(const PString& folder) { includeFolders.Append(folder); }
    // When they are not followed, "!include" is a node like any other, and is written like one.
    void SetFollowIncludes(bool follow) { followIncludes = follow; }

    // The root's old contents are gone. What is wrong is told by its Diagnostics(), with file and line, and what was
    // read before a failure stays. A file that is kept open is closed to all others until Rewrite, CloseFile or the
    // next parse.
    [[nodiscard]] bool ParseFile(PFileNode& root, const PString& path, bool keepOpen = false);
    [[nodiscard]] bool ParseString(PFileNode& root, const PString& text);
    [[nodiscard]] bool ParseWide(PFileNode& root, const wpstring& text) { return ParseString(root, text.ToNarrow()); }

    // On failure the old file is as it was.
    [[nodiscard]] bool WriteFile(const PFileNode& root, const PString& path) const;
    // Into the file that the last parse kept open, and closes it. The text of a document may also be given as it is.
    [[nodiscard]] bool Rewrite(const PFileNode& root);
    [[nodiscard]] bool Rewrite(std::string_view text);
    void WriteToString(const PFileNode& root, PString& out) const;
    void WriteToWide(const PFileNode& root, wpstring& out) const;
    void CloseFile() { keptFile.Close(); }

private:
    friend class PFileTokenizer;

    void WaitForFile() const;
    RefHandle<PFileSource> ReadSource(const PString& path, platform::FileMode mode, platform::File& file) const;
    bool Parse(PFileNode& root, const PFileSource& source) const;
    bool ParseInclude(PFileReading& reading, PFileNode& root, const PString& path, uint32_t level) const;
    StringList FindInclude(const PString& name, const PString& includingFile) const;

    platform::File keptFile;
    uint32_t retryCount = 1;
    double retryDelay = 0;
    StringList includeFolders;
    bool followIncludes = true;
};
