/*
 * Turns the values of a PackBuffer into child nodes of a tree, and such nodes back into values.
 * WriteValues takes one value after the other and leaves objects to WriteObject; ReadValues and
 * ReadObject go the opposite way. KeepValues and FindValues do the same for a node that bears a
 * name. Writer and reader meet only in the words they put before a value, so a word changed on one
 * side makes what was kept before unreadable.
 */
#include "standin/game/KeptValues.h"

#include "client/qualities/records/GameplayOptionsProfile.h"
#include "client/qualities/records/gmQuestInfo.h"
#include "client/script/NativeCall.h"
#include "client/script/OrnObjectGraph.h"
#include "tools/show/qualities/RecordPrinter.h"

namespace standin {

namespace {

// ReadObject has no case for Nothing: it matches no row of the table, and so ends as NullHandle.
constexpr const char *Nothing = "null", *Text = "text", *Packed = "packed";

// Records that a person can read.
struct ReadableType {
    // A reference, so that a comparison reads the id as it is then, not as it was when the table
    // was made.
    const uint32_t& glueType;
    const char* const& name;
    void (*write)(PFileNode& block, const void* record);
    OrnHandle (*read)(OrnInterpreter& machine, const PFileNode& block);

    template <class Record>
    static constexpr ReadableType Of() {
        return {GlueIdOf<Record>, GlueNameOf<Record>,
                [](PFileNode& block, const void* record) {
                    // The record's name becomes the word of its node, by which ReadObject finds
                    // the row again.
                    RecordPrinter::AddField(block, GlueNameOf<Record>, *static_cast<const Record*>(record));
                },
                [](OrnInterpreter& machine, const PFileNode& block) {
                    Record record;
                    // Whatever text the lookup is asked for, it answers 0.
                    RecordText([](std::string_view) { return 0; }).Read(block, record);
                    return NativeCall::NewObject(machine, record).handle;
                }};
    }
};
const ReadableType ReadableTypes[] = {ReadableType::Of<GameplayOptionsProfile>(), ReadableType::Of<gmQuestInfo>()};

void WriteObject(OrnInterpreter& machine, PFileNode& block, OrnHandle object) {
    const OrnObjectRecord* const record = machine.Objects().EntryObject(object);
    if (!record) return (void)block.AddStringChild(Nothing);
    // Letters that the file lacks would come back as others.
    const wpstring* const text = NativeClass<wpstring>::From(*record);
    // Text that changes on the way to narrow letters and back falls through to the bytes below,
    // which keep it whole.
    if (text && text->ToNarrow().ToWide() == *text) {
        return block.AddStringChild(Text)->NewChild()->SetWideString(*text);
    }
    const auto readable = std::ranges::find_if(
        ReadableTypes, [&](const ReadableType& each) { return each.glueType == record->glueType; });
    if (readable != std::end(ReadableTypes)) return readable->write(block, record->native);
    const std::vector<uint8_t> bytes = GraphBytes(machine.Objects(), object);
    // The tag is 0 here, and ReadObject takes it out without looking at it.
    uint8_t* const place = block.AddStringChild(Packed)->NewChild()->SetBinary(static_cast<uint32_t>(bytes.size()), 0);
    if (place) std::ranges::copy(bytes, place);
}

OrnHandle ReadObject(OrnInterpreter& machine, const PFileNode& node) {
    PFileNode* const first = node.GetChild(0);
    // Text without a child is an empty string, not a null object.
    if (node.ValueIs(Text)) return NativeCall::NewObject(machine, first ? first->GetWideString() : wpstring()).handle;
    if (node.ValueIs(Packed)) {
        std::span<const uint8_t> bytes;
        uint32_t tag = 0;
        if (!first || !first->GetBinary(bytes, tag)) return NullHandle;
        PackCursor cursor = PackCursor::ToUnPack(bytes);
        return machine.Objects().LoadGraph(cursor);
    }
    const auto readable =
        std::ranges::find_if(ReadableTypes, [&](const ReadableType& each) { return node.ValueIs(each.name); });
    // An unknown word gives a null object, just as "null" does.
    return readable == std::end(ReadableTypes) ? NullHandle : readable->read(machine, node);
}

// Behind a word for their type. False for another word.
template <class T>
bool ReadNumber(const PFileNode& node, const char* word, PackBuffer& values, bool (PFileNode::*get)(T&)) {
    // The answer tells whether the word fits, not whether a number was there. So "long" with
    // nothing readable behind it is left out by ReadValues, and not tried as an object.
    if (!node.ValueIs(word)) return false;
    PFileNode* const only = node.GetSingleChild();
    T number{};
    if (only && (only->*get)(number)) (void)values.Append(number);
    return true;
}

}  // namespace

// The buffer comes by value because taking empties it; the caller's own stays whole.
void WriteValues(OrnInterpreter& machine, PFileNode& block, PackBuffer values) {
    const OrnObjectTable::Pass keepsWhatIsMade(machine.Objects());
    while (!values.IsEmpty()) {
        int32_t number = 0;
        int64_t longNumber = 0;
        float fraction = 0;
        double longFraction = 0;
        OrnHandle object = NullHandle;
        // The tries rely on a Take of the wrong type leaving the value in its place for the next
        // one. A whole 12 becomes the child 12, and a float 2.5 becomes float [ 2.5 ].
        if (values.Take(number)) {
            block.NewChild()->SetInt(number);
        } else if (values.Take(longNumber)) {
            block.AddStringChild("long")->NewChild()->SetInt64(longNumber);
        } else if (values.Take(fraction)) {
            block.AddStringChild("float")->NewChild()->SetFloat(fraction);
        } else if (values.Take(longFraction)) {
            block.AddStringChild("double")->NewChild()->SetDouble(longFraction);
        } else if (values.TakeObject(machine.Objects(), object)) {
            WriteObject(machine, block, object);
        } else {
            // A value of no known type stays in the buffer, so going on would never end. What was
            // written before it remains.
            return;
        }
    }
}

PackBuffer ReadValues(OrnInterpreter& machine, const PFileNode& block) {
    const OrnObjectTable::Pass keepsWhatIsMade(machine.Objects());
    PackBuffer values;
    for (const RefHandle<PFileNode>& node : block.Children()) {
        int32_t number = 0;
        const bool isRead = ReadNumber(*node, "long", values, &PFileNode::GetInt64) ||
                            ReadNumber(*node, "float", values, &PFileNode::GetFloat) ||
                            ReadNumber(*node, "double", values, &PFileNode::GetDouble);
        if (isRead) continue;
        // A bare number has no children, while a word with a value behind it has. A childless
        // "null" is no number and goes on to ReadObject.
        if (node->ChildCount() == 0 && node->GetInt(number)) {
            (void)values.Append(number);
        } else {
            (void)values.AppendObject(machine.Objects(), ReadObject(machine, *node));
        }
    }
    return values;
}

void KeepValues(OrnInterpreter& machine, PFileNode& all, const PString& name, const PackBuffer& values) {
    const auto node = MakeRef<PFileNode>();
    node->SetString(name);
    WriteValues(machine, *node, values);
    for (uint32_t i = 0; i < all.ChildCount(); i++) {
        // After a removal the next child has the same index, so i steps back first. At 0 it wraps
        // to the highest uint32_t, and i++ brings it to 0 again.
        if (all.GetChild(i)->ValueIs(name.AsView())) all.RemoveChild(i--);
    }
    all.AddChild(node);
}

PackBuffer FindValues(OrnInterpreter& machine, const PFileNode& all, const PString& name) {
    // One node is enough, since KeepValues removes the others of that name.
    const PFileNode* const node = all.FindChild(name.AsView());
    return node ? ReadValues(machine, *node) : PackBuffer();
}

}  // namespace standin
