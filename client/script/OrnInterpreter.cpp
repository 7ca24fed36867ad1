/*
 * Connects the script machine with the native code around it: lends its object table to the glue,
 * runs initialisers, finds or makes objects, and reports scripts that stop. Contexts are made when
 * the free list is empty, reused after they are given back, and owned here until the machine goes.
 * The chain of nested runs tells which script is at work; the current object, the place named in a
 * report and StopAll depend on it.
 */
#include "client/script/OrnInterpreter.h"

#include "platform/Thread.h"

OrnInterpreter::OrnInterpreter(OrnProgram& runs, NativeResolver& nativeResolver, GlueModule& glueModule,
                               ScriptServices& scriptServices)
    : program(runs),
      resolver(nativeResolver),
      glue(glueModule),
      services(scriptServices),
      objects(*this),
      threadId(platform::CurrentThreadId()) {
    glue.objects = &objects;
}

OrnInterpreter::~OrnInterpreter() {
    // The body runs before the members are destroyed, so the glue loses its pointer while the
    // table still exists.
    glue.objects = nullptr;
}

OrnContext* OrnInterpreter::MakeContext() {
    // Each context is allocated on its own, so pointers to it stay valid when the vector grows.
    contexts.push_back(std::make_unique<OrnContext>(*this));
    return contexts.back().get();
}

bool OrnInterpreter::RunInitialiser(OrnHandle object) {
    const int32_t classIndex = objects.GetObject(object);
    // The class index fills the upper 16 bits and the function's number, here 0, the lower: class
    // 5 gives 0x00050000.
    const uint32_t functionId = static_cast<uint32_t>(classIndex) << 16;
    if (program.Code().FindFunction(classIndex, functionId) == OrnLinkedCode::NoFunction) return true;

    OrnContext* const context = TakeContext();
    context->Init(0, nullptr);
    // Must follow Init, which clears it. It makes the object a root for the collector even when
    // the stack no longer holds it.
    context->initialises = object;
    context->Push({0, OrnTag::Int});
    context->PushHandle(object);
    const OrnResult result = context->CallFunction(classIndex, functionId);
    // Nobody could find the context again to go on with it.
    if (result == OrnResult::Suspend) ReportStop("an initialiser cannot wait", context);
    GiveBack(context);
    return result == OrnResult::Finished || result == OrnResult::Done;
}

OrnHandle OrnInterpreter::CurrentObjectHandle() const {
    const OrnContext* const context = RunningContext();
    return context && context->process ? context->process->Object() : NullHandle;
}

bool OrnInterpreter::IsOwnThread() const {
    return platform::CurrentThreadId() == threadId;
}

OrnHandle OrnInterpreter::ClassInstanceHandle(const PString& name) {
    return ClassInstanceHandleByIndex(program.ClassIndexByName(name));
}

OrnHandle OrnInterpreter::ClassInstanceHandleByIndex(int32_t classIndex) {
    // Tested first, so that no handle is asked for on behalf of a class that does not exist.
    if (!program.Code().FindClass(classIndex)) return NullHandle;
    return objects.HandleForDataId(OrnProgram::DataIdOfClass(classIndex));
}

OrnHandle OrnInterpreter::HandleForDataIdChecked(uint32_t dataId, int32_t classIndex) {
    std::vector<uint8_t> bytes;
    if (dataId == 0 || classIndex == -1 || !services.ReadClassData(dataId, bytes)) return NullHandle;
    const OrnHandle handle = objects.HandleForDataId(dataId);
    return IsInstanceOf(handle, classIndex) ? handle : NullHandle;
}

OrnHandle OrnInterpreter::NewObjectOfClassName(const PString& name) {
    return objects.CreateScriptObject(program.ClassIndexByName(name), nullptr, true, false);
}

void OrnInterpreter::ReportStop(const PString& reason, const OrnContext* context) {
    if (!context) context = RunningContext();
    // The instruction at hand has been read; while a native function runs, it is the one that called it.
    const uint32_t* next = nullptr;
    if (context) next = context->ip ? context->ip : context->frame[-1].ip;
    PString line;
    line.Format("A script was stopped: %s%s.", reason, next ? program.PlaceText(next - 1) : PString());
    // What is done again and again may fail each time.
    if (reportedStops.Insert(StringHashOfPString(line), true)) services.Log(line);
}

void OrnInterpreter::ReportCall(uint32_t functionId, int32_t classIndex, const char* reason) {
    if (!reportedCalls.Insert(functionId, true)) return;
    PString line;
    line.Format("The client cannot call the function 0x%08x of %s: %s.", functionId, program.ClassName(classIndex),
                reason);
    services.Log(line);
}

void OrnInterpreter::StopAll(const PString& reason) {
    if (isStopping) return;
    ReportStop(reason);
    // Only the end of the outermost run clears the flag. Were it set with nothing running, the
    // next script would be stopped before its first instruction.
    isStopping = innermost != nullptr;
}
