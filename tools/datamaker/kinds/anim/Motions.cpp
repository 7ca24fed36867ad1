// Which motions there are, what they look like in each state of somebody, and how he goes from state to state; effects
// by their times (tools/datamaker/ANIMATIONS.md).

#include "client/anim/AnimSystemTable.h"
#include "client/anim/BehaviorTable.h"
#include "client/anim/EffectScript.h"
#include "client/anim/ValidModes.h"
#include "client/data/EnumNames.h"
#include "core/ids/Enumerations.h"
#include "tools/datamaker/DataMaker.h"

namespace {

using Nodes = std::vector<RefHandle<PFileNode>>;

// What stands below a word; nothing without the word.
Nodes Below(const PFileNode& block, std::string_view word) {
    // Gives a list of its own, so the same loop serves whether the word stands there or not.
    const PFileNode* const node = block.FindChild(word);
    return node ? Nodes(node->Children().begin(), node->Children().end()) : Nodes();
}

// The member of an enumeration, or 0 after telling that there is none.
uint32_t NumberOf(PFileNode& node, uint32_t names, const char* what) {
    uint32_t number = 0;
    if (!EnumNameToValue(names, node.GetString(), number)) node.ReportError("no %s is called so", what);
    return number;
}
uint32_t MotionOf(PFileNode& node) {
    return NumberOf(node, enumeration::Motions, "motion");
}
uint32_t ModeOf(PFileNode& node) {
    return NumberOf(node, enumeration::MotionModes, "mode");
}

// Fills a BehaviorTable from its text in passes, because later parts name what earlier ones
// gather: layers give motions their channels, then all states are collected, then entered, and
// only then are motions and ways read. It holds plain pointers to the nodes and a reference to the
// table, so both must last through Read. Its lists are not cleared, so each text needs a new one.
class BehaviorText {
public:
    explicit BehaviorText(BehaviorTable& table) : made(table) {}

    void Read(const PFileNode& document) {
        ReadLayers(document);
        for (const auto& node : Below(document, "always"))
            made.baseMotions.push_back(MotionOf(*node));
        for (const auto& node : Below(document, "fades"))
            ReadFade(*node);
        for (const auto& node : Below(document, "begins"))
            made.defaultMode = ModeOf(*node);
        for (const auto& element : Below(document, "states")) {
            const uint32_t id = NumberOf(*element, enumeration::MotionElements, "state");
            // Only states gathered so far can be copied, so a copy has to stand below its original
            // in the text; else its word is read as a mode.
            if (CopyElement(id, *element)) continue;
            for (const RefHandle<PFileNode>& mode : element->Children())
                states.push_back({{id, ModeOf(*mode)}, mode.Get(), id});
        }
        // All states are entered before the first way is read, since a way may lead to a state
        // further down and ReadWay refuses unknown ones.
        for (const State& state : states)
            made.states.Set(state.key, state.node->FindChild("closed") != nullptr);
        for (const State& state : states) {
            ReadMotions(state);
            for (const auto& node : Below(*state.node, "leads"))
                ReadWay(state, *node);
        }
    }

private:
    void ReadFade(PFileNode& node) {
        MotionTiming timing;
        PFileNode* const seconds = node.GetSingleChild();
        if (!seconds || !seconds->GetFloat(timing.fadeTime)) node.ReportError("it fades in so many seconds");
        made.motionTimings.Set(MotionOf(node), timing);
    }

    struct State {
        MotionStateKey key;
        PFileNode* node;
        uint32_t original;             // the element that it is a copy of, or its own
        PFileNode* changes = nullptr;  // what the copy plays otherwise
    };

    // Fight [ Peace ], or Fight [ Peace plays [ Stand [ Guard ] ] ]. False when it is no copy.
    bool CopyElement(uint32_t element, PFileNode& node) {
        uint32_t original = 0;
        PFileNode* const other = node.GetChild(0);
        if (!other || other->ChildCount() ||
            !EnumNameToValue(enumeration::MotionElements, other->GetString(), original))
            return false;
        const size_t before = states.size();
        // Goes over a copy, because push_back may move the states while they are read. With Peace
        // on Ground and in Air, Fight gets Ground and Air too, sharing the nodes of Peace.
        for (const State& each : std::vector(states)) {
            if (each.key.element == original) states.push_back({{element, each.key.mode}, each.node, original, &node});
        }
        return states.size() > before;
    }

    // layers [ bends [ Look ] moves [ Stand ] moves [ Land Jump ] ], the lowest first
    void ReadLayers(const PFileNode& document) {
        for (const auto& layer : Below(document, "layers")) {
            const bool bends = layer->ValueIs("bends");
            if (!bends && !layer->ValueIs("moves")) layer->ReportError("a layer moves or bends what is below it");
            // Numbers count up from the lowest layer, while the table's lists are filled at the
            // front: the three layers of the example get 0, 1 and 2, and the channels end as 2, 1,
            // 0, with only the last one bending.
            const auto channel = static_cast<uint32_t>(made.layerChannels.size());
            for (const RefHandle<PFileNode>& node : layer->Children()) {
                if (!channels.emplace(MotionOf(*node), channel).second) node->ReportError("it has a layer already");
            }
            // The blender takes them from the top.
            made.layerChannels.insert(made.layerChannels.begin(), channel);
            made.layerModes.insert(made.layerModes.begin(), bends);
        }
    }

    // plays [ Stand  Move [ Walk ] ]: what has no name of its own plays what is called like it.
    void ReadMotions(const State& state) {
        for (const auto& node : Below(*state.node, "plays")) {
            const uint32_t motion = MotionOf(*node);
            const auto channel = channels.find(motion);
            PFileNode* other = node->GetSingleChild();
            // Only the original's words are gone through, so the copy's changes swap what a motion
            // plays but add no motion. A change with no word below it makes the motion play what
            // is called like it.
            for (const auto& change : state.changes ? Below(*state.changes, "plays") : Nodes()) {
                if (change->ValueIs(node->GetString().AsView())) other = change->GetSingleChild();
            }
            // The channel follows the motion and not what it plays: Move [ Walk ] plays Walk in
            // the layer of Move.
            const MotionAnimation plays{other ? MotionOf(*other) : motion,
                                        channel == channels.end() ? MotionAnimation::NoChannel : channel->second};
            if (!plays.IsSet()) node->ReportError("it has no layer");
            if (!made.motionAnimations.Insert({state.key, motion}, plays)) node->ReportError("it is there already");
        }
    }

    // Air [ 0.2 ], or Ground [ 0.1 with [ Land ] starts [ Splash ] ], or the same below another element.
    void ReadWay(const State& from, PFileNode& node) {
        uint32_t element = 0;
        // An element counts only when it has states here; any other word is taken as a mode of the
        // element it starts from, so Air leads from Peace on the ground to Peace in the air.
        if (!EnumNameToValue(enumeration::MotionElements, node.GetString(), element) || !IsElement(element))
            return ReadWay(from, {from.key.element, ModeOf(node)}, node);
        // Fight, as a copy of Peace, also reads the way from Peace to Fight; instead of leading to
        // itself, it then goes to Peace. For an element that is no copy, the original is its own
        // id and nothing changes.
        if (element == from.key.element) element = from.original;  // the copy leads back
        for (const RefHandle<PFileNode>& mode : node.Children())
            ReadWay(from, {element, ModeOf(*mode)}, *mode);
    }
    bool IsElement(uint32_t number) const {
        return std::ranges::any_of(states, [number](const State& each) { return each.key.element == number; });
    }
    void ReadWay(const State& from, const MotionStateKey& to, PFileNode& node) {
        if (!made.states.Contains(to)) return node.ReportError("there is no such state");
        // A state gets its list with its first way, so one that leads nowhere has none.
        if (!made.stateGraph.Contains(from.key)) made.stateGraph.Insert(from.key, {});
        std::vector<MotionStateKey>& following = *made.stateGraph.Find(from.key);
        // A second way to the same state is refused here, before the time and extras of the first
        // one could be overwritten.
        if (std::ranges::find(following, to) != following.end()) return node.ReportError("it leads there already");
        following.push_back(to);

        const StateChange change{from.key, to};
        float seconds = 0;
        PFileNode* const first = node.GetChild(0);
        // The time may be left out; then none is entered for this change.
        if (first && first->GetFloat(seconds)) made.transitionTimes.Set(change, seconds);
        TransitionExtras extras;
        for (const auto& motion : Below(node, "with"))
            extras.motion = MotionOf(*motion);
        uint32_t* const keys[] = {&extras.startKey1, &extras.startKey2};
        const Nodes effects = Below(node, "starts");
        if (effects.size() > std::size(keys)) node.ReportError("it starts two effects at the most");
        for (size_t i = 0; i < std::min(effects.size(), std::size(keys)); i++)
            *keys[i] = NumberOf(*effects[i], enumeration::Effects, "effect");
        // Effects fill startKey1 first, so it answers for both. A change with neither motion nor
        // effects gets no entry.
        if (extras.motion || extras.startKey1) made.transitionExtras.Set(change, extras);
    }

    BehaviorTable& made;
    std::map<uint32_t, uint32_t> channels;  // by motions
    std::vector<State> states;
};

const RecordKind<BehaviorTable> behaviors([](DataMaker& maker, PFileNode& document, BehaviorTable& made) {
    if (!maker.AddLikeness(document)) return false;
    BehaviorText(made).Read(document);
    // The element comes from the system and the mode from "begins"; the two together have to be a
    // state of this table.
    return made.states.Contains({GetSystemDefaultElement(), made.defaultMode}) ||
           maker.Fail("there is no state in which it begins");
});

// begins [ Peace Ground ] motions [ endless [ Walk ] once [ Jump ] loops [ Work ] ] parameters [ kept [ Ahead ] ]
const RecordKind<AnimSystemTable> vocabularies([](DataMaker& maker, PFileNode& document, AnimSystemTable& made) {
    constexpr struct {
        const char* word;
        uint32_t flags;
    } kinds[] = {{"endless", 0}, {"once", MotionKind::OneShot}, {"loops", MotionKind::Cyclic}};
    // The place in this list is the number that is stored: kept 0, lasting 1, others 2. So a new
    // word goes to the end, or the numbers of the others change.
    constexpr const char* parameterKinds[] = {"kept", "lasting", "others"};
    const Nodes first = Below(document, "begins");
    if (first.size() != 2) return maker.Fail("it tells the state in which everybody \"begins\"");
    made.defaultElement = NumberOf(*first[0], enumeration::MotionElements, "state");
    made.defaultMode = ModeOf(*first[1]);
    const PFileNode* const motions = document.FindChild("motions");
    const PFileNode* const parameters = document.FindChild("parameters");
    if (!motions || !parameters) return maker.Fail("it tells \"motions\" and \"parameters\"");
    for (const auto& [word, flags] : kinds) {
        for (const auto& node : Below(*motions, word)) {
            // A motion may stand below one word only: the second time Insert refuses it.
            if (!made.motions.Insert(MotionOf(*node), {flags, 0})) node->ReportError("it is there already");
        }
    }
    for (uint32_t kind = 0; kind < std::size(parameterKinds); kind++) {
        for (const auto& node : Below(*parameters, parameterKinds[kind])) {
            const uint32_t parameter = NumberOf(*node, enumeration::MotionParameters, "motion parameter");
            if (!made.parameters.Insert(parameter, kind)) node->ReportError("it is there already");
        }
    }
    return true;
});

// modes [ Ground Air ]
const RecordKind<ValidModes> validModes([](DataMaker& maker, PFileNode& document, ValidModes& made) {
    for (const auto& node : Below(document, "modes"))
        made.modes.push_back(ModeOf(*node));
    // Without the word the list is empty as well, so one test covers both.
    return !made.modes.empty() || maker.Fail("it tells \"modes\"");
});

// seconds [ 2 ] happens [ Effects [ ... ] Impulses [ ... ] ], as in a text beside an animation
const RecordKind<EffectScript> scripts([](DataMaker& maker, PFileNode& document, EffectScript& made) {
    const Nodes seconds = Below(document, "seconds");
    PFileNode* const happens = document.FindChild("happens");
    if (seconds.size() != 1 || !seconds[0]->GetFloat(made.duration) || !happens)
        return maker.Fail("it tells what \"happens\" in how many \"seconds\"");
    AnimHooks hooks;
    if (!hooks.ParseText(*happens)) return false;
    // The hooks are parsed as those of an animation, which can hold more than is taken over below;
    // what would be dropped is refused instead.
    if (!hooks.weenies.empty() || hooks.hasLoop) return maker.Fail("it has effects and impulses, and nothing else");
    made.hooks = std::move(hooks.effects);
    made.impulses = std::move(hooks.impulses);
    return true;
});

}  // namespace
