#include "client/glue/messages/GlueMessageTable.h"

#include "client/services/CrashReporter.h"
#include "platform/Require.h"

GlueMessageTable::GlueMessageTable() {
    for (const GlueMessageRows* rows = GlueMessageRows::Newest(); rows; rows = rows->next) {
        for (const GlueMessage& message : rows->messages) {
            platform::Require(messages.Insert(message.id, &message), "two rows handle one game message");
            messages.GrowIfCrowded();
        }
    }
}

bool GlueMessageTable::Handle(uint32_t id, GlueMessageRouter& router, NetBlob& blob) {
    const GlueMessage* const message = Find(id);
    PackCursor cursor = PackCursor::ToUnPack(blob.GetData());
    uint32_t sameId = 0;
    const int32_t owners = blob.References();
    const bool isHandled = !message || (PackUInt32(cursor, sameId) && message->call.handle(router, blob, cursor));
    // It waits for its object, and comes back.
    if (blob.References() > owners) return isHandled;
    constexpr uint32_t MostReported = 100;  // whoever sends makes up the ids
    if ((!message || !isHandled) && reported.Count() < MostReported && reported.Insert(id, true)) {
        CrashReporter::DebugPrint("Game message 0x%x (%u bytes): %s", id, static_cast<uint32_t>(blob.GetData().size()),
                                  message ? "it does not fit, or had no effect" : "nobody handles it");
    }
    return isHandled;
}
