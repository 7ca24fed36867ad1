/*
 * Connects the script machine to the client. ClientServices gives scripts their log, data files,
 * libraries and assertion dialog, and GameScriptHost makes the objects, records and glue that the
 * general host asks for. Restart is the way in: it destroys the old host, installs a new one,
 * starts it and then makes the object named in the environment, if any. The services are one
 * static object that each new host shares. ScriptSection adds the script stack to reports.
 */
#include "client/glue/GameScriptHost.h"

#include "client/data/Database.h"
#include "client/data/text/CommandLine.h"
#include "client/glue/GameGlue.h"
#include "client/glue/library/ScriptClassData.h"
#include "client/glue/library/ScriptLibraryData.h"
#include "client/objects/WeenieObject.h"
#include "client/script/OrnDebugConsole.h"
#include "client/services/CrashDialog.h"
#include "client/services/CrashReporter.h"
#include "client/services/EmergencyCleanup.h"
#include "client/services/LaunchSettings.h"
#include "client/services/ReportSection.h"
#include "core/ids/Maps.h"
#include "core/ids/ScriptLibraries.h"
#include "platform/File.h"

namespace {

class ClientServices final : public GameServices {
public:
    void Log(const PString& line) override { CrashReporter::DebugPrint("Scripts: %s", line); }
    void Print(const PString& text) override { CrashReporter::DebugPrint("%s", text); }

    bool ReadClassData(uint32_t id, std::vector<uint8_t>& bytes) override {
        const QualifiedDataID wanted(id, ScriptClassData::Type);
        Database* const database = GetDatabase();
        // Asked before fetching, so that a class without data is answered with false and no fetch
        // is tried.
        if (!database || !(database->GetCachedObject(wanted) || database->Exists(wanted))) return false;
        const auto object = FetchData<ScriptClassData>(id);
        if (object) bytes.assign(object->graph.Bytes().begin(), object->graph.Bytes().end());
        return static_cast<bool>(object);
    }

    uint32_t FindLibrary(const PString& name) override {
        const DataID id = ScriptLibraryData::FindByName(name);
        // A missing name is logged here and then returned as the null id, so the caller still has
        // to test it.
        if (!id) Log(PString::Concat("there is no library ", name));
        return id;
    }
    uint32_t DefaultLibrary() override { return MapDataID(script_library::Client, id_map::ScriptLibraries); }
    std::shared_ptr<const OrnLibraryLoader> ReadLibrary(uint32_t id) override {
        const auto object = FetchData<ScriptLibraryData>(id);
        return object ? object->library : nullptr;
    }

    int32_t DescriptionInt(uint32_t id, uint32_t property, int32_t ifUnset) override {
        // The type's first id supplies the leading bits, so callers can pass the bare number. An
        // id that already has those bits is not changed by the or.
        const QualifiedDataID wanted(GetDataTypeInfo(Qualities::Type).first | id, Qualities::Type);
        Database* const database = GetDatabase();
        // There are two different fallbacks. Without a description the answer is 0; with one,
        // value starts as ifUnset and keeps it where InqInt sets nothing.
        if (!database || !database->Exists(wanted)) return 0;
        const auto description = FetchData<Qualities>(wanted.id);
        int32_t value = ifUnset;
        if (description) description->InqInt(property, value);
        return description ? value : 0;
    }

    AssertionChoice AskAboutAssertion(const PString& report) override {
        constexpr uint32_t OfScripts = 0x80;  // of the report flags, too
        if (!ReportFlags::Test(ReportFlags::ShowAssertions | OfScripts)) return AssertionChoice::NotAsked;
        const ReportRecord record(report);
        PString text;
        text.Format("\nOrn Assertion failed. Dialog Displayed. Report follows.\n%s\n%s\n", report, record.Detail());
        // Logged before the dialog opens, so that the report is there even if the player ends the
        // program from it.
        CrashReporter::Log(text);
        CrashDialog::HeldKeys held;
        switch (CrashDialog::RunThreaded("Orn Assertion Failed", record, 0, &held)) {
            case ReportChoice::Debug: return AssertionChoice::Debug;
            case ReportChoice::End: return AssertionChoice::EndProgram;
            case ReportChoice::NothingShown: return AssertionChoice::NotAsked;
            case ReportChoice::Ignore: break;
        }
        // Only Ignore gets this far. The held keys widen it: Shift ignores all assertions, Control
        // this place, and Shift wins if both are held.
        if (held.isShift) return AssertionChoice::IgnoreAll;
        return held.isControl ? AssertionChoice::IgnorePlace : AssertionChoice::GoOn;
    }
    // At once: until the end of the frame, other scripts would come to the same place.
    void EndProgram() override { QuickExit(); }
};
ClientServices clientServices;

// What scripts were doing, for detailed reports.
class ScriptSection final : public ReportSection {
public:
    PString Title() const override { return "Orn Stack Trace"; }
    PString Text(uint32_t threadId) const override {
        OrnInterpreter* const machine = ScriptHost::Machine();
        // The machine belongs to one thread. A report on any other gets a note instead of a stack
        // that isn't its own.
        if (!machine || machine->OwnThreadId() != threadId) return "(Not a Orn thread)\n";
        OrnContext* const context = machine->RunningContext();
        if (!context) return "(Couldn't tell which Orn context, if any, was running at that moment)\n";
        PString text;
        text.Format("(context ID: %08x)\n%s", context->id, OrnDebugConsole(*machine).FramesText(*context, false));
        return text;
    }
};
const ScriptSection scriptSection;

// Scripts register what players may type.
class Commands final : public ScriptCommands {
public:
    // The new CommandLine is built before the old one is destroyed, so for a moment both exist.
    void Reset() override { line = std::make_unique<CommandLine>(); }

private:
    std::unique_ptr<CommandLine> line = std::make_unique<CommandLine>();
};

}  // namespace

// The launch settings are applied in the constructor because Restart calls Start right after it,
// and the library has to be chosen by then.
GameScriptHost::GameScriptHost() : ScriptHost(true, clientServices, std::make_unique<Commands>()) {
    if (launchSettings.diskLibraryPath) SetDiskLibraryPath(*launchSettings.diskLibraryPath);
    if (launchSettings.libraryName) SetLibraryName(*launchSettings.libraryName);
}

std::unique_ptr<ScriptedGameObject> GameScriptHost::CreateScriptObject(const GameObjectDescription& description) {
    // Either one is enough: a class of -1 with an entity still gets an object.
    if (description.weenieClass == -1 && !description.entityDataId) return nullptr;
    return std::make_unique<WeenieObject>(description, Interpreter());
}

std::unique_ptr<PackObj> GameScriptHost::CreateRecordFrom(const PackObj& source) {
    // The cast is not checked, so source must really be a gmWeenieDesc, as the records made by
    // this host are.
    return std::make_unique<gmWeenieDesc>(static_cast<const gmWeenieDesc&>(source));
}

std::unique_ptr<PackObj> GameScriptHost::CreateRecord() {
    return std::make_unique<gmWeenieDesc>();
}

std::unique_ptr<NativeResolver> GameScriptHost::CreateNativeResolver() {
    return std::make_unique<NativeTable>();
}

std::unique_ptr<GlueModule> GameScriptHost::CreateGlueModule() {
    return std::make_unique<GameGlue>();
}

bool GameScriptHost::Restart() {
    ScriptHost::Destroy();
    // The constructor is private, which std::make_unique can't reach, hence the plain new.
    std::unique_ptr<GameScriptHost> made(new GameScriptHost);
    // Taken before the pointer is moved into Install, since made is empty afterwards.
    GameScriptHost& host = *made;
    if (!ScriptHost::Install(std::move(made)) || !host.Start()) return false;
    std::string ignored;
    // Only whether the variable could be read counts; its text is dropped.
    host.Interpreter()->logsCalls = platform::ReadEnvironment("SCRIPT_CALLS", ignored);
    // Has to follow Start, as it needs the interpreter and the loaded program.
    host.MakeWantedObject();
    return true;
}

GameServices& GameScriptHost::Services() {
    return clientServices;
}

bool GameScriptHost::HasObjects() {
    const auto* const host = static_cast<GameScriptHost*>(Global());
    if (!host || !host->Interpreter()) return false;
    // The object made for SCRIPT_CLASS is also a process but not one of the game, so it is left
    // out. With it and no other the test is 1 > 1, which is false.
    const uint32_t own = host->wanted ? 1 : 0;
    return host->Interpreter()->Processes().Count() > own;
}

void GameScriptHost::MakeWantedObject() {
    std::string name;
    if (!platform::ReadEnvironment("SCRIPT_CLASS", name)) return;
    OrnInterpreter& machine = *Interpreter();
    wanted = OrnProcess::Create(machine, machine.Program().ClassIndexByName(name.c_str()), nullptr, true);
    // A failure is only logged; Restart goes on and still returns true.
    if (!wanted) clientServices.Log(PString::Concat("there is no class ", name.c_str()));
}
