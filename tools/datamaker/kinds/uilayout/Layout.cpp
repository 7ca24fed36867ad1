// Layouts of the interface (LAYOUTS.md).

#include "tools/datamaker/kinds/uilayout/LayoutReader.h"

static const RecordKind<UILayout> layout(
    [](DataMaker& maker, PFileNode& document, UILayout& made) {
        LayoutReader(maker).Read(document, made);
        return true;
    },
    SourceKind::Results::Kept);
