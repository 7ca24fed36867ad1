/*
 * Registers two receivers with a packet controller and checks that each blob reaches the receiver
 * of its own queue, in the order of delivery, and that queue numbers outside 1 to Last are
 * refused.
 */
#include <gtest/gtest.h>

#include "client/net/ClientNet.h"
#include "client/net/PacketController.h"

namespace {

TEST(PacketController, BringsMessagesToTheReceiverOfTheirQueue) {
    ClientNet net;
    PacketController controller(net);
    ReceiverData chat, data;
    ASSERT_TRUE(controller.RegisterReceiver(queue_id::Chat, chat));
    ASSERT_TRUE(controller.RegisterReceiver(queue_id::Data, data));
    EXPECT_FALSE(controller.RegisterReceiver(0, chat));
    EXPECT_FALSE(controller.RegisterReceiver(queue_id::Last + 1, chat));

    // Glue has no receiver here and 65535 lies past the last queue; neither may disturb chat,
    // which yields 1, 5 and then nothing.
    for (const auto& [queue, byte] : std::vector<std::pair<uint16_t, uint8_t>>{
             {queue_id::Chat, 1}, {queue_id::Data, 2}, {queue_id::Glue, 3}, {65535, 4}, {queue_id::Chat, 5}}) {
        controller.Deliver(MakeRef<NetBlob>(std::vector{byte}, queue));
    }
    EXPECT_EQ(chat.TakeFirst()->GetData()[0], 1);
    EXPECT_EQ(chat.TakeFirst()->GetData()[0], 5);
    EXPECT_FALSE(chat.TakeFirst());
    EXPECT_EQ(data.TakeFirst()->GetData()[0], 2);
}

}  // namespace
