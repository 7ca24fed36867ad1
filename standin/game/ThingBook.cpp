/*
 * Reads the texts of things into a map by name. ReadFile parses a document and hands each
 * top-level block to Read, which fills one ThingText from the nodes below it. Mistakes are
 * reported at the node where they stand and reading goes on, so that one pass can show several of
 * them.
 */
#include "standin/game/ThingBook.h"

#include <algorithm>
#include <cstdio>

#include "core/document/PFileParser.h"
#include "tools/datamaker/kinds/qualities/QualitiesText.h"

namespace standin {

bool ThingBook::ReadFile(const std::string& path) {
    PFileNode document;
    const bool isRead = PFileParser().ParseFile(document, path.c_str());
    if (isRead) {
        for (const RefHandle<PFileNode>& block : document.Children())
            Read(*block);
    }
    // Fetched after the blocks have been read, since Read reports mistakes too.
    const PFileDiagnostics* const diagnostics = document.Diagnostics();
    for (const PString& message : diagnostics ? diagnostics->messages : std::vector<PString>())
        std::fprintf(stderr, "%s\n", message.Text());
    if (!isRead) std::fprintf(stderr, "%s cannot be read\n", path.c_str());
    return isRead && !(diagnostics && diagnostics->errors);
}

void ThingBook::Read(PFileNode& block) {
    // The first thing of a name wins, across all files read into this book; a later one is
    // reported and its contents are skipped.
    const auto [place, isNew] = things.try_emplace(block.GetString());
    if (!isNew) return block.ReportError("there is another thing called \"%s\"", block.GetString());
    ThingText& thing = place->second;
    for (const RefHandle<PFileNode>& node : block.Children()) {
        if (node->ValueIs("script")) {
            text.ReadBelow(*node, thing.script);
        } else if (node->ValueIs("at")) {
            std::vector<float> numbers;
            text.ReadBelow(*node, numbers);
            if (numbers.size() < 3 || numbers.size() > 4)
                node->ReportError("this needs x, y, the way ahead, and maybe how high");
            // Always four numbers from here on, so the copy fits: "1655.5 1288.5 180" becomes
            // 1655.5, 1288.5, 180, 0, the last being the height left out.
            numbers.resize(4);
            std::ranges::copy(numbers, thing.at.emplace_back().begin());
        } else if (node->ValueIs("room")) {
            // The entry is added before its numbers are checked, so a faulty node leaves a partly
            // filled one behind. The count is tested first, as the children are then fetched by
            // index.
            ThingText::Inside& inside = thing.inside.emplace_back();
            const bool isTold =
                node->ChildCount() == 5 && text.ReadValue(*node->GetChild(0), inside.room) &&
                node->GetChild(1)->GetFloat(inside.point.x) && node->GetChild(2)->GetFloat(inside.point.y) &&
                node->GetChild(3)->GetFloat(inside.point.z) && node->GetChild(4)->GetFloat(inside.heading);
            if (!isTold) node->ReportError("this needs a room, a point in it and the way ahead");
        } else if (node->ValueIs("visual")) {
            text.Read(*node, thing.body.visual);
        } else if (node->ValueIs("physics")) {
            text.Read(*node, thing.body.physics);
        } else if (node->ValueIs("weenie")) {
            ReadDescription(text, *node, thing.body.weenie);
        } else {
            node->ReportError("\"%s\" has no meaning here", node->GetString());
        }
    }
}

}  // namespace standin
