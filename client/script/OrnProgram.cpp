/*
 * Brings a library into the machine and answers questions about its classes and code. Load picks
 * the source, stored data or a file, and both ways end in Adopt, which fills the name tables and
 * links the code. Lookups give -1 or empty text until then, and again after Unload.
 */
#include "client/script/OrnProgram.h"

#include "client/script/GlueTypes.h"
#include "client/script/OrnInterpreter.h"
#include "core/Paths.h"
#include "platform/Number.h"

bool OrnProgram::Load(OrnInterpreter& machine) {
    // Adopt refuses a second library, so this test is what lets repeated calls succeed.
    if (library) return true;
    if (dataId) return Adopt(machine, machine.Services().ReadLibrary(dataId));
    PString path;
    (void)GetEnvironmentString("WLIBPATH", path);
    return LoadFile(machine, path);
}

bool OrnProgram::LoadFile(OrnInterpreter& machine, const PString& path) {
    const auto loader = std::make_shared<OrnLibraryLoader>();
    const bool isRead = loader->ReadFile(path);
    // Logged before the result is tested, so that a failed read leaves its messages too.
    for (const PString& message : loader->messages)
        machine.Services().Log(message);
    return isRead && Adopt(machine, loader);
}

bool OrnProgram::Adopt(OrnInterpreter& machine, std::shared_ptr<const OrnLibraryLoader> loaded) {
    if (!loaded || library) return false;
    // From here on only the member may be used, as the move empties the parameter; CheckVersions
    // reads the member too.
    library = std::move(loaded);
    CheckVersions(machine);
    debugInfo.Add(*library);
    for (const auto& [name, index] : library->dispatch.classNameIndex.entries) {
        classIndices.Insert(name, static_cast<int32_t>(index));
        classNames.Insert(index, name);
    }
    // The handles keep the order of the library's strings, so string 3 has strings[3]. The table
    // owns each copy.
    std::vector<OrnHandle> strings;
    for (const wpstring& text : library->constants.strings)
        strings.push_back(machine.Objects().AddConstant(GlueTypeId::String, new wpstring(text)));
    code = OrnLinkedCode(*library, strings, machine.Resolver());
    return true;
}

void OrnProgram::Unload() {
    code = OrnLinkedCode();
    classIndices.Clear();
    classNames.Clear();
    library.reset();
}

// Only developers ask for this check, and no library is refused for it.
void OrnProgram::CheckVersions(OrnInterpreter& machine) const {
    PString wanted;
    if (!GetEnvironmentString("InterpVersionCheck", wanted) || platform::ParseInt32(wanted.Text()) == 0) return;
    for (const auto& [module, stamp] : library->properties) {
        PString message;
        if (!machine.Glue().VersionCheck(module, stamp, message)) machine.Services().Log(message);
    }
}

int32_t OrnProgram::ClassIndexByName(const PString& name) const {
    const int32_t* const index = classIndices.Find(name);
    return index ? *index : -1;
}

PString OrnProgram::ClassName(int32_t classIndex) const {
    // An index of -1 becomes the key 4294967295, so "no class" ends as an empty name unless that
    // key was stored.
    const PString* const name = classNames.Find(static_cast<uint32_t>(classIndex));
    return name ? *name : PString();
}

PString OrnProgram::PlaceText(const uint32_t* instruction) const {
    PString text;
    // Null or a pointer outside of the linked code gives empty text; the end itself is still
    // accepted.
    if (!library || instruction < code.Words() || instruction > code.End()) return text;
    const uint32_t offset = code.OffsetOf(instruction);
    if (const PString* const function = debugInfo.FindSymbol(offset)) text.AppendFormat(" in %s", *function);
    PString file;
    uint32_t line;
    // Without line information the offset stands in: 64 gives " (code offset 0x00000040)", behind
    // the function's name if that was found.
    if (debugInfo.FindLine(offset, file, line)) {
        text.AppendFormat(" (%s, line %lu)", file, line);
    } else {
        text.AppendFormat(" (code offset 0x%08x)", offset);
    }
    return text;
}
