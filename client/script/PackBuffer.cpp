#include "client/script/PackBuffer.h"

#include "client/script/OrnContext.h"
#include "client/script/OrnInterpreter.h"
#include "client/script/OrnObjectGraph.h"

bool PackBuffer::AppendObject(OrnObjectTable& objects, OrnHandle object) {
    const std::vector<uint8_t> graph = GraphBytes(objects, object);
    return !graph.empty() && AppendEntry(Object, graph.data(), graph.size());
}

// The null handle has a graph without entries.
bool PackBuffer::LoadObject(OrnObjectTable& objects, PackCursor& cursor, OrnHandle& object) {
    PackCursor ahead = cursor;
    uint32_t count = 0;
    if (PackUInt32(ahead, count) && count == 0) {
        cursor = ahead;
        object = NullHandle;
        return true;
    }
    const OrnHandle loaded = objects.LoadGraph(cursor);
    if (loaded != NullHandle) object = loaded;
    return loaded != NullHandle;
}

bool PackBuffer::TakeObject(OrnObjectTable& objects, OrnHandle& object) {
    PackCursor cursor = First();
    uint32_t type = 0;
    if (!PackUInt32(cursor, type) || type != Object) return false;
    if (!LoadObject(objects, cursor, object)) return false;
    Drop(cursor);
    return true;
}

void PackBuffer::Drop(const PackCursor& cursor) {
    taken += static_cast<size_t>(cursor.Position());
    if (taken > blob.Length() / 2) {
        blob.RemoveFront(taken);
        taken = 0;
    }
}

bool PackBuffer::PushAll(OrnContext& context) const {
    PackCursor cursor = First();
    const auto push = [&]<class T>(T value) { return PackRaw(cursor, value) && context.PushValue(value); };
    while (cursor.Remaining() > 0) {
        uint32_t type = 0;
        if (!PackUInt32(cursor, type)) return false;
        bool isPushed = false;
        switch (type) {
            case Int: isPushed = push(int32_t{}); break;
            case Int64: isPushed = push(int64_t{}); break;
            case Real: isPushed = push(float{}); break;
            case Double: isPushed = push(double{}); break;
            case Object: {
                OrnHandle object = NullHandle;
                isPushed = LoadObject(context.Machine().Objects(), cursor, object) && context.PushHandle(object);
                break;
            }
            default: break;
        }
        if (!isPushed) return false;
    }
    return true;
}

bool PackBuffer::Serialize(PackCursor& cursor) {
    blob.RemoveFront(taken);
    taken = 0;
    return blob.Serialize(cursor);
}
