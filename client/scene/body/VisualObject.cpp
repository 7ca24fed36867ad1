/*
 * Builds a body from a setup or a description, poses it as time goes on and draws it. Meshes and
 * joints belong to `root`; sequencer, effects, motion system and named numbers change what it
 * shows. Whoever uses the body hands in place, scale, distance and colour as a BodyView, so that
 * one body can stand in several places. What movements ask beyond the body goes to the owner, if
 * there is one. Effects and motion systems that are replaced are kept aside until the next
 * Animate, since they may be the ones that asked for the change.
 */
#include "client/scene/body/VisualObject.h"

#include <algorithm>

#include "client/data/DataNames.h"
#include "client/data/FetchData.h"
#include "client/render/effects/DecalManager.h"
#include "client/render/frame/RenderFrame.h"
#include "client/scene/body/VisualObjectCache.h"
#include "client/scene/world/LoadedWorld.h"
#include "core/ids/MotionParameters.h"

VisualObject::~VisualObject() {
    // The cache lists shared bodies by their id; the entry must go, or the next to ask would get a
    // body that is gone.
    if (cache) cache->shared.Erase(dataId);
    // A motion that ends takes its effects back from this body.
    motionSystem.reset();
    // Done by hand while all other members are whole, rather than left to the order in which they
    // are declared.
    formerSystems.clear();
    sequencer.reset();
}

PString VisualObject::GetName() const {
    return GetDataIDName(dataId);
}

// --- how it is made -------------------------------------------------------------------------------------------------

bool VisualObject::LoadFromDID(DataID id) {
    dataId = id;
    // A setup gets meshes only: no sequencer, effects or named numbers until a description or a
    // movement brings them.
    if (TypeOfDataID(id) == SetupData::Type) return root.LoadSetupDID(id);
    const auto description = TypeOfDataID(id) == VisualDesc::Type ? FetchData<VisualDesc>(id) : RefHandle<VisualDesc>();
    VisualDesc whole;
    return description && description->Merge(whole) && ApplyDescription(whole);
}

bool VisualObject::ApplyDescription(const VisualDesc& description) {
    if (!root.BuildRoot(description)) return false;
    behaviorTable = description.behaviorTable;
    scale = description.scale;
    // Made before the effects and by hand, because SetMotionParameter makes no table for a shared
    // body.
    MakeParameterTable();
    RebuildEffects(description);
    // Comes before MakeMovable, which looks whether there is a motion system. After false the body
    // is only half made and not to be used.
    if (!SetMotionSystem(description.motionValue)) return false;
    MakeMovable();
    ApplyBehaviorTable();
    // RebuildEffects has only noted what the look brings about. It is applied here, when sequencer
    // and layers are there.
    ReapplyAppearance();
    constexpr float FirstStep = 0.1f;
    // A first step, so that it has a pose before anybody draws it.
    UpdateSequencer(FirstStep, true);
    return true;
}

void VisualObject::MakeMovable() {
    MakeParameterTable();
    effectTracks = std::make_unique<FxScriptTrackList>(*this);
    sequencer = std::make_unique<MotionSequencer>(*this);
    (void)sequencer->SetBehaviorTable(behaviorTable);  // without one it stands
    if (motionSystem) root.attachments.AttachAttractor({.strength = -2.5f, .reach = 2.2f, .whirl = 1}, GetPosition());
}

bool VisualObject::UpdateFromDescription(const VisualDesc& description, bool full) {
    // A change would show on all who share it.
    if (isShared) return false;
    if (!root.Update(description) || !SetMotionSystem(description.motionValue)) return false;
    // Stores the new table and tells whether it differs from the former one; the sequencer is
    // given only a table that is new to it.
    const bool isOther = std::exchange(behaviorTable, description.behaviorTable) != description.behaviorTable;
    if (!sequencer) {
        MakeMovable();  // until now it was a mere thing
    } else if (isOther) {
        (void)sequencer->SetBehaviorTable(behaviorTable);
    }
    scale = description.scale;
    // What was measured for the former look and scale no longer holds.
    box.Reset();
    ApplyBehaviorTable();
    if (full) {
        RebuildEffects(description);
        ReapplyAppearance();
    } else if (effects) {
        effects->RenewMaterials();
    }
    return true;
}

// What played before begins again, but for what the look itself had brought about. Effects may change the look, and
// whoever hears of that may ask for all of this while one of them is still at work.
void VisualObject::RebuildEffects(const VisualDesc& description) {
    std::vector<ObjectEffects::Applied> playing;
    // Has to come before `appearance` is cleared, which still tells what the old look brought. If
    // that was effect 7 and now 7 and 9 play, only 9 is kept; 7 returns only if the new look asks
    // for it.
    if (effects && !isShared) effects->CopyAppearance(playing);
    std::erase_if(playing, [this](const auto& each) { return appearance.Contains(each.effect); });
    appearance.Clear();
    const AppearanceSet& whole = description.BuiltIn();
    for (const auto& application : whole.applications)
        appearance.AddAll(application.value);
    // Not destroyed yet: this call may come from one of its own effects. Animate frees it.
    if (effects) formerEffects.push_back(std::move(effects));
    // A look without any entries leaves the body without effects.
    if (whole.HasEntries() || !whole.applications.IsEmpty()) {
        FxTableRef table;
        whole.ExportTo(table);
        effects = std::make_unique<ObjectEffects>(static_cast<IEffectHost&>(*this));
        effects->SetTable(table);
    }
    // The old ones are cleared before the others begin again, so that whatever they take back
    // cannot undo what is applied below.
    if (!formerEffects.empty()) formerEffects.back()->Clear();
    for (const ObjectEffects::Applied& each : playing)
        ApplyEffectTo(each.effect, each.intensity, each.source);
}

void VisualObject::ReapplyAppearance() {
    // A copy, because applying an effect may lead back into RebuildEffects, which changes
    // `appearance`. For the same reason `effects` is looked at in each round.
    const AppearanceValueTable wanted = appearance;
    for (const auto& each : wanted) {
        if (effects) effects->ApplyAppearance({each.key, each.value}, InstanceID::Null);
    }
}

bool VisualObject::ApplyBehaviorTable() {
    static constexpr uint32_t OneLayer[] = {static_cast<uint32_t>(AnimBlender::Mode::Fill)};
    if (!behaviorTable) return true;
    // Held until the end of the method, since `modes` points into it.
    const auto table = FetchData<BehaviorTable>(behaviorTable);
    std::span<const uint32_t> modes = OneLayer;
    if (table) {
        // Only layers that have both a channel and a mode count: 3 channels and 2 modes make 2
        // layers. If the table cannot be fetched, one filling layer is set and the answer is
        // false.
        const size_t count = std::min(table->layerChannels.size(), table->layerModes.size());
        modes = std::span(table->layerModes).first(count);
    }
    root.ApplyBehaviorAll(modes);
    return static_cast<bool>(table);
}

bool VisualObject::SetMotionSystem(DataID description) {
    // The same description again leaves the motions that run alone.
    if (motionDescription == description) return true;
    const bool moves = description && owner && surroundings.makeController;  // a shared one moves nobody
    // A system that is there takes the new description itself; only when there is none, or nothing
    // is to move any more, is it exchanged below.
    if (moves && motionSystem) {
        if (!motionSystem->SetDescription(description)) return false;
    } else {
        // Kept until the next Animate, for the change may have been asked for from within it.
        if (motionSystem) formerSystems.push_back(std::move(motionSystem));
        motionSystem = moves ? surroundings.makeController(description, *this) : nullptr;
        // `motionDescription` still has its former value here, so the same request is tried again
        // next time.
        if (moves && !motionSystem) return false;
    }
    motionDescription = description;
    return true;
}

void VisualObject::MakeParameterTable() {
    // One that exists stays, with the values that are still on their way in it.
    if (parameters) return;
    parameters = std::make_unique<MotionParamTable>();
    parameters->SetListener(this);
}

// --- the picture ----------------------------------------------------------------------------------------------------

RGBAColor VisualObject::ColorFor(const BodyView& view) const {
    // Held at 0 from below but open above: 1.5 times 0.8 stays 1.2. The alpha takes the opacity as
    // well: 1 times 0.5 times 0.5 is 0.25.
    const auto times = [](float a, float b) { return std::max(a * b, 0.0f); };
    return {times(view.color.r, color.r), times(view.color.g, color.g), times(view.color.b, color.b),
            times(view.color.a, color.a * opacity)};
}

float VisualObject::GetDrawDistance(const BodyView& view, double framesPerSecond) const {
    const Vector whole = scale.ScaledBy(view.scale);
    // The longest axis decides: a scale of (1, 1, 2) counts as 2.
    return root.DrawDistance(BodyDetail::Chosen(view.isDynamic, framesPerSecond),
                             std::max({whole.x, whole.y, whole.z}));
}

float VisualObject::OpacityIn(const RenderFrame& frame, const BodyView& view) const {
    const float end = GetDrawDistance(view, frame.FramesPerSecond());
    // The alpha of the view is left out here, while ColorFor and AddShadow count it.
    return color.a * opacity * VisualObjectHolder::OpacityAt(view.distance, end, frame.thingReach);
}

bool VisualObject::Draw(RenderFrame& frame, const BodyView& view, float* drawDistance) {
    // Comes before BodyDraw, which is made from the frame.
    frame.SetOriginCell(view.position.cellId);
    const BodyDraw draw(frame, view, scale, ColorFor(view));
    // Only ever lowered, so that a caller can pass one number through several bodies and get the
    // least.
    if (drawDistance) *drawDistance = std::min(*drawDistance, root.DrawDistance(draw.detail, draw.size));
    return root.DrawAll(draw);
}

void VisualObject::AddShadow(RenderFrame& frame, const BodyView& view) {
    constexpr float Faint = 0.4f;  // what is seen so little throws none
    // For instance 0.8 times 0.5 times 0.9 is 0.36, and there is no shadow. The distance plays no
    // part in this.
    if (opacity * color.a * view.color.a < Faint) return;
    frame.SetOriginCell(view.position.cellId);
    root.AddShadowAll({frame, view, scale, {}});
}

void VisualObject::AddOutline(const RenderFrame& frame, const BodyView& view, std::vector<OutlineEdge>& out) const {
    const Position& viewer = frame.Viewer();
    // The viewer's origin counts from his own block, so it is shifted into the block of the body,
    // where the outline is worked out.
    const Vector eye = viewer.frame.origin + LandDefs::BlockOffset(view.position.cellId, viewer.cellId);
    root.AddOutlineAll(ToBlock(view.position, scale.ScaledBy(view.scale)), frame.FrameNumber(), eye, out);
}

void VisualObject::UpdateEffects(RenderFrame& frame, const BodyView& view) {
    if (root.HasAttachments()) root.UpdateAttachmentsAll({frame, view, scale, {}}, opacity);
}

// --- places on it ---------------------------------------------------------------------------------------------------

static Frame ToFrame(const AnimTransform& place) {
    return {place.origin, place.rotation};
}

bool VisualObject::HasHoldingPoint(uint32_t id) const {
    Frame place;
    return FindHoldingPoint(id, place);
}

bool VisualObject::FindHoldingPoint(uint32_t id, Frame& out) const {
    AnimTransform place;
    // On false `out` keeps what it had.
    if (!root.FindHoldingPlace(id, place)) return false;
    out = ToFrame(place);
    return true;
}

bool VisualObject::FindPartPlace(uint32_t index, Frame& out) const {
    const std::vector<AnimTransform>& places = root.JointPlaces();
    if (index >= places.size()) return false;
    out = ToFrame(places[index]);
    return true;
}

static Position PlaceIn(const Position& body, const Vector& scale, const AnimTransform& part) {
    Position place = body;
    place.frame.SetRotation(Quaternion::Multiply(body.frame.GetRotation(), part.rotation));
    // Scaled along the body's own axes first, then turned and moved: a part at (1, 0, 0) with a
    // scale of 2, on a body at (10, 0, 0) turned a quarter to the left, lies at (10, 2, 0). The
    // cell stays that of the body, even if the part reaches beyond it.
    place.frame.origin = body.frame.LocalToGlobal(part.origin.ScaledBy(scale));
    return place;
}

bool VisualObject::FindHook(uint32_t bone, const Vector& beside, const BodyView& at, Position& out) const {
    uint32_t index;
    const VisualObjectHolder* const holder = root.FindHolderByKey(bone, index);
    if (!holder) return false;
    AnimTransform place = holder->JointPlaces()[index];
    // `beside` counts in the axes of the joint, so it takes the joint's scale and rotation.
    // `place` is a copy; the pose itself stays as it is.
    place.origin += place.rotation.Rotate(beside.ScaledBy(place.scale));
    out = PlaceIn(at.position, scale.ScaledBy(at.scale), place);
    return true;
}

// A named place, or a joint.
bool VisualObject::FindPlace(uint32_t place, Position& out) const {
    const BodyView view{.position = GetPosition(), .scale = GetObjectScale()};
    AnimTransform at;
    // If several kinds of place bear the same number, a location comes before a holding place, and
    // that before a joint.
    if (!root.FindLocation(place, at) && !root.FindHoldingPlace(place, at)) return FindHook(place, {}, view, out);
    out = PlaceIn(view.position, scale.ScaledBy(view.scale), at);
    return true;
}

// --- how it moves ---------------------------------------------------------------------------------------------------

void VisualObject::Animate(float seconds, bool isSeen) {
    // Frees what was replaced since the last step. So Animate must not be called from within an
    // effect or a motion system that may have been replaced.
    formerSystems.clear();
    formerEffects.clear();
    UpdateParameters(seconds);
    // A movement that was set plays only on a body without a behaviour table; otherwise the
    // sequencer decides.
    movement && !behaviorTable ? GoOn(seconds) : UpdateSequencer(seconds, isSeen);
    UpdateEffectTracks(seconds);
}

void VisualObject::SetMovement(RefHandle<AnimData> newMovement, float start) {
    MakeParameterTable();
    movement = std::move(newMovement);
    // A part of the whole, not seconds. The step of 0 seconds below shows the pose at once.
    movementPart = start;
    Animate(0, true);
}

void VisualObject::GoOn(float seconds) {
    const float duration = movement->GetDuration({*this, 1, 0, true});
    // At 0.8, 3 seconds of a movement of 5 give 1.4, and it goes on at 0.4. One without a duration
    // holds its part.
    if (duration > 0) movementPart += seconds / duration;
    movementPart -= std::floor(movementPart);
    const PlayedAnimation playing[] = {{*movement, 1, movementPart}};
    PlayPose(playing);
}

void VisualObject::UpdateSequencer(float seconds, bool isSeen) {
    if (sequencer) sequencer->Update(seconds, isSeen);
}

void VisualObject::UpdatePose(bool apply) {
    // While nothing plays, the last pose stays.
    if (sequencer && sequencer->Current())
        root.BlendPoseAll(*this, *sequencer->Current(), sequencer->Next(), sequencer->Progress(), apply);
}

void VisualObject::StopMotions() {
    RestartIdle();
    if (motionSystem) motionSystem->StopAll();
}

// --- named numbers --------------------------------------------------------------------------------------------------

// Its colours may be stronger than by themselves.
void VisualObject::FollowParameters() {
    color = {GetMotionParameter(motion_parameter::RedPart), GetMotionParameter(motion_parameter::GreenPart),
             GetMotionParameter(motion_parameter::BluePart), ParameterPart(motion_parameter::AlphaPart)};
    opacity = ParameterPart(motion_parameter::Opacity);
}

bool VisualObject::SetMotionParameter(uint32_t callbackId, uint32_t id, float value, float seconds) {
    // For a shared body no table is made here, but one that it already has takes the value.
    if (!isShared) MakeParameterTable();
    const bool isSet = parameters && parameters->SetValue(callbackId, id, value, seconds);
    // A value set at once shows at once; one that takes time shows step by step through
    // UpdateParameters.
    if (isSet && seconds == 0) FollowParameters();
    return isSet;
}

void VisualObject::ResetOpacity() {
    constexpr float Soon = 0.5f;
    (void)SetMotionParameter(0, motion_parameter::Opacity, 1, Soon);
}

void VisualObject::UpdateParameters(float seconds) {
    constexpr float Soon = 1;
    if (!parameters) return;
    const float wind = LoadedWorld::Get() ? LoadedWorld::Get()->wind.Length() : 0;
    // Compared with the target, not with the present value: while the wind still changes over its
    // second, the change would otherwise begin anew at every step.
    if (GetMotionParameterTarget(motion_parameter::Wind) != wind)
        (void)SetMotionParameter(0, motion_parameter::Wind, wind, Soon);
    parameters->Update(seconds);
    // After the update, so that colour and opacity are those of this step.
    FollowParameters();
}

// --- what movements ask of its owner --------------------------------------------------------------------------------

void VisualObject::ReportMotionStatus(uint32_t request, uint32_t status) {
    // Here and below, a body without an owner lets the request drop.
    if (owner) owner->ReportMotionStatus(request, status);
}

void VisualObject::ResetMovement(double a, double b) {
    if (owner) owner->ResetMovement(a, b);
}

void VisualObject::ClearTarget() {
    if (owner) owner->ClearSource();
}

void VisualObject::FadeParts(float value, float seconds) {
    if (owner) owner->AnimateChildren(value, seconds);
}

void VisualObject::HoldStart() {
    if (owner) owner->BeginPlayerControl();
}

void VisualObject::HoldEnd() {
    if (owner) owner->EndPlayerControl();
}

void VisualObject::CameraReset() {
    if (owner) owner->CameraReset();
}

void VisualObject::CameraMove1(float seconds, float fadeTime) {
    if (owner) owner->CameraMove1(seconds, fadeTime);
}

void VisualObject::CameraMove2(float seconds, float fadeTime) {
    if (owner) owner->CameraMove2(seconds, fadeTime);
}

bool VisualObject::IsFocusTargetValid(InstanceID target, uint32_t part) const {
    // Without an owner no target is valid.
    return owner && owner->IsFocusTargetValid(target, part);
}

void VisualObject::CameraFocus(InstanceID target, uint32_t fromHook, uint32_t atHook, float seconds, float transition) {
    if (owner) owner->CameraFocus(target, fromHook, atHook, seconds, transition);
}

// --- what effects ask of it -----------------------------------------------------------------------------------------

uint32_t VisualObject::AttachParticles(DataID particles, const VisualObjectHolder* holder,
                                       const BodyAttachments::Place& place) {
    // 0 says that nothing was attached. The finders of `root` give out holders as const, though
    // they are parts of this body.
    return holder ? const_cast<VisualObjectHolder*>(holder)->attachments.AttachParticles(particles, place, isShared)
                  : 0;
}

static AnimTransform Shifted(const Vector& offset) {
    AnimTransform place;
    // An offset that is no number counts as none, or it would spoil every place reckoned from it.
    if (!offset.HasNaN()) place.origin = offset;
    return place;
}

uint32_t VisualObject::AttachParticlesAtLocation(DataID particles, uint32_t location, bool positionOnly) {
    const SetupData::Location* found;
    const VisualObjectHolder* const holder = root.FindHolderByLocation(location, found);
    // `found` is read only when there is a holder, for otherwise it may not have been set.
    return holder ? AttachParticles(particles, holder, {found->part, found->placement, positionOnly}) : 0;
}

uint32_t VisualObject::AttachParticlesAtKey(DataID particles, uint32_t bone, const Vector& offset, bool positionOnly) {
    uint32_t index = 0;
    const VisualObjectHolder* const holder = root.FindHolderByKey(bone, index);
    // For an unknown bone the index means nothing, but then there is no holder either and the
    // result is 0.
    return AttachParticles(particles, holder, {static_cast<int32_t>(index), Shifted(offset), positionOnly});
}

uint32_t VisualObject::AttachParticlesAtOffset(DataID particles, const Vector& offset, bool positionOnly) {
    // Belongs to no part, so the offset counts from the body as a whole.
    return AttachParticles(particles, &root, {BodyAttachments::NoPart, Shifted(offset), positionOnly});
}

bool VisualObject::LeaveMark(const Position& there, const DecalRequest& mark) {
    return surroundings.marks && surroundings.marks->CreateDecal(there, mark);
}

void VisualObject::ChangeMaterials(uint32_t kind, DataID modifierId, DataID materialId) {
    const auto modifier = modifierId ? FetchData<MaterialModifier>(modifierId) : RefHandle<MaterialModifier>();
    const auto material = materialId ? FetchData<Material>(materialId) : RefHandle<Material>();
    // One of the two may be null, by an id of 0 or because it could not be fetched. Only when both
    // are is nothing changed.
    if (modifier || material) root.ChangeMaterialsAll(kind, modifier, material);
}
