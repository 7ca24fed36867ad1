// What actions are for:
//
//     names [ actions.stt ]
//     actions
//     [
//       MOVE_BACKWARD [ hold motion [ 0x40000001 -1 ] name [ ID_Action_Backward ] ]
//       ZOOM          [ once camera with [ 4 camera [ 0x400000B2 ] ] ]
//     ]
//
// An action is held, toggled, or lasts once, for a frame. What does it has a parameter and a scale; without them these
// are the action itself and 1. "with" says what else it does while such modifiers are held.

#include "client/input/ActionMap.h"

#include "client/data/EnumMapper.h"
#include "tools/datamaker/DataMaker.h"

namespace {

// Fills an ActionMap from blocks that give a table of names or list actions. Tables of Named turn
// words into enumeration values, and Find looks a node up in them. FillActionMap gets the number
// of an action from the enumeration and passes the parts below it to ReadPart, which stores a
// class, names or a handler. A bad part is reported where it stands and reading goes on, but
// without the enumeration nothing is read.
template <class Value>
struct Named {
    const char* name;
    Value value;
};
constexpr Named<ActionClass> Classes[] = {
    {"hold", ActionClass::Hold}, {"toggle", ActionClass::Toggle}, {"once", ActionClass::OneFrame}};
constexpr Named<HandlerKind> Handlers[] = {{"motion", HandlerKind::Motion},     {"object", HandlerKind::ObjectAction},
                                           {"nothing", HandlerKind::Nothing},   {"camera", HandlerKind::Camera},
                                           {"modifier", HandlerKind::Modifier}, {"interface", HandlerKind::Interface}};

// The result points into the table that was passed, so it lives as long as that table; it is null
// when no name fits.
template <class Value, size_t Count>
const Named<Value>* Find(const Named<Value> (&all)[Count], const PFileNode& node) {
    const auto* const found = std::ranges::find_if(all, [&](const auto& each) { return node.ValueIs(each.name); });
    return found == std::end(all) ? nullptr : found;
}

bool ReadHandler(const PFileNode& node, uint32_t action, ActionHandler& out) {
    const Named<HandlerKind>* const kind = Find(Handlers, node);
    if (!kind) return false;
    // The defaults are set first, and children that are there replace them. "camera" alone keeps
    // the action and 1, while "motion [ 0x40000001 -1 ]" gives 0x40000001 and -1.
    out = {kind->value, action, 1};
    PFileNode* const parameter = node.GetChild(0);
    PFileNode* const scale = node.GetChild(1);
    return (!parameter || parameter->GetUInt(out.parameter)) && (!scale || scale->GetFloat(out.scale));
}

bool ReadPart(const PFileNode& part, uint32_t action, ActionMap& map) {
    ActionHandler handler;
    uint32_t modifiers = 0;
    if (const Named<ActionClass>* const actionClass = Find(Classes, part)) {
        map.SetActionClass(action, actionClass->value);
        return true;
    }
    if (part.ValueIs("name") && part.ChildCount() > 0) {
        // A name that is not given becomes token 0, so the second one may be left out.
        const auto token = [&](uint32_t index) {
            return part.GetChild(index) ? StringHashOfPString(part.GetChildString(index)) : 0;
        };
        map.SetActionNames(action, token(0), token(1));
        return true;
    }
    // "with [ 4 camera [ 0x400000B2 ] ]" sets `modifiers` to 4 and takes the handler from child 1.
    // A plain handler is stored under modifiers 0. A "with" of another shape goes to ReadHandler
    // itself, which knows no such word and returns false.
    const bool isVariant = part.ValueIs("with") && part.ChildCount() == 2 && part.GetChild(0)->GetUInt(modifiers);
    if (!ReadHandler(isVariant ? *part.GetChild(1) : part, action, handler)) return false;
    map.SetHandler(action, modifiers, handler);
    return true;
}

bool FillActionMap(DataMaker& maker, PFileNode& document, ActionMap& map) {
    // Fetched before the loop, since no action can be given a number without it.
    const auto names = FetchReadyData<EnumMapper>(maker.IdOf("actions.emp"));
    if (!names) return false;
    for (const RefHandle<PFileNode>& block : document.Children()) {
        if (block->ValueIs("names")) {
            map.SetNameTable(maker.IdOf(block->GetChildString(0).AsView()));
        } else if (block->ValueIs("actions")) {
            for (const RefHandle<PFileNode>& node : block->Children()) {
                const uint32_t action = names->FindValue(node->GetString());
                // The parts are read even after an unknown name, so that their own errors are
                // reported in the same run.
                if (action == 0) node->ReportError("there is no action \"%s\"", node->GetString());
                for (const RefHandle<PFileNode>& part : node->Children()) {
                    if (!ReadPart(*part, action, map)) part->ReportError("this tells nothing of an action");
                }
            }
        } else {
            block->ReportError("\"%s\" has no meaning here", block->GetString());
        }
    }
    return true;
}

const RecordKind<ActionMap> actionMap(FillActionMap);

}  // namespace
