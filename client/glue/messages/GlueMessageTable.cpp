#include "client/glue/messages/GlueMessageTable.h"

#include "client/services/CrashReporter.h"
#include "platform/Require.h"

GlueMessageTable::GlueMessageTable() {
    for (const GlueMessageRows* rows = GlueMessageRows::Newest(); rows; rows = rows->next) {
        for (const GlueMessage& message : rows->messages) {
            platform::Require(handlers.Insert(message.id, message.handle), "two rows handle one game message");
            handlers.GrowIfCrowded();
        }
    }
}

bool GlueMessageTable::Handle(uint32_t id, GlueMessageRouter& router, NetBlob& blob) {
    const GlueMessage::Handler* const handler = handlers.Find(id);
    PackCursor cursor = PackCursor::ToUnPack(blob.GetData());
    uint32_t sameId = 0;
    const bool isHandled = !handler || (PackUInt32(cursor, sameId) && (*handler)(router, blob, cursor));
    constexpr uint32_t MostReported = 100;  // whoever sends makes up the ids
    if ((!handler || !isHandled) && reported.Count() < MostReported && reported.Insert(id, true)) {
        CrashReporter::DebugPrint("Game message 0x%x (%u bytes): %s", id, static_cast<uint32_t>(blob.GetData().size()),
                                  handler ? "it does not fit, or had no effect" : "nobody handles it");
    }
    return isHandled;
}
