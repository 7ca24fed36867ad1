#pragma once

// What a message asks or answers: the fields that its kind has. It travels behind the id of its class, by which the
// other end makes it again.

#include <optional>
#include <variant>
#include <vector>

#include "online/InterfaceObject.h"
#include "online/OrvelleArchive.h"
#include "sornclient/RecordSet.h"

namespace online {

struct WorldEntry {
    PSWideString name;
    PSString text;
    int32_t value = 0;

    void Serialize(OrvelleArchive& archive) { archive.Fields(name, value, text); }
};

class MessageBody final : public InterfaceObject<IObject> {
public:
    static constexpr InterfaceId Id{0xE5F97BF3, 0xA5AA, 0x403D, {0x82, 0xE4, 0xCD, 0x19, 0x9D, 0x32, 0x21, 0x12}};

    explicit MessageBody(const BodyKind& bodysKind);

    const InterfaceId& GetClassId() const { return kind.classId; }
    void Serialize(OrvelleArchive& archive);

    // The field at a place, which is one of the table's for this kind: Get<PSString>(server_info::Ticket)
    template <class Type>
    Type& Get(size_t index) {
        return *std::get_if<Type>(&fields[index]);
    }

private:
    using Worlds = std::vector<WorldEntry>;
    using Texts = std::vector<PSString>;
    using Field = std::variant<int32_t, PSString, PSWideString, Worlds, Texts, RecordSet, std::optional<RecordSet>>;

    static Field MakeField(FieldType type);
    bool HasInterface(const InterfaceId& id) const override { return id == Id || id == kind.interfaceId; }

    const BodyKind& kind;
    std::vector<Field> fields;
};

// A body behind its class id, or a mark that there is none. Reading fails for classes that are no bodies.
void SerializeInterface(OrvelleArchive& archive, Ref<MessageBody>& body);
// Uuid or InterfaceId
template <class SomeId>
void SerializeId(OrvelleArchive& archive, SomeId& id) {
    archive.Fields(id.first, id.second, id.third);
    for (uint8_t& each : id.rest)
        archive.Fields(each);
}

}  // namespace online
