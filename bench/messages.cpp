// What the server says of the objects around the player, read and handed on to receivers that do nothing, beside
// protobuf with the same fields.

#include "bench/Bench.h"
#include "bench/records.pb.h"
#include "client/glue/messages/GlueMessageHeader.h"
#include "client/glue/messages/GlueMessageTable.h"
#include "client/glue/messages/NameIdListRecord.h"
#include "client/qualities/Qualities.h"
#include "client/qualities/appearance/CharacterSet.h"
#include "client/qualities/motion/BehaviorParams.h"
#include "client/qualities/motion/PositionUpdate.h"

namespace {

// 100 rounds over the thousand recorded messages make the 100,000 of the heading.
constexpr uint32_t Rounds = 100;

using Bytes = std::vector<uint8_t>;
// The same index in both lists is the same message, once in each encoding.
struct Recorded {
    std::vector<Bytes> ours;
    std::vector<std::string> peers;
};

// GLUE_FIELDS applies the macro to its field types, so each gets an override. Keep makes the
// compiler treat the field as used; otherwise it could leave out the reading that is to be
// measured.
class Nobody final : public GlueFieldVisitor {
public:
#define FIELD(Type)                    \
    void Visit(Type& field) override { \
        bench::Keep(&field);           \
    }
    GLUE_FIELDS(FIELD)
#undef FIELD
};

// The id goes in first, as readOurs takes it out first. A message must fit into the 1000 bytes;
// afterwards they are cut to what the cursor has written.
template <class... Fields>
Bytes Pack(uint32_t id, Fields&&... fields) {
    Bytes bytes(1000);
    PackCursor cursor = PackCursor::ToPack(bytes);
    PackFields(cursor, id, fields...);
    bytes.resize(static_cast<size_t>(cursor.Position()));
    return bytes;
}

void Set(peer::Vector* to, const Vector& from) {
    to->set_x(from.x);
    to->set_y(from.y);
    to->set_z(from.z);
}

// A thousand messages of a busy minute: half of them say where things are.
Recorded Record() {
    Recorded recorded;
    // The last digit of i chooses the kind: 0 and 5 are motions, 1 to 3 a number, a name and an
    // effect, and the other five are position updates. That makes 500 updates, 200 motions and 100
    // of each of the rest.
    for (uint32_t i = 0; i < 1000; i++) {
        // The messages go round 40 objects. The sequence is i itself, which stays below 1000 and
        // so fits into 16 bits.
        GlueMessageHeader header{static_cast<InstanceID>(0x100000000 + i % 40), 3, static_cast<uint16_t>(i)};
        peer::Message message;
        message.mutable_header()->set_id(static_cast<uint64_t>(header.id));
        message.mutable_header()->set_instance_stamp(header.instanceStamp);
        message.mutable_header()->set_update_sequence(header.updateSequence);
        uint32_t property = 200 + i % 50;
        Bytes ours;
        switch (i % 10) {
            default: {
                PositionUpdate update;
                update.time = 2400 + i * 0.06;
                update.cellId = 0x0F0F0021;
                update.origin = {static_cast<float>(i % 24), 8, 33};
                update.facing = 0x40808080;
                update.flags = PositionUpdate::Moves;
                update.positionStamp = header.updateSequence;
                update.velocity = {1, 2, 0};
                ours = Pack(0x10086, header, update);
                // The peer's fields are copied from the update just packed, so that the two
                // encodings cannot drift apart when a value here is changed. The other cases do
                // likewise.
                peer::Update& same = *message.mutable_update();
                same.set_time(update.time);
                same.set_cell(update.cellId);
                Set(same.mutable_origin(), update.origin);
                same.set_facing(update.facing);
                same.set_flags(update.flags);
                same.set_position_stamp(update.positionStamp);
                Set(same.mutable_velocity(), update.velocity);
                break;
            }
            case 0:
            case 5: {
                BehaviorParams motion(0x40000002);
                motion.speed = 0.9f;
                ours = Pack(0x1007F, header, motion);
                message.mutable_motion()->set_motion(motion.motion);
                message.mutable_motion()->set_speed(motion.speed);
                break;
            }
            case 1: {
                int32_t value = static_cast<int32_t>(i);
                ours = Pack(0x1006A, header, property, value);
                message.mutable_property()->set_id(property);
                message.mutable_property()->set_whole(value);
                break;
            }
            case 2: {
                StringInfo name;
                name.SetRaw(1234567 + i, 0x25000004);
                ours = Pack(0x100BD, header, property, name);
                message.mutable_property()->set_id(property);
                message.mutable_property()->mutable_info()->set_token(name.GetToken());
                message.mutable_property()->mutable_info()->set_table(name.GetTable());
                break;
            }
            case 3: {
                uint32_t effect = i % 7;
                float intensity = 0.5f;
                ours = Pack(0x100A0, header, effect, intensity);
                message.mutable_effect()->set_id(effect);
                message.mutable_effect()->set_intensity(intensity);
                break;
            }
        }
        recorded.ours.push_back(std::move(ours));
        recorded.peers.push_back(message.SerializeAsString());
    }
    return recorded;
}

// What the table and Nobody do for our messages: branch on the kind and touch the part that is
// set. A message with no part set stops the program.
void HandOn(const peer::Message& message) {
    switch (message.what_case()) {
        case peer::Message::kProperty: bench::Keep(&message.property()); break;
        case peer::Message::kUpdate: bench::Keep(&message.update()); break;
        case peer::Message::kMotion: bench::Keep(&message.motion()); break;
        case peer::Message::kEffect: bench::Keep(&message.effect()); break;
        default: std::abort();
    }
}

}  // namespace

int main() {
    const Recorded recorded = Record();
    const GlueMessageTable table;
    Nobody nobody;
    // Reads the id, finds the message for it, and lets its call unpack the fields and pass them to
    // nobody. An unknown id or a failed unpacking aborts, since messages skipped half way would
    // make the time look better than it is.
    const auto readOurs = [&] {
        for (const Bytes& bytes : recorded.ours) {
            PackCursor cursor = PackCursor::ToUnPack(bytes);
            uint32_t id = 0;
            PackUInt32(cursor, id);
            const GlueMessage* const message = table.Find(id);
            if (!message || !message->call.pass(cursor, nobody)) std::abort();
        }
    };
    // The function returned holds read by reference only. The temporary given to it below lives
    // until Compare has returned, but the result must not be kept longer than that.
    const auto repeat = [](auto&& read) {
        return [&] {
            for (uint32_t round = 0; round < Rounds; round++)
                read();
        };
    };
    peer::Message message;  // keeps its memory
    bench::Compare("100,000 messages about objects", repeat(readOurs), repeat([&] {
                       for (const std::string& bytes : recorded.peers) {
                           // Parsing clears the message first, so one object can serve for all of
                           // them, and nothing of the last message shows through.
                           if (!message.ParseFromString(bytes)) std::abort();
                           HandOn(message);
                       }
                   }));
    // One more pass over the thousand, measured once and not as a median.
    std::printf("    a thousand of them take %.3f ms\n", bench::Seconds(readOurs) * 1e3);
    google::protobuf::ShutdownProtobufLibrary();
}
