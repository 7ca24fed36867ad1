// Key maps, in the form of the player's own files: client/input/KeyMap.h. Here a name that means nothing is an
// error.

#include "client/input/KeyMap.h"

#include "client/input/InputCodes.h"
#include "tools/datamaker/DataMaker.h"

// KeyMap::Parse fills the map first; then the same nodes are walked again to see what became of
// each pair. Nodes without exactly two children are passed over. What is wrong is reported on its
// node, and the result stays true.
static bool FillKeyMap(DataMaker& maker, PFileNode& document, KeyMap& keyMap) {
    const auto actions = FetchReadyData<EnumMapper>(maker.IdOf("actions.emp"));
    bool isChanged = false;
    if (!actions || !keyMap.Parse(document, *actions, isChanged)) return false;
    for (const RefHandle<PFileNode>& node : document.Children()) {
        if (node->ChildCount() != 2) continue;
        const uint32_t action = actions->FindValue(node->GetChildString(0));
        const KeyMapping* const mapping = keyMap.FindMapping(InputCodeByName(node->GetChildString(1).AsView()));
        if (action == 0) {
            node->ReportError("there is no action \"%s\"", node->GetChildString(0));
        } else if (!mapping) {
            node->ReportError("there is no control \"%s\"", node->GetChildString(1));
        } else if (mapping->action != action) {
            // The control is in the map with another action, so this node's binding is not the one
            // that holds.
            node->ReportError("%s is bound already", node->GetChildString(1));
        }
    }
    return true;
}
static const RecordKind<KeyMap> keyMap(FillKeyMap);
