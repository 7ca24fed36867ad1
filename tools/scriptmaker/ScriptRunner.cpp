/*
 * Runs single script methods by name on one machine. A name is resolved to a class and a function
 * id through the library's class descriptions, then the arguments are laid on a context's stack
 * and the answer is read back from its start. Failed lookups are logged and answered with Stop,
 * leaving the results of the previous call in place.
 */
#include "tools/scriptmaker/ScriptRunner.h"

#include <algorithm>

bool ScriptRunner::Load(std::shared_ptr<const OrnLibraryLoader> library) {
    return program.Adopt(machine, std::move(library));
}

OrnResult ScriptRunner::Call(const std::string& method, const std::vector<OrnSlot>& arguments) {
    // The last dot divides the name. Without a dot, both parts are the whole text, so "Main" means
    // the method Main of class Main.
    const size_t dot = method.rfind('.');
    const int32_t classIndex = program.ClassIndexByName(method.substr(0, dot).c_str());
    // The process ends with this call; to go on after a Suspend, a caller needs the other overload
    // and a process of its own.
    const std::unique_ptr<OrnProcess> process = OrnProcess::Create(machine, classIndex, nullptr, true);
    if (process) return Call(*process, method.substr(dot + 1), arguments);
    log.push_back("There is no class for " + method + ".");
    return OrnResult::Stop;
}

OrnResult ScriptRunner::Call(OrnProcess& process, const std::string& method, const std::vector<OrnSlot>& arguments) {
    const int32_t classIndex = process.ObjectClass();
    const uint32_t functionId = FunctionId(classIndex, method);
    if (!functionId) {
        log.push_back("There is no method " + method + ".");
        return OrnResult::Stop;
    }
    OrnContext* context = process.AcquireContext();
    // Two zero slots at the start of the stack receive the answer. The arguments go on in reverse,
    // so {low, high, b} is pushed as b, high, low, and the object comes last.
    context->PushValue(int64_t{0});
    for (auto argument = arguments.rbegin(); argument != arguments.rend(); ++argument)
        context->Push(*argument);
    context->PushHandle(process.Object());
    const OrnResult answer = context->CallFunction(classIndex, functionId);
    // A one-slot answer lies in the second of the two slots, a 64-bit one fills both. They must be
    // read before the context is released.
    result = context->StackStart()[1];
    result64 = ReadSlots<int64_t>(context->StackStart());
    // A suspended call still needs its context to continue.
    if (answer != OrnResult::Suspend) OrnContext::Release(context);
    return answer;
}

// Parents' methods count too. The search does not stop at a match, so the last fitting description
// in the library's order decides.
uint32_t ScriptRunner::FunctionId(int32_t classIndex, const std::string& method) const {
    uint32_t id = 0;
    const auto& classes = program.Library()->classDescriptions;
    for (const ClassDescription& description : classes) {
        if (!program.IsA(classIndex, description.classIndex)) continue;
        for (const auto& [name, value] : description.memberValues) {
            if (name == method.c_str()) id = value;
        }
    }
    return id;
}

const NamedRecord* ScriptRunner::ArgumentsOf(int32_t classIndex, const std::string& method) const {
    const OrnLibraryLoader& library = *program.Library();
    for (const ClassDescription& description : library.classDescriptions) {
        if (!program.IsA(classIndex, description.classIndex)) continue;
        // Records are named after the class that has the method, so for an inherited one the
        // parent's name is tried as well. The result points into the library.
        const PString name((description.name.Text() + ("." + method)).c_str());
        const auto found = std::ranges::find(library.namedRecords, name, &NamedRecord::name);
        if (found != library.namedRecords.end()) return &*found;
    }
    return nullptr;
}

bool ScriptRunner::ReadClassData(uint32_t dataId, std::vector<uint8_t>& bytes) {
    const auto found = stored.find(dataId);
    // When nothing is stored, `bytes` stays as it was.
    if (found == stored.end()) return false;
    bytes = found->second;
    return true;
}
