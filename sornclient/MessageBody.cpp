/*
 * Builds a body's fields from its row in the table and moves them to or from an archive. The
 * constructor makes a variant for each field type, and Serialize visits them in that order with
 * the SerializeField that fits. SerializeInterface puts the class id in front; when reading, it
 * has the ClassRegistry make the body for that id before the fields are read.
 */
#include "sornclient/MessageBody.h"

#include "sornclient/ClassRegistry.h"

namespace online {

namespace {

template <class Type>
void SerializeField(OrvelleArchive& archive, Type& field) {
    archive.Fields(field);
}

// A list is as long as the bytes that are left allow, whatever its count claims. Worlds that cannot be read to the end
// are none at all.
template <class Element>
void SerializeField(OrvelleArchive& archive, std::vector<Element>& list) {
    constexpr bool HasWorlds = std::is_same_v<Element, WorldEntry>;
    // A world takes at least 6 bytes: 4 for its value and one for the length of each of its two
    // texts. With 59 bytes left a count of 9 passes and 10 fails, before any memory is taken for
    // the list.
    constexpr uint32_t SmallestElement = HasWorlds ? 6 : 1;
    auto count = static_cast<uint32_t>(list.size());
    archive.SerializeCompact(count);
    if (!archive.IsWriting()) {
        if (archive.HasFailed() || count > archive.Remaining() / SmallestElement) return archive.Fail();
        list.assign(count, {});
    }
    for (Element& each : list)
        archive.Fields(each);
    if (HasWorlds && archive.HasFailed()) list.clear();
}

void SerializeField(OrvelleArchive& archive, std::optional<RecordSet>& set) {
    bool isThere = set.has_value();
    archive.Fields(isThere);
    if (archive.HasFailed()) return;
    // When writing, the mark follows the set; when reading, the set follows the mark.
    if (!archive.IsWriting()) set = isThere ? std::optional(RecordSet()) : std::nullopt;
    if (set) set->Serialize(archive);
}

}  // namespace

MessageBody::MessageBody(const BodyKind& bodysKind) : kind(bodysKind) {
    // Serialize uses the same index for `fields` and kind.fields, so a None may only stand behind
    // the types in use.
    for (const FieldType type : kind.fields)
        if (type != FieldType::None) fields.push_back(MakeField(type));
}

MessageBody::Field MessageBody::MakeField(FieldType type) {
    switch (type) {
        case FieldType::Text:
        case FieldType::Tail: return PSString();
        case FieldType::Wide: return PSWideString();
        case FieldType::Worlds: return Worlds();
        case FieldType::Texts: return Texts();
        case FieldType::Records: return RecordSet();
        case FieldType::MaybeRecords: return std::optional<RecordSet>();
        default: return 0;
    }
}

void MessageBody::Serialize(OrvelleArchive& archive) {
    for (size_t i = 0; i < fields.size(); i++) {
        // If no byte is left, a Tail keeps its empty text and the body still counts as read. This
        // works only while the body is the last thing in its envelope.
        const bool mayBeMissing = kind.fields[i] == FieldType::Tail && !archive.IsWriting();
        if (mayBeMissing && archive.Remaining() == 0) return;
        std::visit([&archive](auto& field) { SerializeField(archive, field); }, fields[i]);
    }
}

void SerializeInterface(OrvelleArchive& archive, Ref<MessageBody>& body) {
    bool isThere = static_cast<bool>(body);
    archive.Fields(isThere);
    if (archive.HasFailed()) return;
    InterfaceId classId = body ? body->GetClassId() : InterfaceId();
    if (isThere) SerializeId(archive, classId);
    if (archive.IsWriting()) {
        if (body) body->Serialize(archive);
        return;
    }
    Ref<MessageBody> read;
    if (isThere && !archive.HasFailed() && classId != InterfaceId()) {
        void* made = nullptr;
        // Asking for MessageBody::Id refuses classes that make something else, such as a
        // LoginMessage, and makes the cast below valid.
        if (Failed(GetClassRegistry().CreateInstance(classId, nullptr, MessageBody::Id, &made))) return archive.Fail();
        read = Ref(static_cast<MessageBody*>(made));
        read->Serialize(archive);
    }
    // Replaced only after a complete read; a failure leaves the caller's body as it was.
    if (!archive.HasFailed()) body = read;
}

}  // namespace online
