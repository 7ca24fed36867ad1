// What scripts of game objects ask of the engine: commands that players type, answers that come later, and the object
// itself.

#include "client/glue/natives/WeenieNatives.h"

#include "client/data/Database.h"
#include "client/data/text/CommandLine.h"
#include "client/glue/containers/Collections.h"
#include "client/net/GlueMessages.h"
#include "client/objects/ObjectMaintainer.h"
#include "client/objects/world/WorldObject.h"
#include "client/services/LaunchSettings.h"
#include "core/GameClock.h"

namespace {

// --- commands: a function of the object's script runs each, and another tells of it ---------------------------------

using Functions = WeenieObject::CommandFunctions;

// Commands belong to the objects that registered them, and do nothing for others.
const Functions* FunctionsOf(CommandContext& actor, const wpstring& command) {
    // The command line knows its actor only as a CommandContext. An actor that is no WeenieObject,
    // or one whose script has no process, has no functions to run. Callers rely on this test when
    // they cast the actor without one.
    auto* const object = dynamic_cast<WeenieObject*>(&actor);
    if (!object || !object->GetScriptProcess()) return nullptr;
    const auto found = object->Commands().find(command);
    // The pointer leads into the object's own map, so it must not be kept beyond the call that
    // asked for it.
    return found == object->Commands().end() ? nullptr : &found->second;
}

// Scripts name none by either number.
bool IsFunction(uint32_t function) {
    // An entry may be filled by half: Register takes 0 for a place that nobody has filled. A
    // command known only through RegisterQueries has run at 0 and is turned away here.
    return function != 0 && function != UINT32_MAX;
}

// The command line has this one function for the commands of all objects. Which script function
// runs is found anew at each call, from the actor and the name, so two objects can answer the same
// word differently.
CommandResult RunCommand(CommandContext& actor, const CommandCall& call) {
    const Functions* const functions = FunctionsOf(actor, call.name);
    if (!functions || !IsFunction(functions->run)) return CommandResult::Nothing;
    const ScriptCall<void(const wpstring& rest, const std::vector<wpstring>& words)> run{functions->run};
    // The cast needs no test, because FunctionsOf gives a pointer only for a WeenieObject with a
    // process. Begin hands nothing back, so Done below means that the function was started, not
    // that it did what the player wanted.
    run.Begin(static_cast<WeenieObject&>(actor).GetScriptProcess(), call.rest, call.words);
    return CommandResult::Done;
}

// Here the caller needs the text at once, so the script function is called for its value and not
// merely begun as in RunCommand. It is told whether the text is for a listing.
CommandResult DescribeCommand(CommandContext& actor, const wpstring& name, bool isListing, wpstring& text) {
    const Functions* const functions = FunctionsOf(actor, name);
    if (!functions || !IsFunction(functions->describe)) return CommandResult::Nothing;
    const ScriptCall<wpstring(bool isListing)> describe{functions->describe};
    text = describe(static_cast<WeenieObject&>(actor).GetScriptProcess(), isListing).value;
    // A script can decline to describe its command by answering an empty text, which counts as if
    // it had no such function.
    return text.IsEmpty() ? CommandResult::Nothing : CommandResult::Done;
}

// Several names stand with one of ";:," between them. False when one of them cannot be had.
bool Register(WeenieObject& object, const wpstring& names, uint32_t Functions::*which, uint32_t function,
              uint32_t flags) {
    // This comes before any name is noted, so without a command line the object's map stays as it
    // was.
    CommandLine* const commandLine = CommandLine::Get();
    if (!commandLine) return false;
    bool areAllNew = true;
    std::u16string_view rest = names.AsView();
    while (!rest.empty()) {
        // For "Wave; w" the first length is 4, which gives "Wave" and drops 5 units with the
        // separator. The rest, " w", has no separator, so find_first_of answers npos and min makes
        // that 2, the whole rest. The min two lines below keeps remove_prefix from going past the
        // end after this last name.
        const size_t length = std::min(rest.find_first_of(u";:,"), rest.size());
        wpstring name(rest.substr(0, length));
        rest.remove_prefix(std::min(length + 1, rest.size()));
        name.Trim(u" \n\r\t\f");
        // Doubled or trailing separators are passed over and are no failure, so a list without a
        // single name answers true.
        if (name.IsEmpty()) continue;
        // Lowered before it becomes a key, so that the map and the registry hold one spelling.
        // FunctionsOf does not lower what it looks up.
        name.ToLower();
        // An entry that is there already is kept with both its functions, so a query finds what an
        // earlier RegisterCommands noted.
        const auto [known, isNew] = object.Commands().try_emplace(name);
        // The member pointer picks the half to fill, run or describe; the rest of the loop is the
        // same for both.
        uint32_t& place = known->second.*which;
        const bool isAdded = commandLine->Registry().AddCommand(name, {RunCommand, DescribeCommand}, flags);
        // What runs a command and what tells of it may come in either order.
        areAllNew &= isAdded || (!isNew && !place);
        // Say the registry refuses "wave" because it knows it. If this object has it with an empty
        // place, the place is filled and the name still counts as new. If the place is taken, the
        // first function stays and the answer is false. If another object brought the name, the
        // answer is false too, yet this object's function is noted and will run for it.
        if (isAdded || !place) place = function;
    }
    // False undoes nothing: the names that could be had stay registered, before and after the one
    // that could not.
    return areAllNew;
}

// Set takes the token first, while scripts and this function give the table first. Both are
// uint32_t, so the compiler would not notice a swap.
wpstring TextOf(uint32_t table, uint32_t token) {
    StringInfo text;
    text.Set(token, table);
    return text.ToString();
}

constexpr NativeMethod CommandMethods[] = {
    {1, "ResetCommands", Native<[](StaticReceiver) { ScriptHost::ResetCommandsGlobal(); }>},
};
const NativeType scriptCommands(124, "ScriptCommands", CommandMethods);

// --- how long objects are kept --------------------------------------------------------------------------------------

constexpr NativeMethod WeenieCacheMethods[] = {
    {30, "ScheduleExpiry", Native<[](WeenieObject& object) {
         // Players are never given an expiry here; for them, as for an object without an entry,
         // the answer is false.
         ObjectEntry* const entry = object.IsPlayer() ? nullptr : object.GetEntry();
         if (entry) entry->ScheduleExpiry();
         return entry != nullptr;
     }>},
    {31, "CancelExpiry", Native<[](WeenieObject& object) {
         // Cancelling makes no exception for players. True means that there was an entry, not that
         // an expiry was pending.
         ObjectEntry* const entry = object.GetEntry();
         if (entry) entry->CancelExpiry();
         return entry != nullptr;
     }>},
};
const NativeType weenieCache(125, "WeenieCache", WeenieCacheMethods, NativeType::OfScriptClass);

// --- for developers -------------------------------------------------------------------------------------------------

constexpr NativeMethod BaseMethods[] = {
    {1, "GetProcessIndex",
     Native<[](WeenieObject& object) { return object.GetScriptProcess() ? object.GetScriptProcess()->index : -1; }>},
    {2, "GetObjectIndex", Native<[](WeenieObject& object) -> int32_t { return object.GetScriptHandle(); }>},
    {3, "GetEntityDataID", Native<[](WeenieObject& object) { return object.GetEntityDataID(); }>},
};
const NativeType weenieScriptBase(126, "WeenieScriptBase", BaseMethods, NativeType::OfScriptClass);

// --- what every script of a game object can do ----------------------------------------------------------------------

// Waits until the language has the text, and goes when it was told.
class TextRequest final : public RequestCallback {
public:
    TextRequest(const ScriptWait& whoWaits, OrnLater<wpstring> where, const StringInfo& wanted)
        : wait(whoWaits), into(where), text(wanted) {}

    void OnComplete(uint32_t handle, RequestStatus, uint32_t) override {
        // The request owns itself once WaitForText has let go of it. Taking it into a unique_ptr
        // first frees it on every way out, so OnComplete may run only once and nothing may touch
        // the request afterwards.
        const std::unique_ptr<TextRequest> self(this);
        // The status is not looked at: the script is answered with whatever ToString gives, so
        // that it does not wait forever after a failed load. The handle is cancelled only after
        // the text has been made.
        wait.Answer(into, text.ToString());
        if (handle) GetDatabase()->CancelHandle(handle);
    }

private:
    // These are copies, because the arguments of the native may be gone by the time the answer
    // comes.
    const ScriptWait wait;
    const OrnLater<wpstring> into;
    const StringInfo text;
};

OrnResult WaitForText(OrnContext& context, WeenieObject&, const StringInfo& text, OrnLater<wpstring> into) {
    auto request = std::make_unique<TextRequest>(ScriptWait(context), into, text);
    // If nothing could be requested, the unique_ptr still owns the request and frees it, and the
    // script is stopped. Otherwise it is released below, and OnComplete frees it.
    if (!text.RequestLoad(*request, 0)) return OrnResult::Stop;
    (void)request.release();
    return OrnResult::Suspend;
}

OrnResult Sleep(OrnContext& context, WeenieObject&, double seconds) {
    // Continue takes a point in game time, not a span: at 100.0, a sleep of 2.5 goes on at 102.5.
    ScriptWait(context).Continue(GameClock::GameTime() + seconds);
    return OrnResult::Suspend;
}

template <bool secretly>
constexpr NativeFunction SendToServer = Native<[](WeenieObject&, uint32_t functionId, PackBuffer& arguments) {
    return SendToScript(functionId, arguments, secretly);
}>;

// The null handle is the answer both when there is no object with this id and when there is no
// maintainer to ask. The receiver plays no part.
constexpr NativeFunction FindWeenie = Native<[](WeenieObject&, InstanceID id) {
    const ObjectMaintainer* const objects = ObjectMaintainer::Get();
    const WeenieObject* const found = objects ? objects->GetWeenieObject(id) : nullptr;
    return OrnObject{found ? found->GetScriptHandle() : NullHandle};
}>;

constexpr NativeMethod ScriptMethods[] = {
    {10, "FindWeenie", FindWeenie},
    {11, "FindWeenie", FindWeenie},
    {54, "CallServer", SendToServer<false>},
    {55, "CallServerSecretly", SendToServer<true>},
    {60, "RegisterCommandsByText",
     Native<[](WeenieObject& object, uint32_t table, uint32_t token, uint32_t function, uint32_t flags) {
         // The names come from the string table, so they can differ by language, and one text may
         // hold several names with separators, which Register splits.
         return Register(object, TextOf(table, token), &Functions::run, function, flags);
     }>},
    {61, "RegisterCommands", Native<[](WeenieObject& object, const wpstring& names, uint32_t function, uint32_t flags) {
         return Register(object, names, &Functions::run, function, flags);
     }>},
    {62, "RegisterQueriesByText", Native<[](WeenieObject& object, uint32_t table, uint32_t token, uint32_t function) {
         // Queries have no flags of their own and pass 0. When a query is registered before its
         // command, it is this 0 that AddCommand gets first.
         return Register(object, TextOf(table, token), &Functions::describe, function, 0);
     }>},
    {63, "RegisterQueries", Native<[](WeenieObject& object, const wpstring& names, uint32_t function) {
         return Register(object, names, &Functions::describe, function, 0);
     }>},
    {64, "IsPlayer", Native<[](WeenieObject& object) { return object.IsPlayer(); }>},
    {66, "GetPosition", Native<[](WeenieObject& object) {
         WorldObject* const world = object.GetWorldObject();
         // The position is that of the root, not of the object itself where the two differ. An
         // object that is not in the world gives a default Position, which a script cannot tell
         // from a real one by the answer alone.
         return world ? world->GetRoot()->GetPosition() : Position();
     }>},
    {79, "Sleep", Native<Sleep>},
    {82, "SubmitCommand",
     Native<[](WeenieObject& object, const wpstring& line) { return object.SubmitCommandLine(line); }>},
    {83, "ShowCommandHelp", Native<[](WeenieObject& object, const wpstring& name) { object.ShowCommandHelp(name); }>},
    {91, "WaitForText", Native<WaitForText>},
    {100, "GetUserDataFolder", Native<[](WeenieObject&, OrnReferred<wpstring> folder) {
         *folder = launchSettings.userDataFolder.ToWide();
         return true;
     }>},
};
const NativeType weenieScript(127, "WeenieScript", ScriptMethods, NativeType::OfScriptClass);

}  // namespace
