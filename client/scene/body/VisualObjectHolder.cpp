/*
 * Builds a tree of holders from a description and changes it later with as little new work as
 * possible. Each holder loads the parts of its setup, then its map of movements, then its look,
 * and then its children, which hang at locations of that setup. An update walks the same tree by
 * part id and builds a subtree anew only where the setup differs. A look is laid over freshly
 * loaded parts and remembered in packed form, which serves both to compare and to restore it. A
 * failure stops the walk and may leave earlier steps done.
 */
#include "client/scene/body/VisualObjectHolder.h"

#include <algorithm>

#include "client/data/FetchData.h"
#include "client/qualities/appearance/VisualDesc.h"

// --- a setup --------------------------------------------------------------------------------------------------------

bool VisualObjectHolder::LoadParts(const SetupData& setup, Parts& out) {
    out.resize(setup.parts.size());
    for (size_t i = 0; i < out.size(); i++) {
        // An empty entry leaves a null in `out`, so loops over parts that come straight from a
        // setup must test for it.
        if (!setup.parts[i]) continue;
        out[i] = std::make_unique<VisualPart>();
        if (!out[i]->Load(setup.parts[i])) return false;
    }
    return true;
}

bool VisualObjectHolder::LoadSetupDID(DataID id) {
    if (Setup() && Setup()->GetID() == id) return true;
    RefHandle<SetupData> setup = FetchData<SetupData>(id);
    Parts made;
    // All is loaded before anything changes: on failure the old setup, parts and children stay.
    if (!setup || !LoadParts(*setup, made)) return false;
    children.clear();  // which hang at places of the old one
    TakeParts(std::move(made));
    // New parts wear nothing yet. If the old look were still remembered, ApplyAppearanceList would
    // find an equal one already worn and skip it.
    wornLook.clear();
    pose.SetSetup(std::move(setup));
    placement = 0;
    Forget();
    return true;
}

void VisualObjectHolder::TakeParts(Parts made) {
    parts = std::move(made);
    hasSkin = std::ranges::any_of(parts, [](const auto& part) { return part && part->IsSkin(); });
    isPlaced = false;
}

bool VisualObjectHolder::LoadAnimMap(DataID id) {
    // 0 stands for no map: it is done at once when there is none, and otherwise takes the present
    // one away.
    if (id == (animationMap ? animationMap->GetID() : 0)) return true;
    RefHandle<AnimMap> map = id ? FetchData<AnimMap>(id) : RefHandle<AnimMap>();
    if (id && !map) return false;
    animationMap = std::move(map);
    animations.clear();
    return true;
}

// --- the tree -------------------------------------------------------------------------------------------------------

VisualObjectHolder* VisualObjectHolder::FindById(uint32_t id) {
    if (partId == id) return this;
    for (const auto& child : children) {
        if (VisualObjectHolder* const found = child->FindById(id)) return found;
    }
    return nullptr;
}

bool VisualObjectHolder::AttachChild(std::unique_ptr<VisualObjectHolder> child, uint32_t id) {
    if (!child || child->parent) return false;
    // Set before the location is looked up, because SetHoldingLocation searches the parent's setup
    // and without a parent agrees to any id. When the place is missing, the child is destroyed on
    // return.
    child->parent = this;
    if (!child->SetHoldingLocation(id)) return false;
    children.push_back(std::move(child));
    return true;
}

std::unique_ptr<VisualObjectHolder> VisualObjectHolder::DetachChild(const VisualObjectHolder& child) {
    const auto found = std::ranges::find(children, &child, &std::unique_ptr<VisualObjectHolder>::get);
    if (found == children.end()) return nullptr;
    // Moved out before the erase, which would otherwise destroy the child. Its location points
    // into the setup of the parent it leaves, so that is cleared as well.
    std::unique_ptr<VisualObjectHolder> detached = std::move(*found);
    children.erase(found);
    detached->parent = nullptr;
    detached->location = nullptr;
    detached->Forget();
    return detached;
}

uint32_t VisualObjectHolder::HoldThing(DataID setup, uint32_t id) {
    static uint32_t last = FirstHeldThing;
    const SetupData::Location* found;
    auto* const holder = const_cast<VisualObjectHolder*>(FindHolder(id, true, found));
    auto thing = std::make_unique<VisualObjectHolder>();
    if (!holder || !thing->LoadSetupDID(setup)) return 0;
    // The counter is shared by all trees, so two bodies don't get the same id until it wraps.
    // After 4294967295 the sum is 0, and the maximum brings it back to FirstHeldThing, clear of
    // the ids of described parts.
    last = std::max(last + 1, FirstHeldThing);
    thing->partId = last;
    return holder->AttachChild(std::move(thing), id) ? last : 0;
}

bool VisualObjectHolder::DropThing(uint32_t id) {
    // Smaller ids belong to parts of the description, which must not be dropped this way.
    // VisualObject::RemoveAttachment passes on whatever id no attachment answered to.
    const VisualObjectHolder* const thing = id >= FirstHeldThing ? FindById(id) : nullptr;
    return thing && thing->parent && thing->parent->DetachChild(*thing) != nullptr;
}

// What hangs nowhere has its own axes.
bool VisualObjectHolder::SetHoldingLocation(uint32_t id) {
    if (!parent) return true;
    const SetupData::Location* const found = parent->Setup() ? parent->Setup()->FindLocationA(id) : nullptr;
    // The cast also turns away negative part numbers: -1 becomes 4294967295, which is beyond any
    // count.
    if (!found || static_cast<uint32_t>(found->part) >= parent->pose.Count()) return false;
    if (std::exchange(location, found) != found) Forget();
    return true;
}

// --- as a description tells it --------------------------------------------------------------------------------------

bool VisualObjectHolder::BuildRoot(const VisualDesc& description) {
    return description.RootPart() && BuildSubtree(*description.RootPart(), description);
}

bool VisualObjectHolder::BuildSubtree(const AppearanceSet& record, const VisualDesc& description) {
    partId = record.id;
    // Needed even when the setup stays the same, since LoadSetupDID then returns early and would
    // keep the old children beside the new ones.
    children.clear();
    // The order matters: a look is laid over the parts of the setup, and children need its
    // locations to hang on. The part id is set above because the description is asked for the look
    // by it.
    return LoadSetupDID(record.setup) && LoadAnimMap(record.animMap) && ApplyAppearance(description) &&
           std::ranges::all_of(record.Children(),
                               [&](const AppearanceSet* child) { return BuildChild(*child, description); });
}

bool VisualObjectHolder::BuildChild(const AppearanceSet& record, const VisualDesc& description) {
    auto child = std::make_unique<VisualObjectHolder>();
    return child->BuildSubtree(record, description) && AttachChild(std::move(child), record.place);
}

// Another setup, or another map of movements, is worn by a new part: all that hung on the old one is made anew.
bool VisualObjectHolder::Update(const VisualDesc& description) {
    const AppearanceSet* const record = description.FindPart(partId);
    // Only the root may start over from the description's root part; a child that the description
    // doesn't know fails the update.
    if (!record || record->id == VisualDesc::BuiltInPart) return !parent && BuildRoot(description);
    if (!Setup() || Setup()->GetID() != record->setup)
        return BuildSubtree(*record, description) && SetHoldingLocation(record->place);
    return LoadAnimMap(record->animMap) && SetHoldingLocation(record->place) && ApplyAppearance(description) &&
           UpdateChildren(*record, description);
}

bool VisualObjectHolder::UpdateChildren(const AppearanceSet& record, const VisualDesc& description) {
    // Things held for a while are unknown to the description and stay; other children go when the
    // record no longer lists them.
    std::erase_if(children, [&](const auto& child) {
        return child->partId < FirstHeldThing &&
               std::ranges::none_of(record.Children(), [&](const auto* each) { return each->id == child->partId; });
    });
    return std::ranges::all_of(record.Children(), [&](const AppearanceSet* each) {
        const auto known = std::ranges::find(children, each->id, [](const auto& child) { return child->partId; });
        return known != children.end() ? (*known)->Update(description) : BuildChild(*each, description);
    });
}

// --- its look -------------------------------------------------------------------------------------------------------

bool VisualObjectHolder::ApplyAppearance(const VisualDesc& description) {
    AppliedAppearanceList list;
    return description.CollectPartAppearance(partId, list) && ApplyAppearanceList(list);
}

// Only when it has changed.
bool VisualObjectHolder::ApplyAppearanceList(const AppliedAppearanceList& list) {
    std::vector<uint8_t> look;
    // An empty list keeps an empty look, equal to that of a newly loaded setup, so a part with
    // nothing to wear isn't loaded twice.
    if (!list.references.IsEmpty() || !list.scalars.IsEmpty() || !list.modifications.IsEmpty()) {
        look.resize(list.GetPackSize());
        (void)list.Pack(look);
    }
    if (look == wornLook) return true;
    // The look is remembered only once it is worn, so a failed one is tried again at the next
    // update.
    if (!Wear(list)) return false;
    wornLook = std::move(look);
    return true;
}

// Over the meshes and materials of its setup. What cannot be had changes nothing.
bool VisualObjectHolder::Wear(const AppliedAppearanceList& list) {
    // Starting from new parts keeps looks from piling up: what the last one replaced and this one
    // doesn't mention is back as the setup has it.
    Parts made;
    if (!Setup() || !LoadParts(*Setup(), made)) return false;
    std::erase(made, nullptr);
    for (const AppearanceReference& each : list.references) {
        for (const auto& part : made) {
            if (GetMeshData(each.data)) (void)part->Handle().Replace(each.key, each.data);
        }
    }
    // Without scalars the part is opaque. With several the last one counts: 0.3 followed by 1.4
    // gives 1, after clamping.
    alpha = 1;
    for (const AppearanceScalar& each : list.scalars)
        alpha = std::clamp(each.value, 0.0f, 1.0f);
    for (const AppearanceModification& each : list.modifications) {
        const auto modifier = each.first ? FetchData<MaterialModifier>(each.first) : RefHandle<MaterialModifier>();
        const auto material = each.second ? FetchData<Material>(each.second) : RefHandle<Material>();
        // An id of 0 asks for nothing and is no failure. If either id that was given can't be
        // fetched, the whole modification is skipped, not applied by half.
        if ((each.first && !modifier) || (each.second && !material)) continue;
        for (const auto& part : made)
            (void)part->Handle().ApplyToInstance(each.slot, modifier, material, each.target);
    }
    TakeParts(std::move(made));
    return true;
}

// Goes over the parts as they are and leaves `wornLook` alone, which is how RestoreMaterialsAll
// can undo it. An update with an unchanged look doesn't undo it.
void VisualObjectHolder::ChangeMaterialsAll(uint32_t kind, const RefHandle<MaterialModifier>& modifier,
                                            const RefHandle<Material>& material) {
    ForEach([&](VisualObjectHolder& each) {
        for (const auto& part : each.parts) {
            if (part) (void)part->Handle().ApplyToInstance(PartArray::AllKinds, modifier, material, kind);
        }
    });
}

void VisualObjectHolder::RestoreMaterialsAll() {
    ForEach([](VisualObjectHolder& each) {
        AppliedAppearanceList list;
        (void)list.UnPack(each.wornLook);
        (void)each.Wear(list);
    });
}

// --- its shape ------------------------------------------------------------------------------------------------------

void VisualObjectHolder::AccumulateBounds(BBox& box) const {
    if (partId >= FirstHeldThing) return;  // nobody grows by what he holds for a while
    PlaceParts();
    for (const auto& part : parts) {
        BBox own;
        if (part) part->Mesh().GetSavedBounds(own);
        // A missing part leaves `own` empty too, so this also keeps the lines below from using a
        // null.
        if (own.IsEmpty()) continue;
        const AnimTransform& at = part->Place();
        const Frame frame(at.origin, at.rotation);
        // All eight corners are needed because the part may be turned. A square from -1 to 1
        // turned by 45 degrees reaches about 1.41 along both axes, but two opposite corners alone
        // could land on one axis and give no width. The scale comes first, in the part's own axes.
        for (int corner = 0; corner < 8; corner++)
            box.AddPoint(frame.LocalToGlobal(own.GetCorner(corner).ScaledBy(at.scale)));
    }
}

// --- what hangs on it -----------------------------------------------------------------------------------------------

bool VisualObjectHolder::HasAttachments() const {
    return !attachments.IsEmpty() ||
           std::ranges::any_of(children, [](const auto& each) { return each->HasAttachments(); });
}

bool VisualObjectHolder::HasActiveAttachments() const {
    return attachments.IsActive() ||
           std::ranges::any_of(children, [](const auto& each) { return each->HasActiveAttachments(); });
}

bool VisualObjectHolder::RemoveAttachmentAll(uint32_t id) {
    // Ends at the first holder that had the id, this one before its children.
    return attachments.Remove(id) ||
           std::ranges::any_of(children, [id](const auto& each) { return each->RemoveAttachmentAll(id); });
}
