// What scripts ask the machine itself: about classes and objects, and how it fares.

#include "client/script/NativeCall.h"

namespace {

// What lies behind a handle, by the name of its class or type; empty for nothing.
wpstring NameOfObject(OrnInterpreter& machine, OrnHandle object) {
    // A handle without a record gives an empty name and no error, so callers need not check first.
    const OrnObjectRecord* const record = machine.Objects().EntryObject(object);
    if (!record) return {};
    PString name;
    // An object of a script class is named by the program. One without a class belongs to the
    // engine, and the glue knows its type; the result of TypeName is dropped, since `name` starts
    // out empty.
    if (record->classIndex != OrnObjectRecord::NoClass) {
        name = machine.Program().ClassName(record->classIndex);
    } else {
        (void)machine.Glue().TypeName(record->glueType, name);
    }
    return name.ToWide();
}

// Reports for those who write scripts. Each answers whether there is what it is asked about.
constexpr NativeFunction ReportObject =
    Plain<[](OrnContext& context, StaticReceiver, OrnVariable<OrnObject> object, int32_t) {
        // Nothing is written to the variable and the number is not looked at: the handle is only
        // tested for being alive.
        return context.Machine().Objects().IsAlive(object.Get().handle);
    }>;

// Puts the report with the number `which` into `text`: 0 for processes, 1 for contexts, 2 for
// performance. What `text` held is replaced in any case, by an empty text when the number is
// unknown.
bool ReportTable(OrnContext& context, int32_t which, wpstring& text) {
    const OrnContextTable& processes = context.Machine().Processes();
    // The order is what the numbers of scripts mean, so a new report goes to the end. All of them
    // are made on each call, whichever is wanted.
    const PString reports[] = {processes.ProcessText(), processes.ContextText(), OrnContextTable::PerformanceText()};
    // The cast makes one comparison enough for both ends: -1 becomes 4294967295, which is not
    // below 3.
    const bool isKnown = static_cast<uint32_t>(which) < std::size(reports);
    text = isKnown ? reports[which].ToWide() : wpstring();
    return isKnown;
}

// Stands under two numbers in the table below. An index that gives a null handle reaches the
// script as a null object.
constexpr NativeFunction ClassInstanceByIndex = Plain<[](OrnContext& context, StaticReceiver, int32_t classIndex) {
    return OrnObject{context.Machine().ClassInstanceHandleByIndex(classIndex)};
}>;

// None of these works on a receiver; they reach the machine, its program and its object table
// through the context of the calling script.
constexpr NativeMethod MachineMethods[] = {
    {1, "ContextId", Plain<[](OrnContext& context, StaticReceiver) { return static_cast<int32_t>(context.id); }>},
    {2, "ClassInstance", Plain<[](OrnContext& context, StaticReceiver, const wpstring& name) {
         // Scripts hold wide texts while the program's class names are narrow, so names are
         // converted on the way in and back on the way out.
         return OrnObject{context.Machine().ClassInstanceHandle(name.ToNarrow())};
     }>},
    {3, "ClassInstanceByIndex", ClassInstanceByIndex},
    {4, "ClassInstanceByIndex", ClassInstanceByIndex},
    {5, "ClassIndex", Plain<[](OrnContext& context, StaticReceiver, const wpstring& name) {
         return context.Machine().Program().ClassIndexByName(name.ToNarrow());
     }>},
    // -1 for the engine's own objects.
    {6, "ObjectRecordClass", Plain<[](OrnContext& context, StaticReceiver, OrnObject object) {
         return context.Machine().Objects().GetObject(object.handle);
     }>},
    {7, "IsSubclass", Plain<[](OrnContext& context, StaticReceiver, int32_t classIndex, int32_t base) {
         return context.Machine().Program().IsA(classIndex, base);
     }>},
    {8, "FormatTables", Plain<[](OrnContext& context, StaticReceiver, OrnReferred<wpstring> text) {
         wpstring contexts;
         // The second report needs a text of its own, because ReportTable replaces what it is
         // given: with *text for both, the processes would be lost. It is appended afterwards.
         const bool isWhole = ReportTable(context, 0, *text) && ReportTable(context, 1, contexts);
         text->AppendString(contexts);
         return isWhole;
     }>},
    {9, "FormatTable", Plain<[](OrnContext& context, StaticReceiver, int32_t which, OrnReferred<wpstring> text) {
         return ReportTable(context, which, *text);
     }>},
    {10, "FormatEntry", Plain<[](OrnContext& context, StaticReceiver, int32_t index, OrnReferred<wpstring> text) {
         // The index is taken as the handle itself, without a lookup, as in EntryHandle and
         // IsObjectEntry. Scripts can thus walk the object table by counting.
         const auto handle = static_cast<OrnHandle>(index);
         // Decides both the text and the answer: for an entry that is not alive the variable is
         // emptied and the script gets false.
         const bool isAlive = context.Machine().Objects().IsAlive(handle);
         *text = isAlive ? NameOfObject(context.Machine(), handle) : wpstring();
         return isAlive;
     }>},
    {11, "FormatObjectTable", Plain<[](OrnContext& context, StaticReceiver, OrnReferred<wpstring> text) {
         const OrnObjectTable& objects = context.Machine().Objects();
         // With 12 objects and room for 64, the second line reads "total: 12, size: 64".
         text->Format(u"objects:\n  total: %lu, size: %lu\n", objects.Count(), objects.Capacity());
         return true;
     }>},
    {12, "FormatPerf", Plain<[](OrnContext& context, StaticReceiver, OrnReferred<wpstring> text) {
         // The same as FormatTable with 2.
         return ReportTable(context, 2, *text);
     }>},
    {13, "CollectStep", Plain<[](OrnContext& context, StaticReceiver) {
         // Hands the result of FreeUnreachable to the script, while Sweep calls Collect and
         // answers nothing.
         return static_cast<int32_t>(context.Machine().Objects().FreeUnreachable());
     }>},
    {14, "ClassName", Plain<[](OrnContext& context, StaticReceiver, int32_t classIndex) {
         return context.Machine().Program().ClassName(classIndex).ToWide();
     }>},
    {15, "ContextName", Plain<[](OrnContext& context, StaticReceiver) {
         // The name of the current object comes first, then a blank and the number of the context,
         // such as "Door 17". Without a current object the text is " 17", with the blank in front.
         wpstring name = NameOfObject(context.Machine(), context.Machine().CurrentObjectHandle());
         name.AppendFormat(u" %lu", context.id);
         return name;
     }>},
    {16, "Sweep", Plain<[](OrnContext& context, StaticReceiver) { context.Machine().Objects().Collect(); }>},
    {17, "SetAutoCollect",
     Plain<[](OrnContext& context, StaticReceiver, bool on) { context.Machine().Objects().SetAutoCollect(on); }>},
    {18, "SetFreeUnreachable",
     Plain<[](OrnContext& context, StaticReceiver, bool on) { context.Machine().Objects().SetFreeUnreachable(on); }>},
    {19, "EntryHandle", Plain<[](OrnContext& context, StaticReceiver, int32_t index) {
         const auto handle = static_cast<OrnHandle>(index);
         // An index whose entry is not alive becomes a null object, so the script gets no handle
         // to something that has ended.
         return OrnObject{context.Machine().Objects().IsAlive(handle) ? handle : NullHandle};
     }>},
    {20, "CurrentObject",
     Plain<[](OrnContext& context, StaticReceiver) { return OrnObject{context.Machine().CurrentObjectHandle()}; }>},
    // False for no object.
    {21, "IsInstanceOf", Native<[](OrnContext& context, StaticReceiver, OrnObject object, int32_t classIndex) {
         return context.Machine().IsInstanceOf(object.handle, classIndex);
     }>},
    {22, "FormatObjectReport", ReportObject},
    {23, "FormatObjectReportB", ReportObject},
    // Null, too, for an object of another class.
    {24, "HandleForDataId", Plain<[](OrnContext& context, StaticReceiver, uint32_t dataId, int32_t classIndex) {
         return OrnObject{context.Machine().HandleForDataIdChecked(dataId, classIndex)};
     }>},
    {25, "IsObjectEntry", Plain<[](OrnContext& context, StaticReceiver, int32_t index) {
         return context.Machine().Objects().IsObject(static_cast<OrnHandle>(index));
     }>},
};

// GetClassName and NewObject return whether the script may go on, so their value takes another way
// out, through OrnAnswer.
constexpr NativeMethod ObjectMethods[] = {
    {1, "GetClassName", Plain<[](OrnContext& context, StaticReceiver, OrnObject object, OrnAnswer<wpstring> name) {
         OrnInterpreter& machine = context.Machine();
         // Asking for the class of nothing stops the script, and the answer is left unset.
         // NameOfObject, in contrast, gives an empty name for the same handle.
         if (!machine.Objects().EntryObject(object.handle)) return OrnResult::Stop;
         name.Set(machine.ObjectClassName(object.handle).ToWide());
         return OrnResult::Continue;
     }>},
    {2, "NewObject",
     Plain<[](OrnContext& context, StaticReceiver, const wpstring& className, OrnAnswer<OrnObject> made) {
         const OrnHandle object = context.Machine().NewObjectOfClassName(className.ToNarrow());
         // Set before the test, so the answer holds a null object when the script is stopped
         // because nothing could be made.
         made.Set({object});
         return object == NullHandle ? OrnResult::Stop : OrnResult::Continue;
     }>},
    {3, "NullHandle", Plain<[](StaticReceiver, OrnWord, OrnWord) { return OrnObject(); }>},
};

const NativeType ScriptVM(114, "ScriptVM", MachineMethods);
const NativeType ScriptObjects(110, "ScriptObjects", ObjectMethods);

}  // namespace
