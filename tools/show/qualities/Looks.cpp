// Merges a visual description with all that it is derived from, and shows what comes out.

#include "client/data/FetchData.h"
#include "client/qualities/appearance/VisualDesc.h"
#include "tools/show/Verb.h"
#include "tools/show/qualities/RecordPrinter.h"
#include "tools/show/qualities/Stage.h"

static int ShowLooks(Verb::Arguments arguments) {
    if (arguments.size() != 3) return Verb::Misused;
    const Stage stage(arguments[1], arguments[2]);
    // A source is looked up only when the data files are open. An id of 0 means failure, is never
    // fetched, and ends in the message below by way of the empty handle.
    const DataID id = stage.IsReady() ? stage.IdOf(arguments[0]) : 0;
    const RefHandle<VisualDesc> described = id ? FetchData<VisualDesc>(id) : RefHandle<VisualDesc>();
    VisualDesc merged;
    if (!described || !described->Merge(merged)) {
        std::fprintf(stderr, "%s cannot be merged: it or a parent is missing, or a table that it applies\n",
                     arguments[0]);
        return 1;
    }
    // The chain starts at the description itself and follows the parent ids. A parent id of 0
    // marks the root, so the loop leaves before it would fetch it.
    for (RefHandle<VisualDesc> each = described; each; each = FetchData<VisualDesc>(each->parent)) {
        std::printf("# %08X", each->GetID());
        if (!each->parent) break;
        std::printf(" from ");
    }
    std::printf("\n");
    RecordPrinter::Print(merged);
    IconDesc icon;
    // The icon's layers are collected from the description as fetched, not from the merged copy
    // printed above.
    if (!described->CollectAppearanceKeys(icon)) std::printf("# it has no icon\n");
    for (const TintedKey& key : icon)
        std::printf("# layer %u of its icon: %08X\n", key.id, key.color.ToARGB());
    return 0;
}
static const Verb looks("looks", "NAME.vd DATA SOURCES: a visual description, merged with its parents", ShowLooks);
