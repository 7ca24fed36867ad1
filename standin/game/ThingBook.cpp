#include "standin/game/ThingBook.h"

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
    const PFileDiagnostics* const diagnostics = document.Diagnostics();
    for (const PString& message : diagnostics ? diagnostics->messages : std::vector<PString>())
        std::fprintf(stderr, "%s\n", message.Text());
    if (!isRead) std::fprintf(stderr, "%s cannot be read\n", path.c_str());
    return isRead && !(diagnostics && diagnostics->errors);
}

void ThingBook::Read(PFileNode& block) {
    const auto [place, isNew] = things.try_emplace(block.GetString());
    if (!isNew) return block.ReportError("there is another thing called \"%s\"", block.GetString());
    ThingText& thing = place->second;
    for (const RefHandle<PFileNode>& node : block.Children()) {
        if (node->ValueIs("script")) {
            text.ReadBelow(*node, thing.script);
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
