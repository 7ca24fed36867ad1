// All rows of game messages, each with every field filled.

#include <sstream>

#include "client/glue/messages/GlueMessageRouter.h"
#include "client/glue/messages/NameIdListRecord.h"
#include "client/qualities/Qualities.h"
#include "client/qualities/appearance/CharacterSet.h"
#include "client/qualities/motion/MissileTarget.h"
#include "client/qualities/motion/MovementParameters.h"
#include "client/qualities/motion/PhysicsDesc.h"
#include "client/qualities/motion/PhysicsStory.h"
#include "client/qualities/motion/PositionUpdate.h"
#include "client/script/PackBuffer.h"
#include "core/PackedBytes.h"
#include "tests/support/Records.h"

namespace {

// Tries every row of game messages that is registered, without knowing any of them. The visitor
// fills each field it is shown with a value and counts it; Fill uses it to pack a complete
// message, id first, and the tests read these bytes back whole, cut short or with a bit turned
// over. One function of the row, pass, does both directions, depending on the cursor it gets. A
// new row is therefore tested as soon as it is in the list.
class FieldFiller final : public GlueFieldVisitor {
public:
// GLUE_FIELDS repeats this for each type that a field can have, so a new type gets its override by
// itself, provided that Filler can fill it.
#define FIELD(Type)                    \
    void Visit(Type& field) override { \
        filler.Fill(field), count++;   \
    }
    GLUE_FIELDS(FIELD)
#undef FIELD
    int count = 0;

private:
    Filler filler;
};

template <class Test>
void ForEachMessage(Test test) {
    // The groups of rows form a list that starts with the newest.
    for (const GlueMessageRows* rows = GlueMessageRows::Newest(); rows; rows = rows->next) {
        for (const GlueMessage& message : rows->messages)
            test(message);
    }
}

Bytes Fill(const GlueMessage& message) {
    // 64 KiB are room for the largest message. Fill checks that the cursor has not run past them
    // before it cuts them down.
    Bytes bytes(64 * 1024);
    PackCursor cursor = PackCursor::ToPack(bytes);
    uint32_t id = message.id;
    PackUInt32(cursor, id);
    FieldFiller filler;
    EXPECT_TRUE(message.call.pass(cursor, filler));
    EXPECT_GE(cursor.Remaining(), 0);
    bytes.resize(static_cast<size_t>(cursor.Position()));
    return bytes;
}

TEST(GlueMessageRows, NameEachField) {
    ForEachMessage([](const GlueMessage& message) {
        const Bytes bytes = Fill(message);
        PackCursor cursor = PackCursor::ToUnPack(bytes);
        uint32_t id = 0;
        PackUInt32(cursor, id);
        FieldFiller fields;
        EXPECT_TRUE(message.call.pass(cursor, fields)) << std::hex << message.id;
        // What was packed must be read to the last byte, or the two directions do not agree.
        EXPECT_EQ(cursor.Remaining(), 0) << std::hex << message.id;
        // The names are one string, parted by spaces, and there must be as many as the visitor has
        // seen fields.
        std::istringstream words(message.fields);
        std::string word;
        int names = 0;
        while (words >> word)
            names++;
        EXPECT_EQ(names, fields.count) << std::hex << message.id;
    });
}

// Nobody is there whom they could concern: what is tried here is what they read.
TEST(GlueMessageRows, BearAnyBytes) {
    ReceiverData received;
    GlueMessageRouter router(received);
    ForEachMessage([&](const GlueMessage& message) {
        const Bytes whole = Fill(message);
        const auto dispatch = [&](Bytes bytes) {
            return router.DispatchBlob(*MakeRef<NetBlob>(std::move(bytes), queue_id::Glue));
        };
        // About 100 lengths are tried for each row: one of 250 bytes has a step of 3, and one
        // below 100 bytes is cut at each length.
        const size_t step = 1 + whole.size() / 100;  // the records have tests of their own
        for (size_t size = 4; size < whole.size(); size += step) {
            const bool isHandled = dispatch({whole.begin(), whole.begin() + static_cast<ptrdiff_t>(size)});
            // A message may pass for whole only if fewer than 4 bytes are missing: of 20 bytes, 17
            // may be enough but 16 may not.
            EXPECT_TRUE(!isHandled || size + 4 > whole.size()) << std::hex << message.id << " at " << size;
        }
        // Starts at bit 32, behind the id, so the same row stays in use. With a step of 1 it turns
        // one bit in each byte, with 3 each 22nd bit.
        for (size_t bit = 32; bit < whole.size() * 8; bit += 1 + 7 * step) {
            Bytes damaged = whole;
            damaged[bit / 8] ^= static_cast<uint8_t>(1 << bit % 8);
            // The result does not matter, as a changed value can still be a good one. It only has
            // to come back.
            dispatch(std::move(damaged));
        }
    });
}

TEST(GlueMessageRows, LeadNobodyNowhere) {
    const GlueMessageTable table;
    const auto isRead = [&](float distance) {
        MovementParameters way;
        way.SetArrivalDistance(distance);
        // No id is packed, since pass begins behind it.
        const Bytes bytes = PackToBytes(GlueMessageHeader(), way, 0u);
        PackCursor cursor = PackCursor::ToUnPack(bytes);
        FieldFiller fields;
        return table.Find(0x10083)->call.pass(cursor, fields);
    };
    EXPECT_TRUE(isRead(2));
    EXPECT_FALSE(isRead(-INFINITY)) << "his steps would be no numbers";
}

}  // namespace
