// Takes what the server says of an object and of the player from a text (sample/messages/guard.txt), packs both bodies,
// reads them back, and shows what arrived.

#include "client/qualities/ObjectRecords.h"
#include "client/qualities/QualitiesDump.h"
#include "tools/datamaker/kinds/qualities/QualitiesText.h"
#include "tools/show/Verb.h"
#include "tools/show/qualities/Delivery.h"
#include "tools/show/qualities/RecordPrinter.h"
#include "tools/show/qualities/Stage.h"

namespace {

// One block is printed for each kind of property except Dword, and the weenie description comes
// last.
void PrintAll(const Qualities& qualities) {
    ForEachPropertyKind([&]<PropertyKind kind>() {
        if (kind != PropertyKind::Dword) std::printf("%s", DumpProperties(kind, &qualities, true).Text());
    });
    std::printf("%s", DumpWeenieDesc(&qualities, true).Text());
}

int ShowMessages(Verb::Arguments arguments) {
    if (arguments.size() != 3) return Verb::Misused;
    const Stage stage(arguments[1], arguments[2]);
    PFileNode document;
    if (!stage.IsReady() || !PFileParser().ParseFile(document, arguments[0])) return 1;

    // The reader turns names of sources into ids through this lambda. It holds a reference to the
    // stage, so the stage must live at least as long as the reader.
    const RecordText text([&](std::string_view name) { return stage.IdOf(name); });
    CreateObjectBody object, objectArrived;
    Qualities player, playerArrived;
    for (const RefHandle<PFileNode>& node : document.Children()) {
        if (node->ValueIs("id")) {
            text.ReadBelow(*node, object.id);
        } else if (node->ValueIs("visual")) {
            text.Read(*node, object.visual);
        } else if (node->ValueIs("physics")) {
            text.Read(*node, object.physics);
        } else if (node->ValueIs("weenie")) {
            ReadDescription(text, *node, object.weenie);
        } else if (node->ValueIs("player")) {
            ReadProperties(text, *node, player);
        } else if (node->ValueIs("player_base")) {
            // The base is read into a variable of its own, because the qualities take their id
            // only through SetID.
            DataID base = 0;
            text.ReadBelow(*node, base);
            player.SetID(base);
        } else {
            node->ReportError("\"%s\" has no meaning here", node->GetString());
        }
    }
    // The text is judged after all its blocks have been read, so one run tells every error in it,
    // and nothing is packed from a text that has errors.
    if (!IsSound(document)) return 1;

    if (!Deliver("an object appears", object, objectArrived)) return 1;
    RecordPrinter::Print(objectArrived.visual);
    RecordPrinter::Print(objectArrived.physics);
    PString description;
    objectArrived.weenie.Dump(description);
    std::printf("%s\n", description.Text());

    if (!Deliver("the player's qualities", player, playerArrived)) return 1;
    // The base is loaded into the copy that arrived, after the delivery. The byte count told above
    // is therefore that of the player's qualities before this call.
    playerArrived.LoadBase();
    PrintAll(playerArrived);
    return 0;
}

const Verb messages("messages", "TEXT DATA SOURCES: how an object and the player's qualities arrive", ShowMessages);

}  // namespace
