/*
 * Turns the fields of a text into the bytes of a game message, and such bytes back into readable
 * text. Both ways run the message's own pass over a PackCursor with a visitor: FieldReader fills
 * each field from the text so that it can be packed, FieldPrinter adds each unpacked field to a
 * PFileNode. The pass hands over fields without names, so both visitors take these in order from
 * FieldNames, one for each visit. WriteMessage runs its pass twice, first to measure and then to
 * write, with a new reader each time.
 */
#include "tools/show/gluemessages/MessageFields.h"

#include "client/glue/containers/Collections.h"
#include "client/glue/messages/GlueMessageHeader.h"
#include "client/glue/messages/NameIdListRecord.h"
#include "client/qualities/appearance/CharacterSet.h"
#include "client/qualities/motion/MissileTarget.h"
#include "client/qualities/motion/MovementParameters.h"
#include "client/qualities/motion/PhysicsDesc.h"
#include "client/qualities/motion/PhysicsStory.h"
#include "client/qualities/motion/PositionUpdate.h"
#include "client/qualities/records/gmActInfo.h"
#include "client/qualities/records/gmQuestInfo.h"
#include "client/script/PackBuffer.h"
#include "client/script/ScriptCall.h"
#include "client/script/ScriptHost.h"
#include "tools/datamaker/kinds/qualities/QualitiesText.h"
#include "tools/show/qualities/QualitiesPrinter.h"

namespace {

// --- from texts ---

class FieldReader final : public GlueFieldVisitor {
public:
    // The text and the block are only referred to and must outlive the reader. It is good for one
    // pass, as its names run forward only.
    FieldReader(const GlueMessage& message, const RecordText& recordText, const PFileNode& fields)
        : names(message), text(recordText), block(fields) {}

#define FIELD(Type)                    \
    void Visit(Type& field) override { \
        Read(field);                   \
    }
    // One Visit for each field type. Read then picks the Fill made for that type, or the template,
    // which leaves the work to RecordText.
    GLUE_FIELDS(FIELD)
#undef FIELD

private:
    // A field that the text does not name stays as it is.
    template <class T>
    void Read(T& field) {
        // Taken even when the text lacks the field, or the names after it would shift. A field
        // named twice is filled twice, in the order of the text.
        const std::string name = names.Next();
        for (const RefHandle<PFileNode>& node : block.Children()) {
            if (node->ValueIs(name.c_str())) Fill(*node, field);
        }
    }

    template <class T>
    void Fill(const PFileNode& node, T& field) {
        text.ReadBelow(node, field);
    }
    void Fill(const PFileNode& node, bool& field) {
        uint32_t word = 0;
        text.ReadBelow(node, word);
        // Any number but 0 is true.
        field = word != 0;
    }
    void Fill(const PFileNode& node, GlueMessageHeader& header) {
        for (const RefHandle<PFileNode>& each : node.Children()) {
            if (each->ValueIs("id")) text.ReadBelow(*each, header.id);
            if (each->ValueIs("instance_stamp")) text.ReadBelow(*each, header.instanceStamp);
            if (each->ValueIs("update_sequence")) text.ReadBelow(*each, header.updateSequence);
        }
    }
    void Fill(const PFileNode& node, Qualities& field) {
        ReadProperties(text, node, field);
    }
    void Fill(const PFileNode& node, gmWeenieDesc& field) {
        ReadDescription(text, node, field);
    }
    // Numbers, and what else scripts say to each other: said [ 3 part [ 0.5 ] id [ 0x100000007 ] name [
    // village.stt:Oil ] quest [ quest_id [ 1 ] ] ]
    void Fill(const PFileNode& node, PackBuffer& field) {
        for (const RefHandle<PFileNode>& each : node.Children()) {
            int32_t number = 0;
            // Values are appended in the order of the text: 3 part [ 0.5 ] becomes a 32-bit 3 and
            // then a double 0.5. A node that fails is reported, and the rest still follow.
            const bool isDone = each->ValueIs("said")    ? Append<PackBuffer>(*each, field)
                                : each->ValueIs("part")  ? AppendPart(*each, field)
                                : each->ValueIs("id")    ? AppendId(*each, field)
                                : each->ValueIs("ids")   ? Append<std::vector<InstanceID>>(*each, field)
                                : each->ValueIs("name")  ? Append<StringInfo>(*each, field)
                                : each->ValueIs("words") ? Append<wpstring>(*each, field)
                                : each->ValueIs("quest") ? Append<gmQuestInfo>(*each, field)
                                : each->ValueIs("act")   ? Append<gmActInfo>(*each, field)
                                                         : each->GetInt(number) && field.Append(number);
            if (!isDone) each->ReportError("scripts say nothing like that");
        }
    }
    static bool AppendPart(const PFileNode& node, PackBuffer& field) {
        float part = 0;
        return node.GetChild(0) && node.GetChild(0)->GetFloat(part) && field.Append(static_cast<double>(part));
    }
    bool AppendId(const PFileNode& node, PackBuffer& field) {
        InstanceID id = InstanceID::Null;
        text.ReadBelow(node, id);
        // Always 64 bits, since ids such as 0x100000007 do not fit into 32.
        return field.Append(static_cast<int64_t>(id));
    }
    template <class T>
    bool Append(const PFileNode& node, PackBuffer& field) {
        OrnInterpreter* const machine = ScriptHost::Machine();
        T object;
        if constexpr (std::same_as<T, PackBuffer>) {
            // Fill comes back to Append for what is inside, so buffers can be nested to any depth.
            Fill(node, object);
        } else if constexpr (std::same_as<T, std::vector<InstanceID>>) {
            for (const RefHandle<PFileNode>& each : node.Children()) {
                uint64_t id = 0;
                // One bad id gives up the whole list. Nothing has been appended by then, so no
                // half of it is sent.
                if (!each->GetUInt64(id)) return false;
                object.push_back(InstanceID{id});
            }
        } else {
            text.ReadBelow(node, object);
        }
        // Objects need the script machine; without it the value counts as failed and is reported.
        return machine && field.AppendObject(machine->Objects(), ScriptObject<T>::Make(*machine, object));
    }
    // Where to; the rest is as usual.
    void Fill(const PFileNode& node, MovementParameters& field) {
        Position target;
        text.ReadBelow(node, target);
        field.SetTargetPosition(target);
    }

    FieldNames names;
    const RecordText& text;
    const PFileNode& block;
};

// --- to the screen ---

class FieldPrinter final : public GlueFieldVisitor {
public:
    FieldPrinter(const GlueMessage& message, PFileNode& fields) : names(message), block(fields) {}

#define FIELD(Type)                              \
    void Visit(Type& field) override {           \
        Add(block, names.Next().c_str(), field); \
    }
    GLUE_FIELDS(FIELD)
#undef FIELD

private:
    template <class T>
    static void Add(PFileNode& to, const char* name, const T& field) {
        RecordPrinter::AddField(to, name, field);
    }
    static void Add(PFileNode& to, const char* name, bool field) {
        // Goes on to the template as a number, 0 or 1, which is what FieldReader takes for a bool.
        Add(to, name, uint32_t{field});
    }
    // The names below are those that FieldReader looks for, so a change belongs in both.
    static void Add(PFileNode& to, const char* name, const GlueMessageHeader& header) {
        PFileNode& node = *to.AddStringChild(name);
        Add(node, "id", header.id);
        Add(node, "instance_stamp", header.instanceStamp);
        Add(node, "update_sequence", header.updateSequence);
    }
    static void Add(PFileNode& to, const char* name, const Qualities& qualities) {
        PrintProperties(*to.AddStringChild(name), qualities);
    }
    static void Add(PFileNode& to, const char* name, const gmWeenieDesc& description) {
        Qualities own;
        // Hung into empty qualities so that PrintProperties can be used for it. They hold only a
        // pointer and are gone before the description is.
        own.SetWeenieDesc(&description);
        Add(to, name, own);
    }
    // As far as they are whole numbers.
    static void Add(PFileNode& to, const char* name, const PackBuffer& buffer) {
        // A copy, because Take uses the buffer up. It ends at the first value of another type, so
        // of 3, 0.5, 4 only the 3 is printed and the remark below tells of the rest.
        PackBuffer rest = buffer;
        std::vector<int32_t> numbers;
        for (int32_t number = 0; rest.Take(number);)
            numbers.push_back(number);
        Add(to, name, numbers);
        // The last child is the one that Add has just made.
        if (!rest.IsEmpty()) to.GetChild(to.ChildCount() - 1)->AddComment(" and values of other types");
    }
    static void Add(PFileNode& to, const char* name, const MovementParameters& movement) {
        Add(to, name, movement.TargetPosition());
        // The object stands only in a comment, while the position is a field of its own that
        // FieldReader can read again.
        if (!movement.Has(MovementParameters::TargetsObject)) return;
        to.GetChild(to.ChildCount() - 1)->AddComment(PString::Concat(" to ", ToString(movement.TargetObject())));
    }

    FieldNames names;
    PFileNode& block;
};

}  // namespace

std::vector<uint8_t> WriteMessage(const GlueMessage& message, const RecordText& text, const PFileNode& block) {
    for (const RefHandle<PFileNode>& node : block.Children()) {
        // Starts anew for each node, as the fields may stand in any order in the text. An empty
        // name marks the end of the message's fields. An unknown name is reported, but the message
        // is still written.
        FieldNames names(message);
        std::string name = names.Next();
        while (!name.empty() && !node->ValueIs(name.c_str()))
            name = names.Next();
        if (name.empty()) node->ReportError("\"%s\" has no meaning here", node->GetString());
    }
    const auto write = [&](PackCursor& cursor) {
        // A copy, since PackUInt32 takes a variable that it could also unpack into.
        uint32_t id = message.id;
        FieldReader reader(message, text, block);
        if (!PackUInt32(cursor, id) || !message.call.pass(cursor, reader)) block.ReportError("this cannot be sent");
    };
    // Made without bytes, this cursor only counts. Both passes read the same text, so the second
    // needs just the room that the first has measured.
    PackCursor measured;
    write(measured);
    std::vector<uint8_t> bytes(static_cast<size_t>(measured.Position()));
    PackCursor cursor = PackCursor::ToPack(bytes);
    write(cursor);
    return bytes;
}

void PrintMessage(const GlueMessageTable& table, std::span<const uint8_t> bytes) {
    PackCursor cursor = PackCursor::ToUnPack(bytes);
    uint32_t id = 0;
    // Too few bytes for a number are treated like an unknown number.
    const GlueMessage* const message = PackUInt32(cursor, id) ? table.Find(id) : nullptr;
    PFileNode document;
    PFileNode& block = *document.NewChild();
    block.SetHex32(id);
    PString remark;
    remark.Format(" %u bytes", static_cast<uint32_t>(bytes.size()));
    if (message) {
        FieldPrinter printer(*message, block);
        // Fields read before a failure are already in the block and are printed with it.
        const bool isWhole = message->call.pass(cursor, printer);
        const auto place = static_cast<uint32_t>(cursor.Position());
        // Counted from 1: if the cursor stopped after 12 bytes, the 13th is named. The message's
        // number is included, as the same cursor read it.
        if (!isWhole) remark.AppendFormat(", damaged from the %u. on", place + 1);
        if (isWhole && cursor.Remaining() > 0) remark.AppendFormat(", of which nobody reads the last after %u", place);
    } else {
        remark.AppendFormat("; nobody knows this message");
    }
    block.AddComment(remark);
    std::printf("%s\n", RecordPrinter::ToText(document).c_str());
}
