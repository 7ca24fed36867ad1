/*
 * Makes a game object out of a description: the description gives the ids of its base properties
 * and of its script, and the constructor loads the first and starts the second. From then on most
 * of the code passes on what the register and the world object report, as calls to the script
 * process or as events. Results that come later find their receiver by a number, in one map for
 * movements and in another for looks around. A script call can end the object, so code that goes
 * on after one holds the process weakly and leaves the members alone.
 */
#include "client/objects/WeenieObject.h"

#include <algorithm>

#include "client/data/DataNames.h"
#include "client/data/Database.h"
#include "client/data/text/CommandLine.h"
#include "client/objects/ObjectMaintainer.h"
#include "client/objects/WeenieCalls.h"
#include "client/objects/world/WorldObject.h"
#include "client/qualities/motion/MovementParameters.h"
#include "core/StringCursor.h"
#include "core/ids/BoolProperties.h"
#include "core/ids/FloatProperties.h"
#include "core/ids/IntProperties.h"
#include "core/ids/OtherProperties.h"
#include "core/ids/StringTables.h"
#include "core/ids/TextProperties.h"
#include "platform/Text.h"

namespace {

constexpr int32_t NoClass = -1;
constexpr int32_t WeenieScript = 127;  // the class of scripts for game objects
constexpr DataID FirstEntityScript = 0x71000000;
constexpr DataID FirstClassQualities = 0x80000000, FirstEntityQualities = 0x81000000;

GameObjectDescription Describe(InstanceID id, const gmWeenieDesc& given) {
    return {id, static_cast<int32_t>(given.GetHeaderWord1()), given.GetHeaderWord2()};
}

// An entity's data have its number, each in a range of its own. 0 for what is no entity.
DataID EntityData(DataID first, DataID entity) {
    // The range gives the upper eight bits and the entity the lower 24. An entity whose number
    // ends in 001234 has its script at 0x71001234 and its properties at 0x81001234.
    return TypeOfDataID(entity) == data_type::EntityDesc ? first | (entity & 0xFFFFFF) : 0;
}

// What is described is like all things of its class, unless it has an entity of its own.
DataID BaseOf(const GameObjectDescription& description) {
    // An entity decides alone: if its id is not of the right type the result is 0, and the class
    // is not tried instead.
    if (description.entityDataId) return EntityData(FirstEntityQualities, description.entityDataId);
    const bool hasClass = description.weenieClass != NoClass;
    // Only the lower 16 bits of the class count, so class 0x1234 has its properties at 0x80001234.
    return hasClass ? FirstClassQualities | (static_cast<uint32_t>(description.weenieClass) & 0xFFFF) : 0;
}

// The stored object that its script begins as. Few classes have one, so the server is not asked for theirs.
DataID ScriptOf(const GameObjectDescription& description) {
    // As in BaseOf, the class is looked at only where there is no entity. For a class the database
    // is asked first, and 0 means that nothing is stored or that there is no database.
    if (description.entityDataId) return EntityData(FirstEntityScript, description.entityDataId);
    const QualifiedDataID ofClass(OrnProgram::DataIdOfClass(description.weenieClass), data_type::ScriptClassData);
    return GetDatabase() && GetDatabase()->Exists(ofClass) ? ofClass.id : 0;
}

// What the name of a marker is made of.
bool IsInName(char16_t c) {
    return (c >= u'0' && c <= u'9') || platform::IsAlpha(c);
}

StringInfo Literal(const char16_t* text) {
    StringInfo info;
    info.SetLiteral(text);
    return info;
}

// A marker that leads back to itself is nothing there. One that the script does not know is a mere semicolon.
void ExpandMarkers(const std::weak_ptr<OrnProcess>& script, wpstring& text, std::vector<wpstring>& open) {
    constexpr size_t MostOpen = 16;
    constexpr uint32_t LongestText = 0xFFFF;
    // Each level of the recursion holds one open marker. At the sixteenth the text stays as it is,
    // which ends a chain of ever new markers that no check for repetition would stop.
    if (open.size() == MostOpen) return;
    WideStringCursor cursor(text);
    // Both conditions are tested anew for each marker, since the call below can end the script and
    // each answer can lengthen the text. The length is tested before a replacement, so the last
    // one may still go beyond the limit.
    while (!script.expired() && text.Length() <= LongestText && cursor.FindChar(u';')) {
        // The mark stays on the semicolon, which is thus part of the marker: in "tell ;target, hi"
        // the scan stops at the comma and the marker is ";target".
        cursor.mark = cursor.position++;
        while (IsInName(cursor.CharAt(cursor.position)))
            cursor.position++;
        const wpstring marker = cursor.Selection();
        wpstring answer;
        // If ;a stands for "x;b" and ;b for "y;a", the inner ;a is found open, its answer stays
        // empty, and ;a becomes "xy".
        if (std::ranges::find(open, marker) == open.end()) {
            // The locked pointer lives until the end of this statement, so the process stays there
            // during the call even if the object lets go of it.
            const bool isKnown = weenie_call::ExpandMarker(script.lock().get(), marker, answer).value;
            // A text that the script gives is used even when it says that it does not know the
            // marker. Only without one does the semicolon stay.
            if (!isKnown && answer.IsEmpty()) continue;
            // It is open only while its own answer is expanded. The same marker may therefore
            // stand twice side by side in one text and is replaced both times.
            open.push_back(marker);
            ExpandMarkers(script, answer, open);
            open.pop_back();
        }
        cursor.ReplaceRange(answer);
    }
}

}  // namespace

std::unique_ptr<WeenieObject> WeenieObject::Create(InstanceID id, const gmWeenieDesc& given) {
    const GameObjectDescription description = Describe(id, given);
    // Without a host no interpreter is handed on, so the object has its properties but no script
    // process.
    if (!ScriptHost::Global()) return std::make_unique<WeenieObject>(description);
    // The game's host makes no others.
    return std::unique_ptr<WeenieObject>(static_cast<WeenieObject*>(ScriptHost::CreateObject(description).release()));
}

void WeenieObject::CollectDependencies(const gmWeenieDesc& given, QualifiedDataIDSet& out) {
    // The id has no part in finding the data, so none is needed here.
    const GameObjectDescription description = Describe(InstanceID::Null, given);
    out.Add(BaseOf(description), data_type::Qualities);
    out.Add(ScriptOf(description), data_type::ScriptClassData);
    out.Add(description.entityDataId, data_type::EntityDesc);
}

WeenieObject::WeenieObject(const GameObjectDescription& description, OrnInterpreter* machine)
    : id(description.id), entityDataId(description.entityDataId), qualities(BaseOf(description)) {
    (void)qualities.LoadBase();  // not every sort of things has one
    if (!machine) return;
    // The stored script object of the entity comes first. The class is tried only if there is none
    // or no process came of it.
    const DataID stored = EntityData(FirstEntityScript, entityDataId);
    if (stored) process = OrnProcess::CreateFromStored(*machine, stored, this);
    // Most sorts of things have no script, and their number may be that of a class for something else.
    if (!process && machine->Program().IsA(description.weenieClass, WeenieScript)) {
        process = OrnProcess::Create(*machine, description.weenieClass, this, true);
    }
}

// Scripts may hold its script object for longer.
WeenieObject::~WeenieObject() {
    // No result can reach these waits once the map is gone, so each is ended here.
    for (const auto& [request, wait] : waits)
        wait.script.End();
    // The record can outlast this object. Its pointer back is cleared, or a script that still
    // holds it would reach into freed memory.
    OrnObjectRecord* const record = process ? process->Machine().Objects().ResidentObject(process->Object()) : nullptr;
    if (record) record->native = nullptr;
}

bool WeenieObject::IsPlayer() const {
    const ObjectMaintainer* const objects = ObjectMaintainer::Get();
    // The test for Null keeps an object without an id from passing for the player while the
    // player's id is Null too.
    return objects && id != InstanceID::Null && objects->PlayerID() == id;
}

// --- its properties -------------------------------------------------------------------------------------------------

void WeenieObject::ApplyWeenieDesc(const gmWeenieDesc& description) {
    qualities.SetWeenieDesc(&description);
    if (worldObject) ShowOrHide();
}

// The world object must be there; callers see to that. Hiding is carried out at once, but showing
// is left out where HidesByScript is set, so that an update of the properties does not undo what
// the script has hidden.
void WeenieObject::ShowOrHide() {
    const bool isHidden = GetBool(bool_property::IsHidden);
    if (isHidden || !GetBool(bool_property::HidesByScript)) worldObject->SetHidden(isHidden);
}

// This makes no call of OnPropertyChanged for single properties; one event for the whole game
// stands for all of them.
void WeenieObject::ApplyQualities(const Qualities& received) {
    qualities.Assign(received);
    GameEventRegistry::Tell(game_event::WorldEntered);
}

void WeenieObject::OnPropertyChanged(PropertyKind kind, uint32_t property) {
    weenie_call::PropertyChanged(process.get(), kind, property);
}

bool WeenieObject::GetIIDFromInts(InstanceID& out, uint32_t lowProperty, uint32_t highProperty) const {
    int32_t low, high;
    if (!InqInt(lowProperty, low) || !InqInt(highProperty, high)) return false;
    // Each half becomes unsigned before it is widened. Otherwise a low half of -1 would fill the
    // upper half with ones; so -1 and 1 give 0x1FFFFFFFF. If either half is missing, out stays as
    // it was.
    out = static_cast<InstanceID>(static_cast<uint32_t>(low) | uint64_t{static_cast<uint32_t>(high)} << 32);
    return true;
}

// The reverse of GetIIDFromInts: 0x1FFFFFFFF is stored as -1 and 1. It uses the plain setters, so
// the script does not hear of it through them.
void WeenieObject::SetIIDAsInts(InstanceID value, uint32_t lowProperty, uint32_t highProperty) {
    SetInt(lowProperty, static_cast<int32_t>(static_cast<uint64_t>(value)));
    SetInt(highProperty, static_cast<int32_t>(static_cast<uint64_t>(value) >> 32));
}

bool WeenieObject::SetDIDByName(uint32_t property, const PString& name) {
    const DataID data = FindDataIDByName(name);
    // An unknown name leaves the property with its earlier value.
    if (data) SetDID(property, data);
    return data != 0;
}

StringInfo WeenieObject::GetDisplayName() const {
    return GetStringInfo(text_property::Name, Literal(u"I have no name!"));
}

StringInfo WeenieObject::GetPluralName() const {
    return GetStringInfo(text_property::PluralName, Literal(u"I have no plural name!"));
}

PString WeenieObject::GetDescription() const {
    PString text;
    if (!qualities.WeenieDesc()) return "No Weenie Desc.";
    qualities.WeenieDesc()->Dump(text);
    return text;
}

bool WeenieObject::MatchesFilter(const EtherealWeenieType& filter) const {
    const auto low = static_cast<uint32_t>(GetInt(int_property::FilterLow));
    const auto high = static_cast<uint32_t>(GetInt(int_property::FilterHigh));
    // One common bit is enough. Halves of 4 and 1 make 0x100000004, which matches a mask with only
    // bit 32 set. An empty mask matches nothing here, so MayBeNoticed tests for it beforehand.
    return filter.mask & (low | uint64_t{high} << 32);
}

// --- what its properties say of its world object --------------------------------------------------------------------

DataID WeenieObject::GetWorldDataID() const {
    return GetDID(other_property::Looks);
}

void WeenieObject::FillWorldCreation(WorldCreation& out) const {
    // The last column is what holds when the property is missing at every level. A thing that has
    // none of the six reports contacts, is quiet and has gravity.
    constexpr struct {
        uint32_t property;
        uint32_t flag;
        bool ifAbsent;
    } Flags[] = {
        {bool_property::ReportsContacts, object_flag::ReportsContacts, true},
        {bool_property::IsQuiet, object_flag::Quiet, true},
        {bool_property::Flag400, object_flag::Flag400, false},
        {bool_property::HasGravity, object_flag::Gravity, true},
        {bool_property::StopsOnContact, object_flag::StopOnContact, false},
        {bool_property::StaysOnGround, object_flag::StaysOnGround, false},
    };
    out.source = GetWorldDataID();
    out.flags = 0;
    for (const auto& [property, flag, ifAbsent] : Flags)
        out.flags |= GetBool(property, ifAbsent) ? flag : 0;
    out.value = static_cast<uint32_t>(GetInt(int_property::WorldValue));
    out.scale = GetScale();
    out.factors[0] = GetFloat(float_property::Factor1, 0.95f);
    out.factors[1] = GetFloat(float_property::Factor2, 0.005f);
    out.factors[2] = GetFloat(float_property::Factor3, 1);
}

float WeenieObject::GetScale() const {
    return GetFloat(float_property::Scale, 1);
}

bool WeenieObject::SetScale(float scale) {
    // The property keeps the number as given, and only the world object gets it limited: 25 is
    // stored as 25 and shown as 10. It is stored even when the result is false.
    SetFloat(float_property::Scale, scale);
    if (worldObject) worldObject->SetUniformScale(std::clamp(scale, 0.1f, 10.0f));
    return worldObject != nullptr;
}

bool WeenieObject::StaysOnGround() const {
    return GetBool(bool_property::StaysOnGround);
}

bool WeenieObject::SetStaysOnGround(bool on) {
    // Stored also without a world object; FillWorldCreation makes a flag of it later.
    SetBool(bool_property::StaysOnGround, on);
    if (worldObject) worldObject->SetFlag8000(on);
    return worldObject != nullptr;
}

// --- its script -----------------------------------------------------------------------------------------------------

void WeenieObject::PostFunctionCall(uint32_t functionId) {
    // The colons are needed, since the member of the same name hides the free function.
    if (process) ::PostFunctionCall(*process, functionId);
}

void WeenieObject::CallScriptFunction(uint32_t functionId, const PackBuffer& arguments) {
    if (process) CallScript(*process, functionId, arguments);
}

uint32_t WeenieObject::RememberWait(const ScriptWait& wait, OrnLater<int32_t> result) {
    constexpr uint32_t First = 2, Last = 0x7FFFFFFF;  // 1 is what the server asks for, and stories count from above
    do {
        // Numbers run from 2 to the last and then begin with 2 again. One that is still waited for
        // cannot be put in twice, so the loop goes on: after the last, with 2 still open, the next
        // is 3.
        lastRequest = lastRequest < First || lastRequest == Last ? First : lastRequest + 1;
    } while (!waits.emplace(lastRequest, MotionWait{wait, result}).second);
    return lastRequest;
}

// --- commands -------------------------------------------------------------------------------------------------------

CommandResult WeenieObject::SubmitCommandLine(const wpstring& line) {
    CommandLine* const commandLine = CommandLine::Get();
    if (!commandLine || line.IsEmpty()) return CommandResult::Nothing;
    // The line is added as it was typed, with its markers still in it.
    commandLine->Add(line);
    wpstring expanded = line;
    // Only a line whose command has flags is expanded; others are submitted with their semicolons.
    // After a false answer this object is gone, so nothing but a return may follow.
    if (commandLine->GetCommandFlags(line) != 0 && !ExpandMarkers(expanded)) return CommandResult::Nothing;
    // Taken before the command runs, because the member cannot be read once the command has ended
    // the object.
    const std::weak_ptr<OrnProcess> script = process ? process->Remember() : std::weak_ptr<OrnProcess>();
    // Scripts that expanded a marker may have begun all commands anew.
    const CommandResult result = CommandLine::Get()->Submit(this, expanded);
    // The object may be gone, and each call may end it.
    weenie_call::BeginWithLastListener(script.lock().get());
    weenie_call::BeginWithLastSpeaker(script.lock().get());
    return result;
}

// Without a script the text stays as it is and the object is surely still there. The text must not
// belong to this object, which may end while it is being expanded.
bool WeenieObject::ExpandMarkers(wpstring& text) const {
    if (!process) return true;
    const std::weak_ptr<OrnProcess> script = process->Remember();
    std::vector<wpstring> open;
    ::ExpandMarkers(script, text, open);
    // Only locals are used here, as the object itself may no longer exist.
    return !script.expired();
}

void WeenieObject::ShowCommandHelp(const wpstring& name) {
    constexpr uint32_t Failure = 1, Answer = 8;  // kinds of messages
    const CommandLine* const commandLine = CommandLine::Get();
    wpstring text;
    const CommandResult result = commandLine ? commandLine->HelpCommand(this, name, text) : CommandResult::Nothing;
    // A name that is not known gives a message of failure with that name in it. Any other result
    // without a text shows nothing.
    if (result == CommandResult::Unknown) {
        StringInfo unknown(TextReference{string_table::Console, StringHash("ID_UnrecognizedCommand"), {}});
        unknown.SetVariableLiteral(StringHash("CMD"), name);
        ShowMessage(Failure, unknown.ToString());
    } else if (result == CommandResult::Done && !text.IsEmpty()) {
        ShowMessage(Answer, text);
    }
}

void WeenieObject::ShowMessage(uint32_t kind, const wpstring& text) {
    weenie_call::ShowMessage(process.get(), kind, text);
}

void WeenieObject::ShowText(uint32_t kind, const StringInfo& text) {
    weenie_call::ShowText(process.get(), kind, text);
}

// --- what it is told ------------------------------------------------------------------------------------------------

void WeenieObject::OnCreated() {
    if (worldObject) {
        WorldCreation nature;
        // The flags are worked out from the properties as they are now and put on the world object
        // before the script hears that it was created. That call comes last, since it may end the
        // object.
        FillWorldCreation(nature);
        worldObject->ApplyPhysicsDescFlags(nature);
        // What neither falls nor moves by itself, like a door, stands wherever it is put.
        worldObject->SetSimulated(nature.flags & object_flag::Gravity || worldObject->GetMovementController());
        ShowOrHide();
    }
    weenie_call::Created(process.get());
}

void WeenieObject::OnDeletedByServer() {
    weenie_call::Deleted(process.get());
}

void WeenieObject::OnLeaving(bool isKept) {
    if (process) process->BeForgotten();
    events.Fire(game_event::ObjectLeft, *this, isKept);
}

void WeenieObject::OnEnterWorld() {
    weenie_call::EnteredWorld(process.get());
}

void WeenieObject::OnLeaveWorld() {
    weenie_call::LeftWorld(process.get());
}

void WeenieObject::OnTurnKey() {
    weenie_call::TurnKeyPressed(process.get());
}

bool WeenieObject::AllowsMotion(const BehaviorParams& motion) {
    // The script is asked whether it refuses, so its answer is turned round.
    return !weenie_call::RefusesMotion(process.get(), motion.refusal).value;
}

void WeenieObject::OnStyleChange(uint32_t style) {
    events.Fire(game_event::WeenieChanged, *this, style);
}

void WeenieObject::OnVisualDescChange() {
    if (worldObject) events.Fire(game_event::LookChanged, *this, worldObject->GetDesc());
}

void WeenieObject::OnContacts(const CollisionProfile& contacts) {
    weenie_call::Touched.Begin(process.get(), contacts);
}

void WeenieObject::OnRemoteResult(uint32_t code) {
    // OnMovementReturn uses the same call, so the script gets either result as a mere number and
    // is not told which of the two it was.
    weenie_call::Arrived(process.get(), code);
}

void WeenieObject::OnMovementReturn(const MovementReturn& outcome) {
    weenie_call::Arrived(process.get(), outcome.status);
}

// --- whom it notices, and who notices it ----------------------------------------------------------------------------

bool WeenieObject::LookAround(const DetectionParameters& wanted, Noticed answer) {
    if (!worldObject) return false;
    // One more than the highest number that is still open: with 1 and 3 open the next is 4, and
    // with none open it is 1 again.
    const uint32_t number = looks.empty() ? 1 : looks.rbegin()->first + 1;
    // The receiver is stored before the search is handed over, so that an answer is found however
    // soon it comes.
    looks.emplace(number, std::move(answer));
    worldObject->Detection().AddDetectionRecord(number, wanted);
    return true;
}

void WeenieObject::OnDetection(uint32_t number, const DetectionProfiles& found, DetectionStatus) {
    // The entry leaves the map before it is called. It may thus start another look or end this
    // object, and a second result with the same number finds nobody.
    if (const auto look = looks.extract(number)) look.mapped()(found);
}

// Without a mask, all kinds are looked for.
bool WeenieObject::MayBeNoticed(const DetectionParameters& wanted, DetectionProfile& profile) {
    // The level is filled in whatever the answer is.
    profile.level = static_cast<float>(GetInt(int_property::Level));
    return !wanted.weenieFilter.mask || MatchesFilter(wanted.weenieFilter);
}

// --- missiles and stories: its script knows the rules ---------------------------------------------------------------

void WeenieObject::OnMissileEvent(MissileEvent event) {
    // Whatever is not the end of the range is told as the end of the flight time.
    const auto& told = event == MissileEvent::RangeEnded ? weenie_call::RangeEnded : weenie_call::FlightTimeEnded;
    told(process.get());
}

void WeenieObject::OnStoryEffects(uint32_t group, bool begin) {
    (begin ? weenie_call::StoryBegan : weenie_call::StoryEnded)(process.get(), group);
}

bool WeenieObject::EvaluateHook(const PhysicsStory& story, const StoryHookData& hook, FXAndBehaviorInfo& out) {
    // False leaves out untouched. With a script the answer is true, whether or not the script
    // filled in anything.
    if (!process) return false;
    weenie_call::ShowHook(process.get(), story.id, hook.valueA, hook.valueB, out);
    return true;
}

bool WeenieObject::DescribeMissile(const PhysicsStory& story, const StoryHookData& hook, MissileInfo& out) {
    if (!process) return false;
    weenie_call::DescribeMissile(process.get(), story.id, hook.valueA, hook.source, hook.target, out);
    return true;
}

void WeenieObject::OnStoryHook(uint32_t story, const StoryHookData& hook) {
    weenie_call::StoryHook(process.get(), hook.source, hook.target, story, hook.valueA, hook.valueB, hook.valueC,
                           hook.valueD, hook.valueE);
}

// A number that nobody waits for is passed over, such as one dropped by ForgetWait, or 1, which
// RememberWait never gives out.
void WeenieObject::OnMotionResult(uint32_t request, uint32_t status) {
    const auto found = waits.find(request);
    if (found == waits.end()) return;
    found->second.script.Answer(found->second.result, static_cast<int32_t>(status));
    waits.erase(found);
}
