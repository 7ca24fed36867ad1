/*
 * Checks the node tree by itself: how a value changes between its text and its typed kinds, how
 * children are found, sorted, moved and copied, and how a tree is written as bytes. Most trees
 * come from Parsed, which runs a text through PFileParser, and the others are built by hand.
 * Reading a value can change the kind a node holds, so several tests depend on the order of their
 * calls. Handles decide how long nodes live, and messages are counted at the root of a document.
 */
#include <gtest/gtest.h>

#include "core/document/PFileNode.h"
#include "core/document/PFileNodeIterator.h"
#include "core/document/PFileParser.h"

namespace {

// A failed parse is recorded but the tree is still returned, because a gtest ASSERT cannot leave a
// function that returns a value.
RefHandle<PFileNode> Parsed(const char* text) {
    auto root = MakeRef<PFileNode>();
    EXPECT_TRUE(PFileParser().ParseString(*root, text));
    return root;
}

// Reads a text through one getter and gives nullopt when the getter refuses. A successful read
// also turns the node from String into the kind that was asked for; a refused one leaves it a
// String.
template <class T>
std::optional<T> Asked(const char* text, bool (PFileNode::*get)(T&)) {
    PFileNode node;
    node.SetString(text);
    T value{};
    const bool isRead = (node.*get)(value);
    EXPECT_EQ(node.Kind() != PFileKind::String, isRead) << "the node keeps what it could make of the text";
    return isRead ? std::optional(value) : std::nullopt;
}

TEST(PFileNode, ReadsNumbersFromTexts) {
    // The prefix picks the base: 0x10 is 16 and 010 is octal, so 8.
    EXPECT_EQ(Asked("0x10", &PFileNode::GetUInt), 16u);
    EXPECT_EQ(Asked("010", &PFileNode::GetUInt), 8u);
    // The whole text must be a number that fits: trailing letters, 2^32 and the empty text are all
    // refused.
    for (const char* text : {"12abc", "4294967296", "", "abc"})
        EXPECT_EQ(Asked(text, &PFileNode::GetUInt), std::nullopt) << text;
    EXPECT_EQ(Asked("-2147483648", &PFileNode::GetInt), INT32_MIN);
    EXPECT_EQ(Asked("2147483648", &PFileNode::GetInt), std::nullopt);
    EXPECT_EQ(Asked("2.5", &PFileNode::GetFloat), 2.5f);
    EXPECT_EQ(Asked("2.5x", &PFileNode::GetDouble), std::nullopt);
    EXPECT_EQ(Asked("18446744073709551615", &PFileNode::GetUInt64), UINT64_MAX);
    EXPECT_EQ(Asked("18446744073709551616", &PFileNode::GetHex64), std::nullopt);
    EXPECT_EQ(Asked("-9223372036854775808", &PFileNode::GetInt64), INT64_MIN);
    EXPECT_EQ(Asked("TRUE", &PFileNode::GetBool), true);
    EXPECT_EQ(Asked("1", &PFileNode::GetBool), true);
    // This is a successful read of the value false, not a refusal, which would be nullopt.
    EXPECT_EQ(Asked("yes", &PFileNode::GetBool), false);
    int32_t number;
    EXPECT_FALSE(PFileNode().GetInt(number));
}

TEST(PFileNode, EachKindHasItsText) {
    const struct {
        void (*set)(PFileNode&);
        PFileKind kind;
        const char* text;
    } cases[] = {
        {[](PFileNode& node) { node.SetUInt(4294967295u); }, PFileKind::UInt, "4294967295"},
        {[](PFileNode& node) { node.SetInt(-5); }, PFileKind::Int, "-5"},
        {[](PFileNode& node) { node.SetDouble(0.1); }, PFileKind::Double, "0.1"},
        {[](PFileNode& node) { node.SetFloat(12); }, PFileKind::Float, "12"},
        {[](PFileNode& node) { node.SetHex64(0xAB); }, PFileKind::Hex64, "0x00000000000000AB"},
        {[](PFileNode& node) { node.SetBool(true); }, PFileKind::Bool, "true"},
        {[](PFileNode& node) { node.SetHex32(0xAB); }, PFileKind::Hex32, "0x000000ab"},
        {[](PFileNode& node) { node.SetUInt64(UINT64_MAX); }, PFileKind::UInt64, "18446744073709551615"},
        {[](PFileNode& node) { node.SetInt64(-1); }, PFileKind::Int64, "-1"},
        {[](PFileNode& node) { node.SetWideString(u"caf\u00E9"); }, PFileKind::String, "caf\xE9"},
    };
    for (const auto& [set, kind, text] : cases) {
        PFileNode node;
        set(node);
        // The order matters: GetString turns the node into a String, so its kind and its
        // comparison with a copy have to be checked first.
        EXPECT_EQ(node.Kind(), kind);
        EXPECT_TRUE(node.ValueEquals(PFileNode(node))) << text;
        EXPECT_EQ(node.GetString(), text);
        EXPECT_EQ(node.Kind(), PFileKind::String);
    }
}

TEST(PFileNode, BytesTravelAsText) {
    PFileNode node;
    // SetBinary hands out the node's own buffer, to be filled by the caller before the node is
    // read.
    uint8_t* bytes = node.SetBinary(60, 0x01020304);
    std::fill_n(bytes, 60, 0xAA);
    bytes[59] = 0xBB;
    // The tag comes first, lowest byte first, and a line holds 50 bytes. So 4 tag bytes and 46
    // data bytes make the first 100 digits, and the other 14 bytes, the last of them bb, make the
    // second line.
    const std::string text = "04030201" + std::string(92, 'a') + "\n" + std::string(26, 'a') + "bb\n";
    EXPECT_EQ(node.GetString(), text.c_str());

    std::span<const uint8_t> data;
    uint32_t tag;
    // The node is text by now, so this reads the digits back and has to skip the line breaks.
    ASSERT_TRUE(node.GetBinary(data, tag));
    EXPECT_EQ(tag, 0x01020304u);
    ASSERT_EQ(data.size(), 60u);
    EXPECT_EQ(data[59], 0xBB);
    // Refused are an empty text, three bytes where the tag needs four, digits that are not
    // hexadecimal, and a 0x prefix.
    for (const char* bad : {"", "010203", "04030201xx", "0x030201aa"}) {
        node.SetString(bad);
        EXPECT_FALSE(node.GetBinary(data, tag)) << bad;
    }
    node.SetInt(1);
    EXPECT_FALSE(node.GetBinary(data, tag));
}

TEST(PFileNode, FindsAndSortsItsChildren) {
    const auto root = Parsed("b C a [ one ] b [ two three ]");
    // Names are compared without regard to case and the first match wins, so "B" finds child 0 and
    // not child 3.
    EXPECT_EQ(root->FindChild("B"), root->GetChild(0));
    EXPECT_EQ(root->FindChild("d"), nullptr);
    EXPECT_EQ(root->GetChild(4), nullptr);
    EXPECT_EQ(root->GetChild(2)->GetSingleChild()->GetString(), "one");
    // A node with two children has no single child.
    EXPECT_EQ(root->GetChild(3)->GetSingleChild(), nullptr);
    EXPECT_EQ(root->GetChild(3)->GetChildString(1), "three");
    EXPECT_EQ(root->GetChild(3)->GetChildString(2), "");
    PFileNodeIterator place(*root);
    EXPECT_EQ(place.FindNamed("B"), root->GetChild(0));
    // NextNamed goes on with the name given to FindNamed, and once it finds no more, the iterator
    // has no current node.
    EXPECT_EQ(place.NextNamed(), root->GetChild(3));
    EXPECT_EQ(place.NextNamed(), nullptr);
    EXPECT_EQ(place.Current(), nullptr);
    root->SortChildren();
    PString order;
    for (const auto& child : root->Children())
        order.AppendString(child->GetString());
    // Sorting ignores case; by character codes the capital C would come first.
    EXPECT_EQ(order, "abbC");
}

TEST(PFileNode, OutlivesItsDocument) {
    auto root = Parsed("\na [ b [ c ] ] d e");
    const RefHandle<PFileNode> removed = root->RemoveChild(0);
    // Child 0 is already gone, so index 1 is now "e".
    const auto kept = RefHandle<PFileNode>::Share(root->GetChild(1));
    EXPECT_EQ(removed->Parent(), nullptr);
    EXPECT_EQ(root->GetChild(0)->GetString(), "d");

    auto other = Parsed("x");
    // Adding a node that sits in another tree gives it a new parent, so the release of root below
    // does not touch it.
    EXPECT_TRUE(other->AddChild(kept));
    root.Release();
    EXPECT_EQ(removed->GetChild(0)->GetChildString(0), "c");
    EXPECT_EQ(removed->Line(), 2u);
    EXPECT_EQ(kept->Parent(), other.Get());
    EXPECT_EQ(other->GetChildString(1), "e");
    other.Release();
    // A node that outlives its parent must not keep a pointer to it.
    EXPECT_EQ(kept->Parent(), nullptr);
    EXPECT_TRUE(kept->ValueIs("E"));
}

TEST(PFileNode, CopiesAreDeep) {
    auto root = Parsed("#c\na [ b ]");
    root->ReportError("one");
    PFileNode copy(*root);
    root->GetChild(0)->GetChild(0)->SetString("changed");
    root.Release();
    EXPECT_EQ(copy.GetChild(0)->GetChildString(0), "b");
    EXPECT_EQ(copy.GetChild(0)->Comment(), "c\n");
    EXPECT_EQ(copy.GetChild(0)->Parent(), &copy);
    EXPECT_EQ(copy.SourceName(), "-string-");
    // The copy takes over the source's name but not its messages, so the error reported on root is
    // not counted here.
    EXPECT_EQ(copy.Diagnostics()->errors, 0u);
    // The source is a child of the target, so its contents must be taken over before the target's
    // old children go.
    copy = *copy.GetChild(0);
    EXPECT_EQ(copy.GetString(), "a");
    EXPECT_EQ(copy.GetChildString(0), "b");
}

TEST(PFileNode, NoTreeContainsItselfOrIsTooDeep) {
    auto root = MakeRef<PFileNode>();
    PFileNode* const child = root->NewChild();
    // A node may not be put below itself, directly or through a descendant; an empty handle is
    // refused too.
    EXPECT_FALSE(root->AddChild(root));
    EXPECT_FALSE(child->AddChild(root));
    EXPECT_FALSE(child->AddChild({}));
    EXPECT_EQ(child->ChildCount(), 0u);

    uint32_t levels = 2;
    // This ends because NewChild gives null at the depth limit. Counting starts at 2 for root and
    // child.
    for (PFileNode* node = child; (node = node->NewChild());)
        levels++;
    EXPECT_EQ(levels, PFileNode::MostLevels);
    // The height of the added tree counts as well: root is already as deep as allowed, so one more
    // level above it is refused.
    EXPECT_FALSE(MakeRef<PFileNode>()->AddChild(root));
}

TEST(PFileNode, DocumentsCountTheirMessages) {
    PFileNode built;
    // A tree built by hand has no diagnostics to count in, and reporting on it must still work.
    built.NewChild()->ReportError("nobody counts");
    EXPECT_EQ(built.SourceName(), "<unknown>");

    const auto root = Parsed("a");
    root->GetChild(0)->ReportError("%d", 1);
    root->GetChild(0)->ReportWarning("%s", "two");
    EXPECT_EQ(root->Diagnostics()->errors, 1u);
    EXPECT_EQ(root->Diagnostics()->warnings, 1u);
    // Only the root can reset the messages; a child answers false.
    EXPECT_FALSE(root->GetChild(0)->ResetDiagnostics());
    EXPECT_TRUE(root->ResetDiagnostics());
    EXPECT_EQ(root->Diagnostics()->errors, 0u);
    EXPECT_EQ(root->GetChild(0)->SourceName(), "-string-");
}

TEST(PFileNode, ItsBinaryFormIsReadByATreeOfTheSameKinds) {
    const auto root = Parsed("a [ b c ] d");
    int32_t number = 0;
    root->GetChild(0)->GetChild(0)->SetInt(-7);
    std::vector<uint8_t> bytes(root->BinarySize());
    // The needed size is returned even when the room is one byte short, and in that case nothing
    // is written.
    EXPECT_EQ(root->BinaryWrite(std::span(bytes).first(bytes.size() - 1)), bytes.size());
    EXPECT_EQ(bytes, std::vector<uint8_t>(bytes.size())) << "too little room is left alone";
    root->BinaryWrite(bytes);
    EXPECT_EQ(bytes[0], 1) << "a child has children";

    // The reader's shape differs on purpose: it has two children too many at the top and lacks the
    // one that becomes "c". Reading drops the former and adds the latter.
    const auto other = Parsed("\"\" [ \"\" [ 0 ] x x x ]")->RemoveChild(0);
    // GetInt turns the text 0 into an Int node. The bytes do not name the kinds, so the reading
    // node must already have the kind that was written.
    ASSERT_TRUE(other->GetChild(0)->GetChild(0)->GetInt(number));
    ASSERT_TRUE(other->BinaryRead(bytes));
    EXPECT_EQ(other->ChildCount(), 2u);
    ASSERT_TRUE(other->GetChild(0)->GetChild(0)->GetInt(number));
    EXPECT_EQ(number, -7);
    EXPECT_EQ(other->GetChild(0)->GetChildString(1), "c");
    // However many bytes are missing at the end, the read must fail.
    for (size_t length = 0; length < bytes.size(); length++)
        EXPECT_FALSE(other->BinaryRead(std::vector(bytes.begin(), bytes.begin() + length))) << length;
}

}  // namespace
