// Makes, shows and runs compiled script libraries.

#include <cstdio>
#include <string>
#include <vector>

#include "client/glue/EngineGlue.h"
#include "client/script/NativeCall.h"
#include "client/script/OrnObjectGraph.h"
#include "platform/CodePage.h"
#include "platform/File.h"
#include "platform/Number.h"
#include "tools/scriptmaker/ScriptCompiler.h"
#include "tools/scriptmaker/ScriptDisassembler.h"
#include "tools/scriptmaker/ScriptRunner.h"
#include "tools/scriptmaker/program/PackedFields.h"
#include "tools/scriptmaker/program/TypeCheck.h"

namespace {

constexpr const char* Usage =
    "scriptmaker compile SOURCE LIBRARY\n"
    "    makes a library of a program and all that it imports\n"
    "scriptmaker assemble TEXT LIBRARY\n"
    "    makes a library, with what messages need to name lines\n"
    "scriptmaker natives\n"
    "    prints the native functions that scripts can call\n"
    "scriptmaker types\n"
    "    lists the types of native objects, and tries what each can do\n"
    "scriptmaker show LIBRARY\n"
    "    prints the text of a library\n"
    "scriptmaker run LIBRARY CLASS.METHOD [NUMBER...]\n"
    "    calls a method of a new object, and prints its result: of a record, the packed bytes by field\n"
    "scriptmaker keep OBJECT LIBRARY CLASS.METHOD [NUMBER...]\n"
    "    the same with the object in a file, which is made if missing, and written back\n";

// Messages are printed even when the library could be read; only the return value tells whether it
// was.
bool Read(OrnLibraryLoader& library, const std::string& path) {
    const bool isRead = library.ReadFile(path.c_str());
    for (const PString& message : library.messages)
        std::fprintf(stderr, "%s\n", message.Text());
    return isRead;
}

// `maker` is a compiler or an assembler.
template <class Maker>
bool MakeLibrary(Maker&& maker, const std::string& text, const std::string& library) {
    // All errors are printed, but only what Finish returns decides whether there is something to
    // write.
    maker.AddFile(text);
    const auto made = maker.Finish();
    for (const std::string& error : maker.Errors())
        std::fprintf(stderr, "%s\n", error.c_str());
    if (!made) return false;
    const std::vector<uint8_t> stream = made->WriteBytestream();
    const std::string_view bytes(reinterpret_cast<const char*>(stream.data()), stream.size());
    // What is made of a library has to be made again when its file is new.
    std::string old;
    // A file that already holds just these bytes is left untouched, its time of writing too, and
    // that counts as success.
    if (platform::FileExists(library) && platform::ReadWholeFile(library, old) && old == bytes) return true;
    if (platform::WriteWholeFile(library, bytes)) return true;
    std::fprintf(stderr, "cannot write %s\n", library.c_str());
    return false;
}

// `words`: the library, the method and its arguments. Without a file the object lives only for the call.
bool RunMethod(const std::vector<std::string>& words, const std::string& objectFile) {
    constexpr uint32_t ObjectId = 0x6F000001;  // under which the object is stored while this runs
    const auto library = std::make_shared<OrnLibraryLoader>();
    ScriptRunner runner;
    // `words` must hold at least the library and the method; main sees to that by the number of
    // words it asks for.
    if (!Read(*library, words[0]) || !runner.Load(library)) return false;
    OrnInterpreter& machine = runner.Machine();

    // The last dot divides: `a.B.run` is the method `run` of the class `a.B`. Without a dot the
    // whole word serves as both, since npos + 1 is 0.
    const size_t dot = words[1].rfind('.');
    const PString className(std::string_view(words[1]).substr(0, dot));
    std::string bytes;
    std::unique_ptr<OrnProcess> process;
    // An object that comes from its file brings its own class, and the name in front of the dot is
    // not looked up. If the file cannot be read, a new object of the named class is made instead.
    if (!objectFile.empty() && platform::ReadWholeFile(objectFile, bytes)) {
        runner.stored[ObjectId].assign(bytes.begin(), bytes.end());
        process = OrnProcess::CreateFromStored(machine, ObjectId, nullptr);
    } else {
        process = OrnProcess::Create(machine, machine.Program().ClassIndexByName(className), nullptr, true);
    }
    if (!process) {
        std::fprintf(stderr, "There is no object to call.\n");
        return false;
    }

    const std::string method = words[1].substr(dot + 1);
    // May be null. Then neither the number of arguments is checked nor is one widened to two
    // slots.
    const NamedRecord* const told = runner.ArgumentsOf(process->ObjectClass(), method);
    std::vector<std::string> wanted;
    for (const NamedRecord::Entry& each : told ? told->entries : std::vector<NamedRecord::Entry>()) {
        // Entries hold the locals of the method as well, which nobody passes.
        if (!each.IsLocal()) wanted.emplace_back(each.first.AsView());
    }
    // The first two words are the library and the method, so `run LIBRARY A.b 1 2` passes two
    // arguments.
    if (told && wanted.size() != words.size() - 2) {
        std::string names;
        for (const std::string& each : wanted)
            names += (names.empty() ? "" : ", ") + each;
        std::fprintf(stderr, "%s(%s) takes %zu, not %zu\n", words[1].c_str(), names.c_str(), wanted.size(),
                     words.size() - 2);
        return false;
    }
    std::vector<OrnSlot> arguments;
    for (size_t i = 2; i < words.size(); i++) {
        platform::NumberEnd stop;
        arguments.emplace_back(platform::ParseUInt32(words[i].c_str(), 0, &stop), OrnTag::Int);
        // An argument that fills two words gets a second slot, the upper half, behind the lower
        // one. The index i - 2 relies on the arguments standing in front of the locals among the
        // entries.
        if (told && told->entries[i - 2].words[0] == 2) {
            // The upper half repeats the sign, but the lower word alone does not show it:
            // 0xFFFFFFFF may be -1 or 4294967295. So the minus sign has to be there too, and the
            // first gets UINT32_MAX, the second 0.
            const bool isNegative = static_cast<int32_t>(arguments.back().Word()) < 0 && words[i][0] == '-';
            arguments.emplace_back(isNegative ? UINT32_MAX : 0, OrnTag::Int);
        }
        // A number counts only if the word is not empty, was read to its last character and did
        // not overflow: `12x` is refused. This happens before the call, so nothing has run yet.
        if (!words[i].empty() && !*stop.end && !stop.overflow) continue;
        std::fprintf(stderr, "%s is no whole number of 32 bits.\n", words[i].c_str());
        return false;
    }
    const OrnResult answer = runner.Call(*process, method, arguments);
    // What the script prints goes to stdout and its log to stderr, so the two can be sent to
    // different places. Both are shown even when the call fails.
    std::fputs(runner.output.c_str(), stdout);
    for (const std::string& line : runner.log)
        std::fprintf(stderr, "%s\n", line.c_str());
    // Only a finished call has a result whose handle may be looked up.
    const bool isObject = answer == OrnResult::Finished && runner.result.Tag() == OrnTag::Handle;
    const OrnObjectRecord* const object = isObject ? machine.Objects().EntryObject(runner.result.Handle()) : nullptr;
    // Asked before the general case, since a text is to be shown as text and not as packed bytes.
    if (const wpstring* const text = object ? NativeClass<wpstring>::From(*object) : nullptr) {
        std::printf("result %d, text \"%s\"\n", static_cast<int>(answer), platform::ToUtf8(text->Text()).c_str());
    } else if (object && object->native) {
        PString type;
        (void)machine.Glue().TypeName(object->glueType, type);
        // For an object that cannot be packed, PackedFieldsText is empty, and only the name of its
        // type is printed.
        std::printf("result %d, %s\n%s", static_cast<int>(answer), type.Text(),
                    PackedFieldsText(machine.Glue(), object->glueType, object->native).c_str());
    } else {
        std::printf("result %d, value %d\n", static_cast<int>(answer), runner.result.Handle());
    }
    // After a call that did not finish, the file keeps the object as it was before.
    if (answer != OrnResult::Finished || objectFile.empty()) return answer == OrnResult::Finished;

    // Packed only now, so that the file gets what the method changed. An empty graph means failure
    // and must not replace the object in the file.
    const std::vector<uint8_t> graph = GraphBytes(machine.Objects(), process->Object(), GraphRoot::Whole);
    if (graph.empty()) {
        std::fprintf(stderr, "The object cannot be packed, and %s stays as it was.\n", objectFile.c_str());
        return false;
    }
    return platform::WriteWholeFile(objectFile, {reinterpret_cast<const char*>(graph.data()), graph.size()});
}

}  // namespace

// Returns 0 for success, 1 when the work failed, and 2 with the usage when no verb fits. A known
// verb with the wrong number of words also falls through to the usage.
int main(int count, char** arguments) {
    const std::vector<std::string> words(arguments + 1, arguments + count);
    const std::string verb = words.empty() ? "" : words[0];
    if (verb == "natives" && words.size() == 1) {
        (void)NativeTable();  // finds what is told twice
        std::fputs(NativeTable::ImportText().Text(), stdout);
        return 0;
    }
    if (verb == "types" && words.size() == 1) return CheckTypes() ? 0 : 1;
    if (verb == "assemble" && words.size() == 3) return MakeLibrary(ScriptAssembler(true), words[1], words[2]) ? 0 : 1;
    if (verb == "compile" && words.size() == 3) {
        // It has a name here, unlike the assembler above, because the properties are added before
        // MakeLibrary calls Finish.
        ScriptCompiler compiler;
        compiler.AddProperty("$pyx", "13");
        compiler.AddProperty(EngineGlue::ModuleName, EngineGlue::BuildStamp);
        return MakeLibrary(compiler, words[1], words[2]) ? 0 : 1;
    }
    // RunMethod wants the library first. `run` drops only the verb; `keep` drops the object's file
    // as well and passes it on its own.
    if (verb == "run" && words.size() >= 3) return RunMethod({words.begin() + 1, words.end()}, "") ? 0 : 1;
    if (verb == "keep" && words.size() >= 4) return RunMethod({words.begin() + 2, words.end()}, words[1]) ? 0 : 1;
    if (verb == "show" && words.size() == 2) {
        OrnLibraryLoader library;
        if (!Read(library, words[1])) return 1;
        std::fputs(Disassemble(library).c_str(), stdout);
        return 0;
    }
    std::fputs(Usage, stderr);
    return 2;
}
