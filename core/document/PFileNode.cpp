#include "core/document/PFileNode.h"

#include <algorithm>

#include "core/FixedPool.h"
#include "platform/Text.h"

namespace {

// Never destroyed: nodes may be globals in any file.
FixedPool& Pool() {
    constexpr size_t NodesPerChunk = 8192;
    static FixedPool& pool = *new FixedPool(sizeof(PFileNode), NodesPerChunk);
    return pool;
}

bool IsLessNoCase(std::string_view a, std::string_view b) {
    return std::lexicographical_compare(a.begin(), a.end(), b.begin(), b.end(), [](char x, char y) {
        return static_cast<unsigned char>(platform::ToLower(x)) < static_cast<unsigned char>(platform::ToLower(y));
    });
}

bool EqualsNoCase(std::string_view a, std::string_view b) {
    return a.size() == b.size() && std::equal(a.begin(), a.end(), b.begin(), [](char x, char y) {
               return x == y || platform::ToLower(x) == platform::ToLower(y);
           });
}

// Whether the tree under `node` has at most so many levels, and `stranger` is none of its nodes.
bool Fits(const PFileNode& node, uint32_t levels, const PFileNode* stranger) {
    if (levels == 0 || &node == stranger) return false;
    const auto& children = node.Children();
    return std::all_of(children.begin(), children.end(),
                       [=](const RefHandle<PFileNode>& child) { return Fits(*child, levels - 1, stranger); });
}

}  // namespace

void* PFileNode::operator new(size_t) {
    return Pool().Allocate();
}

void PFileNode::operator delete(void* node) {
    Pool().Free(node);
}

void PFileNode::Clear() {
    ReleaseChildren();
    value = {};
    place = 0;
    extras.reset();
}

void PFileNode::CopyFrom(const PFileNode& other) {
    if (this == &other) return;
    const RefHandle<PFileNode> copy = other.CopyTree();  // first, because the other may be in this very tree
    copy->HoldSource(other.Source());
    Clear();
    place = copy->place;
    value = std::move(copy->value);
    extras = std::move(copy->extras);
    children = std::move(copy->children);
    for (const RefHandle<PFileNode>& child : children)
        child->parent = this;
}

RefHandle<PFileNode> PFileNode::CopyTree() const {
    auto copy = MakeRef<PFileNode>();
    copy->place = place;
    copy->value = value;
    if (extras) {
        copy->extras = std::make_unique<Extras>(*extras);
        auto& diagnostics = copy->extras->diagnostics;
        if (diagnostics) diagnostics = MakeRef<PFileDiagnostics>(diagnostics->sourceName);
    }
    (void)copy->children.Reserve(ChildCount());
    for (const RefHandle<PFileNode>& child : children) {
        copy->children.Add(child->CopyTree());
        copy->children.Last()->parent = copy.Get();
    }
    return copy;
}

uint8_t* PFileNode::SetBinary(uint32_t length, uint32_t tag) {
    auto binary = MakeRef<PFileBinaryValue>();
    binary->bytes.resize(length);
    binary->tag = length ? tag : 0;
    uint8_t* const bytes = length ? binary->bytes.data() : nullptr;
    value = std::move(binary);
    return bytes;
}

PString PFileNode::GetString() {
    if (HasValue() && !std::holds_alternative<PString>(value)) value = CopyText();
    return CopyText();
}

bool PFileNode::GetBinary(std::span<const uint8_t>& data, uint32_t& tag) {
    if (Kind() != PFileKind::String && Kind() != PFileKind::Binary) return false;
    RefHandle<PFileBinaryValue> binary;
    if (!Get(binary)) return false;
    data = binary->bytes;
    tag = binary->tag;
    return true;
}

bool PFileNode::ValueIs(std::string_view text) const {
    PString made;
    return EqualsNoCase(ValueText(made), text);
}

bool PFileNode::ValueEquals(const PFileNode& other) const {
    if (Kind() != other.Kind()) return false;
    if (Kind() == PFileKind::String) return CopyText() == other.CopyText();
    if (Kind() != PFileKind::Binary) return value == other.value;
    return std::get<RefHandle<PFileBinaryValue>>(value)->bytes ==
           std::get<RefHandle<PFileBinaryValue>>(other.value)->bytes;
}

std::string_view PFileNode::ValueText(PString& made) const {
    if (const auto* piece = std::get_if<TextPiece>(&value)) {
        return Source()->text.AsView().substr(piece->start, piece->length);
    }
    if (const auto* text = std::get_if<PString>(&value)) return text->AsView();
    made = FormatValue(value);
    return made.AsView();
}

PString PFileNode::CopyText() const {
    if (const auto* text = std::get_if<PString>(&value)) return *text;
    PString made;
    return PString(ValueText(made));
}

bool PFileNode::AddChild(RefHandle<PFileNode> node) {
    uint32_t levels = MostLevels - 1;
    for (const PFileNode* above = parent; above && levels; above = above->parent)
        levels--;
    if (!node || !Fits(*node, levels, this)) return false;
    if (node->parent) node->HoldSource(node->Source());
    node->parent = this;
    return children.Add(std::move(node));
}

PFileNode* PFileNode::NewChild() {
    return AddChild(MakeRef<PFileNode>()) ? children.Last().Get() : nullptr;
}

PFileNode* PFileNode::AddStringChild(PString text) {
    PFileNode* child = NewChild();
    if (child) child->SetString(std::move(text));
    return child;
}

RefHandle<PFileNode> PFileNode::RemoveChild(uint32_t index) {
    if (index >= ChildCount()) return {};
    RefHandle<PFileNode> child = std::move(children[index]);
    children.RemoveAt(index);
    if (child->parent == this) child->LeaveParent();
    return child;
}

void PFileNode::LeaveParent() {
    HoldSource(Source());
    parent = nullptr;
}

void PFileNode::ReleaseChildren() {
    for (uint32_t i = ChildCount(); i-- > 0;) {
        const RefHandle<PFileNode> child = std::move(children[i]);
        const bool livesOn = child->References() > 1;
        if (livesOn && child->parent == this) child->LeaveParent();
    }
    children.Destroy();
}

PFileNode* PFileNode::GetSingleChild() const {
    return ChildCount() == 1 && children[0]->ChildCount() == 0 ? children[0].Get() : nullptr;
}

PString PFileNode::GetChildString(uint32_t index) const {
    PFileNode* child = GetChild(index);
    return child ? child->GetString() : PString();
}

PFileNode* PFileNode::FindChild(std::string_view text) const {
    for (const RefHandle<PFileNode>& child : children) {
        if (child->ValueIs(text)) return child.Get();
    }
    return nullptr;
}

void PFileNode::SortChildren() {
    std::stable_sort(children.begin(), children.end(),
                     [](const RefHandle<PFileNode>& a, const RefHandle<PFileNode>& b) {
                         PString madeA, madeB;
                         return IsLessNoCase(a->ValueText(madeA), b->ValueText(madeB));
                     });
}

PFileNode::Extras& PFileNode::NeedExtras() {
    if (!extras) extras = std::make_unique<Extras>();
    return *extras;
}

void PFileNode::AddComment(const PString& text) {
    if (text.IsEmpty()) return;
    PString& comment = NeedExtras().comment;
    comment.AppendString(text);
    if (!text.AsView().ends_with('\n')) comment.Append("\n");
}

void PFileNode::ClearComments(bool recursive) {
    if (extras) extras->comment.Clear();
    if (!recursive) return;
    for (const RefHandle<PFileNode>& child : children)
        child->ClearComments(true);
}

const PFileSource* PFileNode::Source() const {
    for (const PFileNode* node = this; node; node = node->parent) {
        if (node->extras && node->extras->source) return node->extras->source.Get();
    }
    return nullptr;
}

void PFileNode::HoldSource(const PFileSource* source) {
    if (source) NeedExtras().source = RefHandle<const PFileSource>::Share(source);
}

void PFileNode::SetSource(const PString& name) {
    const PFileSource* source = Source();
    NeedExtras().source = MakeRef<PFileSource>(name, source ? source->text : PString());
}

uint32_t PFileNode::Line() const {
    const PFileSource* source = Source();
    return source ? source->LineAt(place) : 0;
}

uint32_t PFileNode::Column() const {
    const PFileSource* source = Source();
    return source ? source->ColumnAt(place) : 0;
}

PFileDiagnostics* PFileNode::Diagnostics() const {
    if (parent) return parent->Diagnostics();
    return extras ? extras->diagnostics.Get() : nullptr;
}

PString PFileNode::SourceName() const {
    const PFileDiagnostics* diagnostics = Diagnostics();
    return diagnostics ? diagnostics->sourceName : "<unknown>";
}

void PFileNode::SetDiagnosticsName(const PString& name) {
    if (parent) return parent->SetDiagnosticsName(name);
    auto& diagnostics = NeedExtras().diagnostics;
    if (!diagnostics) diagnostics = MakeRef<PFileDiagnostics>(name);
    diagnostics->sourceName = name;
}

bool PFileNode::ResetDiagnostics() {
    if (parent) return false;
    NeedExtras().diagnostics = MakeRef<PFileDiagnostics>(CopyText());
    return true;
}

uint32_t PFileNode::BinarySize() {
    PackCursor cursor;
    SerializeBinary(cursor, true);
    return static_cast<uint32_t>(cursor.Position());
}

uint32_t PFileNode::BinaryWrite(std::span<uint8_t> room) {
    const uint32_t size = BinarySize();
    if (size > room.size()) return size;
    PackCursor cursor = PackCursor::ToPack(room);
    SerializeBinary(cursor, true);
    return size;
}

bool PFileNode::BinaryRead(std::span<const uint8_t> bytes) {
    PackCursor cursor = PackCursor::ToUnPack(bytes);
    return SerializeBinary(cursor, true);
}

// A word that tells whether any child has children, the value, and then, if the parent's word said so, the children.
bool PFileNode::SerializeBinary(PackCursor& cursor, bool withChildren) {
    bool hasGrandchildren = std::any_of(children.begin(), children.end(),
                                        [](const RefHandle<PFileNode>& child) { return child->ChildCount() > 0; });
    if (Kind() == PFileKind::String) GetString();  // pieces of the source cannot be packed
    if (!PackBool32(cursor, hasGrandchildren) || !PackValue(cursor, value)) return false;
    if (!withChildren) {
        if (cursor.IsUnPacking()) ReleaseChildren();
        return true;
    }

    uint32_t count = ChildCount();
    if (!PackCount(cursor, count, sizeof(uint32_t))) return false;
    while (ChildCount() > count)
        RemoveChild(count);
    while (ChildCount() < count) {
        if (!AddStringChild(PString())) return false;
    }
    return std::all_of(children.begin(), children.end(), [&](const RefHandle<PFileNode>& child) {
        return child->SerializeBinary(cursor, hasGrandchildren);
    });
}
