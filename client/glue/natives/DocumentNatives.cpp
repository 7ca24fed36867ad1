// What scripts do with text documents. A node that a script holds stays part of its document.

#include "client/script/NativeCall.h"
#include "core/document/PFileParser.h"

namespace {

// Lets scripts build, read, parse and write trees of document nodes. Nodes go out to scripts
// through this function, which turns a null pointer into an empty object, so a missing child is no
// error. Typed reads go through ReadValue and texts through ReadText. Both accept a null node,
// which is why the same code serves a node, its only child and a child by its place, and answers
// false when there is nothing to read.
OrnObjectOf<PFileNode> HandleOf(OrnContext& context, const PFileNode* node) {
    return {node ? NativeCall::NewObject(context.Machine(), *node) : OrnObject()};
}

// Reads the value of a node, which may be missing, into a variable. What is no such value stays as it is.
template <class T>
bool ReadValue(PFileNode* node, bool (PFileNode::*get)(T&), const OrnVariable<T>& out) {
    T value{};
    // The null check comes first, so the getter is never called on a missing node.
    const bool isRead = node && (node->*get)(value);
    // A failed read doesn't pass the empty value on; Claim is called instead of Set. A script can
    // so tell a stored 0, which comes with true, from a value that isn't there.
    isRead ? out.Set(value) : out.Claim();
    return isRead;
}
// GetWideString returns the text itself and has no way to say that there is none, so HasValue is
// asked first. If it fails, out keeps its old text.
bool ReadText(PFileNode* node, wpstring& out) {
    if (!node || !node->HasValue()) return false;
    out = node->GetWideString();
    return true;
}

// The same of a node, of its only child, and of one by its place.
template <class T, bool (PFileNode::*get)(T&)>
constexpr NativeFunction DocumentGet =
    Plain<[](PFileNode& node, OrnVariable<T> out) { return ReadValue<T>(&node, get, out); }>;
// The only child may be missing, and the null pointer goes on to ReadValue as it is, which makes
// it a false.
template <class T, bool (PFileNode::*get)(T&)>
constexpr NativeFunction GetChild =
    Plain<[](PFileNode& node, OrnVariable<T> out) { return ReadValue<T>(node.GetSingleChild(), get, out); }>;
// As with GetChild, a place without a child needs no check here, because ReadValue takes the null.
template <class T, bool (PFileNode::*get)(T&)>
constexpr NativeFunction GetAt = Plain<[](PFileNode& node, OrnCount index, OrnVariable<T> out) {
    return ReadValue<T>(node.GetChild(index), get, out);
}>;

// The numbers start at 2 and skip 7 and 8, so they must be written out and not counted from the
// place in the table. GetInt and GetInt64 read signed numbers, GetInt2 and GetInt64B unsigned
// ones, and the child methods keep to the same naming.
constexpr NativeMethod NodeMethods[] = {
    {2, "AddChild", Plain<[](OrnContext& context, PFileNode& node) { return HandleOf(context, node.NewChild()); }>},
    {3, "AppendChild", Plain<[](OrnContext& context, PFileNode& node, OrnObject child) {
         const OrnObjectRecord* const record = context.Machine().Objects().EntryObject(child.handle);
         // Null both for a handle without a record and for an object that is no node.
         PFileNode* const added = record ? NativeClass<PFileNode>::From(*record) : nullptr;
         // The null handle is allowed and adds nothing. Any other handle that doesn't lead to a
         // node stops the script.
         if (!added && child.handle != NullHandle) return OrnResult::Stop;
         // The pointer belongs to an object that the script still holds, so the tree gets a shared
         // handle and doesn't take the node away from it.
         if (added) node.AddChild(RefHandle<PFileNode>::Share(added));
         return OrnResult::Continue;
     }>},
    {4, "GetChild", Plain<[](OrnContext& context, const PFileNode& node, OrnCount index) {
         return HandleOf(context, node.GetChild(index));
     }>},
    // 1 for a node with children.
    {5, "GetKind", Plain<[](const PFileNode& node) { return int32_t{node.ChildCount() != 0}; }>},
    {6, "ValueIs", Member<&PFileNode::ValueIsWide>},
    {9, "SetBool", Member<&PFileNode::SetBool>},
    {10, "SetInt", Member<&PFileNode::SetInt>},
    {11, "SetString", Member<&PFileNode::SetWideString>},
    {12, "GetInt2", DocumentGet<uint32_t, &PFileNode::GetUInt>},
    {13, "GetFloat", DocumentGet<float, &PFileNode::GetFloat>},
    {14, "GetBool", DocumentGet<bool, &PFileNode::GetBool>},
    {15, "GetInt", DocumentGet<int32_t, &PFileNode::GetInt>},
    {16, "GetString", Plain<[](PFileNode& node, OrnReferred<wpstring> out) { return ReadText(&node, *out); }>},
    {17, "SetInt2", Member<&PFileNode::SetUInt>},
    {18, "SetFloat", Member<&PFileNode::SetFloat>},
    {19, "GetInt64", DocumentGet<int64_t, &PFileNode::GetInt64>},
    {20, "GetInt64B", DocumentGet<uint64_t, &PFileNode::GetUInt64>},
    {21, "ReportError",
     Plain<[](const PFileNode& node, const wpstring& text) { node.ReportError("%s", text.ToNarrow()); }>},
    {22, "ReportWarning",
     Plain<[](const PFileNode& node, const wpstring& text) { node.ReportWarning("%s", text.ToNarrow()); }>},
    {23, "GetChildInt2", GetChild<uint32_t, &PFileNode::GetUInt>},
    {24, "GetChildFloat", GetChild<float, &PFileNode::GetFloat>},
    {25, "GetChildInt64", GetChild<int64_t, &PFileNode::GetInt64>},
    {26, "GetChildInt64B", GetChild<uint64_t, &PFileNode::GetUInt64>},
    {27, "GetChildBool", GetChild<bool, &PFileNode::GetBool>},
    {28, "GetChildInt", GetChild<int32_t, &PFileNode::GetInt>},
    {29, "GetChildString",
     Plain<[](PFileNode& node, OrnReferred<wpstring> out) { return ReadText(node.GetSingleChild(), *out); }>},
    {30, "GetChildStringAt", Plain<[](PFileNode& node, OrnCount index, OrnReferred<wpstring> out) {
         return ReadText(node.GetChild(index), *out);
     }>},
    {31, "GetBoolAt", GetAt<bool, &PFileNode::GetBool>},
    {32, "GetFloatAt", GetAt<float, &PFileNode::GetFloat>},
    {33, "GetInt2At", GetAt<uint32_t, &PFileNode::GetUInt>},
    {34, "GetIntAt", GetAt<int32_t, &PFileNode::GetInt>},
    {35, "GetSourceName", Plain<[](const PFileNode& node) {
         const PString name = node.SourceName();
         // Both arms must give a wpstring, hence the explicit type. A script gets a text it can
         // show even for a node without a source.
         return name.IsEmpty() ? wpstring(u"<unknown>") : name.ToWide();
     }>},
};

// ParseFile passes on the parser's own answer, so it can fail, while WriteToString answers true
// every time and has nothing to report.
constexpr NativeMethod ParserMethods[] = {
    {1, "ParseFile", Plain<[](PFileParser& parser, PFileNode& node, const wpstring& path) {
         return parser.ParseFile(node, path.ToNarrow());
     }>},
    {2, "WriteToString", Plain<[](const PFileParser& parser, const PFileNode& node, OrnReferred<wpstring> text) {
         parser.WriteToWide(node, *text);
         return true;
     }>},
};

const NativesOf<PFileNode> nodes(NodeMethods);
const NativesOf<PFileParser> parsers(ParserMethods);

}  // namespace
