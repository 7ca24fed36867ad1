#pragma once

// What the client does with the server's game messages. Each is one row, in the file of those whom it concerns, and
// nothing else has to learn of it:
//
//     constexpr GlueMessage Messages[] = {
//         {0x100C6, GlueHandler<[](GlueMessageRouter&, uint32_t kind, const StringInfo& text) { ... }>},
//     };
//     const GlueMessageRows textMessages(Messages);
//
// A handler's parameters are the message's fields in their order. A field is packed as PackFields does it, but a bool
// fills a word, and whatever follows a number begins at a multiple of 4. Two parameters take no field: the router, and the
// message itself as a NetBlob&, for whoever keeps it.
//
// A handler that may fail answers a bool: whether the message took effect.

#include <tuple>

#include "client/net/NetBlob.h"
#include "core/HashTable.h"
#include "core/PackFields.h"

class GlueMessageRouter;

struct GlueMessage {
    // The cursor stands behind the id. False when the message is too short, or had no effect.
    using Handler = bool (*)(GlueMessageRouter& router, NetBlob& blob, PackCursor& cursor);

    uint32_t id;
    Handler handle;
};

// Joins the list of all rows, and stays in it as long as the program runs.
class GlueMessageRows {
public:
    explicit GlueMessageRows(std::span<const GlueMessage> all) : messages(all), next(newest) { newest = this; }
    GlueMessageRows(const GlueMessageRows&) = delete;
    GlueMessageRows& operator=(const GlueMessageRows&) = delete;

    const std::span<const GlueMessage> messages;
    const GlueMessageRows* const next;

    static const GlueMessageRows* Newest() { return newest; }

private:
    static constinit inline const GlueMessageRows* newest = nullptr;
};

// The rows by their ids. An id that has two ends the program.
class GlueMessageTable {
public:
    GlueMessageTable();

    // True as well for a message without a row. That one, and one that its handler could do nothing with, stands in the log,
    // once for each id.
    bool Handle(uint32_t id, GlueMessageRouter& router, NetBlob& blob);

private:
    HashTable<uint32_t, GlueMessage::Handler> handlers;
    HashTable<uint32_t, bool> reported;
};

namespace glue_message {

template <class T>
struct Field {
    bool Read(PackCursor& cursor) {
        if constexpr (std::is_same_v<T, bool>) {
            return PackBool32(cursor, value);
        } else {
            if (!PackField(cursor, value)) return false;
            if constexpr (pack_fields::Number<T>) cursor.Align();
            return true;
        }
    }
    T& Get(GlueMessageRouter&, NetBlob&) { return value; }
    T value{};
};
template <>
struct Field<GlueMessageRouter> {
    bool Read(PackCursor&) { return true; }
    GlueMessageRouter& Get(GlueMessageRouter& router, NetBlob&) { return router; }
};
template <>
struct Field<NetBlob> {
    bool Read(PackCursor&) { return true; }
    NetBlob& Get(GlueMessageRouter&, NetBlob& blob) { return blob; }
};

template <auto function, class Result, class... Parameters>
constexpr GlueMessage::Handler Describe(Result (*)(Parameters...)) {
    return [](GlueMessageRouter& router, NetBlob& blob, PackCursor& cursor) {
        std::tuple<Field<std::remove_cvref_t<Parameters>>...> fields;
        return std::apply(
            [&](auto&... each) {
                if (!(each.Read(cursor) && ...)) return false;
                if constexpr (std::is_void_v<Result>) {
                    function(each.Get(router, blob)...);
                    return true;
                } else {
                    return function(each.Get(router, blob)...);
                }
            },
            fields);
    };
}

}  // namespace glue_message

template <auto function>
inline constexpr GlueMessage::Handler GlueHandler = glue_message::Describe<function>(+function);
