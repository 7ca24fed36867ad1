#pragma once

// The node of a text document: one value, a comment, and child nodes in order. Its text form is that of PFileParser.
//
//  - A node belongs to its parent and to whoever else holds a reference. The parent is not owned.
//  - What was read stays text until someone asks for a number, and the node then keeps the number: written back, it
//    has the number's form.
//  - Even that text is not copied at first: it is a piece of the source, which is held by the topmost node that was
//    read from it, usually the root. A node that leaves its tree takes hold of the source for itself.
//  - No tree has more than MostLevels levels, and none contains itself, so trees are walked by plain recursion.
//
// All documents belong to one thread, since their nodes come from one pool.

#include <cstdint>
#include <memory>
#include <span>

#include "core/DynArray.h"
#include "core/PString.h"
#include "core/RefCounted.h"
#include "core/document/PFileDiagnostics.h"
#include "core/document/PFileSource.h"
#include "core/document/PFileValue.h"

class PFileNode final : public RefCounted {
public:
    static constexpr uint32_t MostLevels = 2000;

    PFileNode() = default;
    PFileNode(const PFileNode& other) : RefCounted() { CopyFrom(other); }
    PFileNode& operator=(const PFileNode& other) { return CopyFrom(other), *this; }
    ~PFileNode() override { ReleaseChildren(); }  // while the source is still held

    // A fresh node in place of the one that the handle holds.
    static void MakeNew(RefHandle<PFileNode>& handle) { handle = MakeRef<PFileNode>(); }
    static void* operator new(size_t size);
    static void operator delete(void* node);

    void Clear();
    // A deep copy.
    void CopyFrom(const PFileNode& other);

    PFileKind Kind() const { return KindOf(value); }
    bool HasValue() const { return Kind() != PFileKind::None; }
    void SetValue(PFileValue newValue) { value = std::move(newValue); }
    void SetString(PString text) { value = std::move(text); }
    void SetWideString(const wpstring& text) { value = text.ToNarrow(); }
    void SetUInt(uint32_t number) { value = number; }
    void SetInt(int32_t number) { value = number; }
    void SetDouble(double number) { value = number; }
    void SetFloat(float number) { value = number; }
    void SetHex64(uint64_t number) { value = Hex64(number); }
    void SetBool(bool flag) { value = flag; }
    void SetHex32(uint32_t number) { value = Hex32(number); }
    void SetUInt64(uint64_t number) { value = number; }
    void SetInt64(int64_t number) { value = number; }
    // Answers the new bytes, to be filled at once; null for no bytes, and then there is no tag either.
    uint8_t* SetBinary(uint32_t length, uint32_t tag);

    // These turn the value into the wanted kind. What is no such value stays as it is, and the answer is false or "".
    PString GetString();
    wpstring GetWideString() { return GetString().ToWide(); }
    [[nodiscard]] bool GetUInt(uint32_t& out) { return Get(out); }
    [[nodiscard]] bool GetInt(int32_t& out) { return Get(out); }
    [[nodiscard]] bool GetDouble(double& out) { return Get(out); }
    [[nodiscard]] bool GetFloat(float& out) { return Get(out); }
    [[nodiscard]] bool GetHex64(uint64_t& out) { return GetHex<Hex64>(out); }
    [[nodiscard]] bool GetBool(bool& out) { return Get(out); }
    [[nodiscard]] bool GetHex32(uint32_t& out) { return GetHex<Hex32>(out); }
    [[nodiscard]] bool GetUInt64(uint64_t& out) { return Get(out); }
    [[nodiscard]] bool GetInt64(int64_t& out) { return Get(out); }
    // Only texts can be turned into bytes. The bytes live as long as the value.
    [[nodiscard]] bool GetBinary(std::span<const uint8_t>& data, uint32_t& tag);

    // Whether the value's text is this one, without regard to case.
    bool ValueIs(std::string_view text) const;
    bool ValueIsWide(const wpstring& text) const { return ValueIs(text.ToNarrow().AsView()); }
    // Whether both have the same kind and the same content.
    bool ValueEquals(const PFileNode& other) const;

    uint32_t ChildCount() const { return children.Count(); }
    const DynArray<RefHandle<PFileNode>>& Children() const { return children; }
    PFileNode* Parent() const { return parent; }
    // False, and nothing happens, without a node or when the tree would contain itself or grow too deep. A node may
    // stand in several trees; the last one that it came to is its parent.
    bool AddChild(RefHandle<PFileNode> node);
    PFileNode* NewChild();
    PFileNode* AddStringChild(PString text);
    // Null past the end, like all that look for a child.
    PFileNode* GetChild(uint32_t index) const { return index < ChildCount() ? children[index].Get() : nullptr; }
    RefHandle<PFileNode> RemoveChild(uint32_t index);
    // The only child, when it has no children itself: the "value" of "key [ value ]".
    PFileNode* GetSingleChild() const;
    PString GetChildString(uint32_t index) const;
    PFileNode* FindChild(std::string_view text) const;
    void SortChildren();

    // Lines, each with its end.
    PString Comment() const { return extras ? extras->comment : PString(); }
    void AddComment(const PString& text);
    void ClearComments(bool recursive);

    // Where the value was read; 0 when it was not.
    uint32_t Line() const;
    uint32_t Column() const;
    void SetSource(const PString& name);
    // The name of the whole document.
    PString SourceName() const;

    // Messages are kept by the document's root, if at all.
    PFileDiagnostics* Diagnostics() const;
    void SetDiagnosticsName(const PString& name);
    // Begins a new record, named after the value. Only for roots.
    bool ResetDiagnostics();
    template <class... Arguments>
    void ReportError(const char* format, const Arguments&... arguments) const {
        Report(PFileSeverity::Error, format, arguments...);
    }
    template <class... Arguments>
    void ReportWarning(const char* format, const Arguments&... arguments) const {
        Report(PFileSeverity::Warning, format, arguments...);
    }

    // A compact form without kinds: it is read into a tree whose values have the right ones already. Children that are
    // not there yet are read as texts.
    uint32_t BinarySize();
    // The size. Nothing is written when the room is smaller.
    uint32_t BinaryWrite(std::span<uint8_t> room);
    [[nodiscard]] bool BinaryRead(std::span<const uint8_t> bytes);

private:
    friend class PFileTokenizer;
    friend class PFileWriter;

    // What few nodes have.
    struct Extras {
        PString comment;
        RefHandle<const PFileSource> source;
        RefHandle<PFileDiagnostics> diagnostics;
    };

    template <class T>
    bool Get(T& out) {
        const T* held = std::get_if<T>(&value);
        if (!held) {
            PFileValue wanted = T();
            if (!HasValue() || !ReadValue(CopyText(), wanted)) return false;
            value = std::move(wanted);
            held = std::get_if<T>(&value);
        }
        out = *held;
        return true;
    }
    template <class Hex, class Number>
    bool GetHex(Number& out) {
        Hex number;
        if (!Get(number)) return false;
        out = static_cast<Number>(number);
        return true;
    }
    template <class... Arguments>
    void Report(PFileSeverity severity, const char* format, const Arguments&... arguments) const {
        PFileDiagnostics* diagnostics = Diagnostics();
        if (!diagnostics) return;
        PString text;
        text.Format(format, arguments...);
        diagnostics->Report(severity, text, Source(), place);
    }

    Extras& NeedExtras();
    const PFileSource* Source() const;
    void HoldSource(const PFileSource* source);
    void LeaveParent();
    void ReleaseChildren();
    RefHandle<PFileNode> CopyTree() const;
    // The value's text without changing the value; `made` holds it when it had to be made.
    std::string_view ValueText(PString& made) const;
    PString CopyText() const;
    bool SerializeBinary(PackCursor& cursor, bool withChildren);

    uint32_t place = 0;  // in the source, counted from 1
    PFileValue value;
    DynArray<RefHandle<PFileNode>> children;
    PFileNode* parent = nullptr;
    std::unique_ptr<Extras> extras;
};
