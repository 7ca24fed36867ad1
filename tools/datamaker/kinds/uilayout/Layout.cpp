// Layouts of the interface (LAYOUTS.md).

#include "tools/datamaker/kinds/uilayout/LayoutReader.h"

static const RecordKind<UILayout> layout(
    [](DataMaker& maker, PFileNode& document, UILayout& made) {
        LayoutReader(maker).Read(document, made);
        return true;
    },
    SourceKind::Results::Kept);

// Elements that layouts have in common, or pieces of one that is too long for a single text. Read with those.
static const SourceKind elements({".elements"}, [](DataMaker&, const Source&) { return true; });
