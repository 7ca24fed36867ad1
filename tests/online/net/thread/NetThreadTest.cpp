// The connection as its owner uses it: over a socket, on a thread of its own.

#include "online/net/Net.h"
#include "standin/online/OnlineServer.h"
#include "tests/online/Folder.h"

using namespace online;

namespace {

using NetThreadTest = Folder;  // the thread keeps a log

TEST_F(NetThreadTest, TalksToARealSocket) {
    auto socket = std::make_unique<platform::UdpSocket>();
    ASSERT_TRUE(socket->Open() && socket->Bind({platform::LocalHost, 0}));
    const uint16_t port = socket->Port();
    standin::OnlineServer server(1, std::move(socket));
    NetQueues queues;
    Net net(queues, {});
    ConnectParameters parameters;
    parameters.server = PSString::Format("127.0.0.1:%d", port);
    ASSERT_TRUE(parameters.loginData.Resize(20));
    ASSERT_TRUE(net.Connect(parameters).IsNull());
    ASSERT_TRUE(net.Start());
    int answers = 0;
    for (double now = 1; answers < 100; now += 0.001) {
        server.Turn(now);
        ThreadMessage message;
        while (queues.toOwner.Pop(message)) {
            const auto* const event = std::get_if<NetworkEvent>(&message);
            const bool isIn = event && event->kind == NetEventKind::LoggedIn;
            answers += std::holds_alternative<Ref<NetBlob>>(message);
            if (!isIn && !std::holds_alternative<Ref<NetBlob>>(message)) continue;
            const Ref blob(new NetBlob);
            blob->recipient = Net::CurrentServer;
            queues.toThread.Push(blob);
            net.Wake();
        }
        platform::YieldThread();
    }
    net.SetStopRequested(true);
    EXPECT_TRUE(net.Wait());
}

}  // namespace
