// What is made of movements (tools/datamaker/ANIMATIONS.md): blends by parameters, choices, and what bends others.

#include "client/anim/AimAnimator.h"
#include "client/anim/AnimMap.h"
#include "client/anim/BlendAnimator.h"
#include "client/anim/BlendSpaceAnimator.h"
#include "client/anim/LeanAnimator.h"
#include "client/anim/MotionParamTable.h"
#include "client/anim/ReferenceAnimator.h"
#include "client/anim/SliderAnimator.h"
#include "client/anim/SwitchAnimator.h"
#include "client/data/EnumNames.h"
#include "client/data/FetchData.h"
#include "core/ids/Enumerations.h"
#include "tools/datamaker/DataMaker.h"

namespace {

// Callers go on with the number after a report, so one reading can tell several wrong names in a
// text.
uint32_t ParameterOf(PFileNode& node) {
    uint32_t parameter = 0;
    if (!EnumNameToValue(enumeration::MotionParameters, node.GetString(), parameter))
        node.ReportError("no motion parameter is called so");
    return parameter;
}

// Takes the node's own value as the name of another source and turns it into its id. A missing
// node gives the id 0, so a caller can pass on what GetChild found without a look at it.
AnimReference AnimationOf(DataMaker& maker, PFileNode* node) {
    return AnimReference(node ? maker.IdOf(node->GetString().AsView()) : 0);
}

// Takes the animator over and wraps it in the AnimData that is stored. That wrapper is gone when
// this returns.
bool StoreAnimator(DataMaker& maker, std::unique_ptr<DBAnimator> animator) {
    AnimData made;
    made.animator = std::move(animator);
    return maker.Store(made);
}

// by [ Ahead [ 0 1.45 4.6 ] Turn [ -45 45 ] ] animations [ ... ]
const SourceKind spaces({".cube"}, [](DataMaker& maker, const Source&) {
    PFileNode* const document = maker.Document();
    if (!document) return false;
    auto made = std::make_unique<BlendSpaceAnimator>();
    const PFileNode* const by = document->FindChild("by");
    const PFileNode* const animations = document->FindChild("animations");
    if (!by || !animations) return maker.Fail("it blends \"animations\" \"by\" parameters");
    for (const RefHandle<PFileNode>& node : by->Children()) {
        BlendDimension& dimension = made->dimensions.emplace_back();
        dimension.parameter = ParameterOf(*node);
        for (const RefHandle<PFileNode>& sample : node->Children()) {
            // The sample is added before it is read, so a word that is no number still takes its
            // place and is told at its own node.
            if (!sample->GetFloat(dimension.samples.emplace_back())) sample->ReportError("here stand numbers");
        }
    }
    for (const RefHandle<PFileNode>& node : animations->Children())
        made->animations.push_back(AnimationOf(maker, node.Get()));
    // Checked when both lists are full: three values of Ahead and two of Turn, as in the example
    // above, ask for six animations.
    if (!made->HasWholeGrid())
        return maker.Fail("there is one animation for each point, and the values of a parameter ascend");
    return StoreAnimator(maker, std::move(made));
});

// base [ walk.cube ] more [ Tired [ walk_tired.anm ] ]
const SourceKind blends({".acube"}, [](DataMaker& maker, const Source&) {
    PFileNode* const document = maker.Document();
    if (!document) return false;
    auto made = std::make_unique<BlendAnimator>();
    if (const PFileNode* const base = document->FindChild("base")) made->base = AnimationOf(maker, base->GetChild(0));
    const PFileNode* const more = document->FindChild("more");
    if (!more) return maker.Fail("it blends \"more\" into its \"base\"");
    for (const RefHandle<PFileNode>& node : more->Children()) {
        // The two lists run side by side: the parameter at an index belongs to the child at the
        // same index, so both have to grow in each round.
        made->weightParameters.push_back(ParameterOf(*node));
        made->children.push_back(AnimationOf(maker, node->GetChild(0)));
    }
    return StoreAnimator(maker, std::move(made));
});

const SourceKind others({".amod"}, [](DataMaker& maker, const Source&) {
    constexpr struct {
        const char* word;
        uint32_t typeId;
    } kinds[] = {{"reference", ReferenceAnimator::TypeId},
                 {"slider", SliderAnimator::TypeId},
                 {"switch", SwitchAnimator::TypeId},
                 {"aim", AimAnimator::TypeId},
                 {"lean", LeanAnimator::TypeId}};
    PFileNode* const document = maker.Document();
    PFileNode* const node = document ? document->GetChild(0) : nullptr;
    // Without a document or a first child nothing is found, and the test below then stops before
    // it touches the document.
    const auto kind = std::ranges::find_if(kinds, [&](const auto& each) { return node && node->ValueIs(each.word); });
    if (kind == std::end(kinds) || document->ChildCount() != 1)
        return maker.Fail("it is a reference, a slider, a switch, an aim or a lean");
    std::unique_ptr<DBAnimator> made = CreateDBAnimator(kind->typeId);
    // The cast is not checked at run time: a type may stand in the table above only if it derives
    // from TextDBAnimator.
    return static_cast<TextDBAnimator&>(*made).ParseText(*node) && StoreAnimator(maker, std::move(made));
});

// animations [ 1 [ stand.amod ] Walk [ walk.amod ] ], and, where it is "like" another map, the rest of that one
const RecordKind<AnimMap> maps([](DataMaker& maker, PFileNode& document, AnimMap& made) {
    const PFileNode* const animations = document.FindChild("animations");
    if (!animations) return maker.Fail("it tells \"animations\" by their keys");
    for (const RefHandle<PFileNode>& node : animations->Children()) {
        uint32_t key = 0;
        PFileNode* const animation = node->GetSingleChild();
        // A number is taken as the key itself, as with 1 in the example; only another word is
        // looked up among the motions.
        if (!node->GetUInt(key) && !EnumNameToValue(enumeration::Motions, node->GetString(), key)) {
            node->ReportError("a key is a number or a motion");
        } else if (!animation || !made.animations.Insert(key, maker.IdOf(animation->GetString().AsView()))) {
            // Also told when the key stands there already, because Insert refuses it.
            node->ReportError("a key has one animation");
        }
    }
    const PFileNode* const like = document.FindChild("like");
    const auto other = like ? FetchData<AnimMap>(maker.IdOf(like->GetChildString(0).AsView())) : RefHandle<AnimMap>();
    // Having no other map is right only when none was asked for: without "like" this gives true,
    // with a "like" that cannot be fetched it gives false.
    if (!other) return !like;
    // The map's own keys went in first and win; the other one only fills what is left.
    for (const auto& [next, key, animation] : other->animations)
        made.animations.Insert(key, animation);
    return true;
});

}  // namespace
