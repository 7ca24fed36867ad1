/*
 * Lets a test read what a component reported as plain words. Connect results and answered requests
 * each end in Host::Note, and WaitFor updates the component until a wanted word appears.
 */
#include "tests/online/component/Host.h"

#include "platform/Clock.h"
#include "platform/Format.h"
#include "tests/support/Patience.h"

using namespace online;

void WorldNames::Serialize(OrvelleArchive& archive) {
    RequestMessage::Serialize(archive);
    auto count = static_cast<uint32_t>(names.size());
    archive.SerializeCompact(count);
    // When reading, a count above the bytes left is refused before resize can allocate for it.
    if (count > archive.Remaining() && !archive.IsWriting()) return archive.Fail();
    names.resize(count);
    for (PSString& each : names)
        archive.Fields(each);
}

void WorldNames::OnCompleted(OperationStatus status, IObject& component) {
    void* found = nullptr;
    ASSERT_EQ(component.QueryInterface(IOEComponent::Id, &found), Ok);
    auto& owner = static_cast<TestComponent&>(*static_cast<IOEComponent*>(found));
    // Number 1 with the single name "Lanthorp" gives "1:Lanthorp"; without names a failure gives
    // "1:failed".
    std::string text = std::to_string(localBlob.first) + ":";
    for (const PSString& each : names)
        text += each.CString();
    owner.host.Note(status == OperationStatus::Finished ? text : text + "failed");
    // Gives back the reference that QueryInterface took.
    owner.Release();
}

ComponentSetup TestComponent::MakeSetup() {
    ComponentSetup setup{TargetId::Endpoint(412), TargetId::Endpoint(411), 0x0E000000, "test", u"testclient", {}};
    EXPECT_TRUE(setup.serverKey.Resize(sizeof(OnlineServerKey)));
    std::ranges::copy(std::as_bytes(std::span(OnlineServerKey)), setup.serverKey.Data());
    return setup;
}

TestComponent::~TestComponent() {
    host.isGone = true;
}

void Host::Results::OnConnectResult(Result result) {
    host.Note(Failed(result) ? platform::Format("%08X", result) : "in");
}

bool Host::WaitFor(const std::string& what) {
    for (const Patience patience; !patience.IsOver();) {
        // The added spaces make only whole words match, so "in" is not found inside another word.
        // Notes stay until Take.
        if ((" " + notes).find(" " + what + " ") != notes.npos) return true;
        if (component) component->Update();
        platform::YieldThread();
    }
    return false;
}
