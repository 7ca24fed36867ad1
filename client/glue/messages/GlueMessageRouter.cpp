#include "client/glue/messages/GlueMessageRouter.h"

void GlueMessageRouter::Pump() {
    received.Clear();
}

bool GlueMessageRouter::DispatchBlob(NetBlob& blob) {
    uint32_t id = 0;
    PackCursor cursor = PackCursor::ToUnPack(blob.GetData());
    (void)PackUInt32(cursor, id);
    return table.Handle(id, *this, blob);
}
