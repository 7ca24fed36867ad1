// Game messages and the rows that handle them.

#include <gmock/gmock.h>

#include "client/glue/messages/GlueMessageRouter.h"
#include "client/services/ReportFile.h"
#include "core/InstanceID.h"
#include "tests/platform/Sandbox.h"

namespace {

using testing::HasSubstr;
using testing::Not;

// Runs hand-packed messages through a GlueMessageRouter and checks what their handlers receive and
// what the report file says of those that fail. The rows write what they get into heard, and the
// test reads it back once Dispatch has returned. Dispatch goes straight to the router without a
// queue, so its result is the handler's answer or the router's own. Both heard and waiting outlive
// a test, so whoever uses them has to empty them.
struct Heard {
    InstanceID object = InstanceID::Null;
    uint16_t stamp = 0;
    bool isOn = false;
    wpstring text;
    std::vector<uint32_t> numbers;
    const NetBlob* blob = nullptr;
    int count = 0;
};
Heard heard;

RefHandle<NetBlob> waiting;  // for somebody who has yet to come

constexpr GlueMessage HeardRows[] = {
    {7,
     GlueHandler<[](GlueMessageRouter&, NetBlob& blob, InstanceID object, uint16_t stamp, bool isOn,
                    const wpstring& text, const std::vector<uint32_t>& numbers) {
         // The old count is read before the assignment replaces it. The blob is noted without a
         // share, so its address is good for a comparison with null and no more.
         heard = {object, stamp, isOn, text, numbers, &blob, heard.count + 1};
     }>,
     "object stamp is_on text numbers"},
    {8, GlueHandler<[](uint32_t code) { return code == 5; }>, "code"},
    {9, GlueHandler<[](NetBlob& blob) { return waiting = RefHandle<NetBlob>::Share(&blob), false; }>},
};
const GlueMessageRows heardMessages(HeardRows);

class GlueMessages : public Sandbox {
protected:
    template <class... Fields>
    static std::vector<uint8_t> Pack(Fields... fields) {
        // 256 bytes are only room to pack in. They are cut down to the cursor's position, as the
        // length of the blob is itself under test.
        std::vector<uint8_t> bytes(256);
        PackCursor cursor = PackCursor::ToPack(bytes);
        ((PackField(cursor, fields), cursor.Align()), ...);
        bytes.resize(static_cast<size_t>(cursor.Position()));
        return bytes;
    }
    bool Dispatch(std::vector<uint8_t> bytes) {
        const auto blob = MakeRef<NetBlob>(std::move(bytes), queue_id::Glue);
        return router.DispatchBlob(*blob);
    }

    ReceiverData received;
    GlueMessageRouter router{received};
};

TEST_F(GlueMessages, GiveTheirFieldsToTheHandler) {
    heard = {};
    const std::vector<uint8_t> whole = Pack(7u, static_cast<InstanceID>(0x1200000034), uint16_t{9}, 2u,
                                            wpstring(u"oil"), std::vector<uint32_t>{1, 2, 3});
    EXPECT_TRUE(Dispatch(whole));
    EXPECT_EQ(heard.object, static_cast<InstanceID>(0x1200000034));
    EXPECT_EQ(heard.stamp, 9);
    EXPECT_TRUE(heard.isOn);
    EXPECT_EQ(heard.text, u"oil");
    EXPECT_EQ(heard.numbers, (std::vector<uint32_t>{1, 2, 3}));
    EXPECT_NE(heard.blob, nullptr);
    // Each shorter beginning is tried. With fewer than 4 bytes there is not even a whole id, and
    // the answer is true; from 4 on the row is found but its fields are not complete, so it is
    // false.
    for (size_t size = 0; size < whole.size(); size++)
        EXPECT_EQ(Dispatch({whole.begin(), whole.begin() + static_cast<ptrdiff_t>(size)}), size < 4) << size;
    EXPECT_EQ(heard.count, 1) << "what is cut off has no effect";
}

TEST_F(GlueMessages, TellOnceWhatNobodyCouldHandle) {
    ASSERT_TRUE(ReportFile::SetPath(In("log").c_str()));
    EXPECT_TRUE(Dispatch(Pack(8u, 5u)));
    // Everything goes wrong twice, so that a second report of the same fault would show up in the
    // log.
    for (int i = 0; i < 2; i++) {
        EXPECT_TRUE(Dispatch(Pack(0x20099u, 1u)));
        // The handler of row 8 takes only 5, so 6 is read well and then refused. The next message
        // has an id and no field at all.
        EXPECT_FALSE(Dispatch(Pack(8u, 6u)));
        EXPECT_FALSE(Dispatch({8, 0, 0, 0}));
    }
    // This handler also answers false, but it has taken a share of the blob first, and that keeps
    // it out of the log.
    EXPECT_FALSE(Dispatch(Pack(9u)));
    waiting = {};
    ReportFile::SetPath("");
    const std::string log = Contents("log");
    EXPECT_THAT(log, Not(HasSubstr("0x9 "))) << "what waits is no fault";
    for (const char* const line :
         {"0x20099 (8 bytes): nobody", "0x8 (8 bytes): it had no effect", "0x8 (4 bytes): it is damaged"}) {
        EXPECT_THAT(log, HasSubstr(line));
        // The first and the last place are the same only if the line is there once.
        EXPECT_EQ(log.find(line), log.rfind(line)) << line;
    }
}

}  // namespace
