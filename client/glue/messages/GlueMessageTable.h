#pragma once

// What the client does with the server's game messages. Each is one row, in the file of those whom it concerns, and
// nothing else has to learn of it:
//
//     constexpr GlueMessage Messages[] = {
//         {0x100C6, GlueHandler<[](GlueMessageRouter&, uint32_t kind, const StringInfo& text) { ... }>, "kind text"},
//     };
//     const GlueMessageRows textMessages(Messages);
//
// A handler's parameters are the message's fields in their order; behind it they are named, for whoever prints
// messages. A field is packed as PackFields does it, but a bool fills a word, and whatever follows a number begins at a
// multiple of 4. A place or number that is none makes the message a damaged one.
//
// Some parameters take no field: the router; the message itself as a NetBlob&, for whoever keeps it; and all with an
// operation Find, which know whom they want once the fields are read (GlueTargets.h). Such ones may begin with a header
// of their own. They are asked from the last to the first, and the first that finds nobody ends it.
//
// A handler that may fail answers a bool: whether the message took effect.

#include <cmath>
#include <set>
#include <tuple>

#include "client/glue/messages/GlueFields.h"
#include "client/net/NetBlob.h"
#include "core/HashTable.h"
#include "core/Itself.h"
#include "core/PackFields.h"

class GlueMessageRouter;

enum class GlueOutcome : uint8_t { Handled, NoEffect, Damaged, Unknown };

struct GlueCall {
    // The cursor stands behind the id.
    GlueOutcome (*handle)(GlueMessageRouter& router, NetBlob& blob, PackCursor& cursor);
    // Reads or writes the fields without any effect. The visitor sees each after it was read, or fills it before it is
    // written.
    bool (*pass)(PackCursor& cursor, GlueFieldVisitor& visitor);
};

struct GlueMessage {
    uint32_t id;
    GlueCall call;
    const char* fields = "";  // their names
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

    // True as well for a message without a row. That one, and one that is damaged or without effect, stands in the log,
    // once for each id and reason.
    bool Handle(uint32_t id, GlueMessageRouter& router, NetBlob& blob);
    void Report(uint32_t id, const NetBlob& blob, GlueOutcome why);
    // Null when there is no such row.
    const GlueMessage* Find(uint32_t id) const {
        const GlueMessage* const* const message = messages.Find(id);
        return message ? *message : nullptr;
    }

private:
    HashTable<uint32_t, const GlueMessage*> messages;
    std::set<std::pair<GlueOutcome, uint32_t>> reported;
    uint32_t unknown = 0;  // of them
};

namespace glue_message {

template <class T>
bool IsSound(const T& field) {
    if constexpr (std::is_floating_point_v<T>) {
        return std::isfinite(field);
    } else if constexpr (requires { field.frame.origin.IsFinite(); }) {
        return field.frame.origin.IsFinite();
    } else if constexpr (requires { field.IsFinite(); }) {
        return field.IsFinite();
    } else {
        return true;
    }
}

template <class T>
struct Parameter {
    bool Serialize(PackCursor& cursor) {
        if constexpr (std::is_same_v<T, bool>) {
            return PackBool32(cursor, value);
        } else {
            if (!PackField(cursor, value)) return false;
            if constexpr (pack_fields::Number<T>) cursor.Align();
            return IsSound(value);
        }
    }
    void Show(GlueFieldVisitor& visitor) { visitor.Visit(value); }
    bool Find(GlueMessageRouter&, NetBlob&) { return true; }
    T& Get() { return value; }
    T value{};
};

template <class T>
struct FieldlessParameter {
    bool Serialize(PackCursor&) { return true; }
    void Show(GlueFieldVisitor&) {}
    T& Get() { return *value; }
    T* value = nullptr;
};
template <>
struct Parameter<GlueMessageRouter> : FieldlessParameter<GlueMessageRouter> {
    bool Find(GlueMessageRouter& router, NetBlob&) { return (value = &router); }
};
template <>
struct Parameter<NetBlob> : FieldlessParameter<NetBlob> {
    bool Find(GlueMessageRouter&, NetBlob& blob) { return (value = &blob); }
};

template <class T>
requires requires(T& target, GlueMessageRouter& router, NetBlob& blob) {
    target.Find(router, blob);
}
struct Parameter<T> {
    bool Serialize(PackCursor& cursor) {
        if constexpr (requires { value.header; }) return PackField(cursor, value.header);
        return true;
    }
    void Show(GlueFieldVisitor& visitor) {
        if constexpr (requires { value.header; }) visitor.Visit(value.header);
    }
    bool Find(GlueMessageRouter& router, NetBlob& blob) { return value.Find(router, blob); }
    T& Get() { return value; }
    T value;
};

template <class... Parameters>
bool FindAll(GlueMessageRouter&, NetBlob&) {
    return true;
}
template <class First, class... Others>
bool FindAll(GlueMessageRouter& router, NetBlob& blob, First& first, Others&... others) {
    return FindAll(router, blob, others...) && first.Find(router, blob);
}

template <auto function, class Result, class... Types>
constexpr GlueCall Describe(Result (*)(Types...)) {
    using Parameters = std::tuple<Parameter<std::remove_cvref_t<Types>>...>;
    return {[](GlueMessageRouter& router, NetBlob& blob, PackCursor& cursor) {
                Parameters parameters;
                return std::apply(
                    [&](auto&... each) {
                        using enum GlueOutcome;
                        if (!(each.Serialize(cursor) && ...)) return Damaged;
                        if (!FindAll(router, blob, each...)) return NoEffect;
                        if constexpr (std::is_void_v<Result>) {
                            Itself<function>()(each.Get()...);
                            return Handled;
                        } else {
                            return Itself<function>()(each.Get()...) ? Handled : NoEffect;
                        }
                    },
                    parameters);
            },
            [](PackCursor& cursor, GlueFieldVisitor& visitor) {
                const auto pass = [&](auto& parameter) {
                    if (!cursor.IsUnPacking()) parameter.Show(visitor);
                    if (!parameter.Serialize(cursor)) return false;
                    if (cursor.IsUnPacking()) parameter.Show(visitor);
                    return true;
                };
                Parameters parameters;
                return std::apply([&](auto&... each) { return (pass(each) && ...); }, parameters);
            }};
}

}  // namespace glue_message

template <auto function>
inline constexpr GlueCall GlueHandler = glue_message::Describe<function>(+function);
