/*
 * Packs one entry of the media variant behind the number of its kind, and gathers the data ids it
 * refers to.
 */
#include "client/ui/layout/UIMedia.h"

#include <utility>

namespace {

// Tries the kinds in turn and stops at the first match. A packed 3 arrives as 2 and makes a
// UIMediaImage; a packed 0 wraps round to the largest size_t and matches none.
template <size_t... Kinds>
bool Choose(UIMediaKinds& media, size_t kind, std::index_sequence<Kinds...>) {
    return ((kind == Kinds && (media.emplace<Kinds>(), true)) || ...);
}

}  // namespace

// The number stands there twice.
bool UIMedia::Serialize(PackCursor& cursor) {
    auto kind = static_cast<uint32_t>(index()) + 1, again = kind;
    if (!PackFields(cursor, kind, again)) return false;
    if (cursor.IsUnPacking() &&
        (kind != again ||
         !Choose(*this, size_t{kind} - 1, std::make_index_sequence<std::variant_size_v<UIMediaKinds>>())))
        return false;
    return std::visit([&](auto& media) { return media.Serialize(cursor); }, static_cast<UIMediaKinds&>(*this));
}

void UIMedia::CollectDataIDs(QualifiedDataIDSet& out) const {
    // Goes by field names, so a kind with an image, sound or frames needs no entry here.
    const auto collect = [&out](const auto& media) {
        if constexpr (requires { media.image; }) out.Add(media.image);
        if constexpr (requires { media.sound; }) out.Add(media.sound);
        if constexpr (requires { media.frames; }) {
            for (const DataID each : media.frames)
                out.Add(each);
        }
    };
    std::visit(collect, static_cast<const UIMediaKinds&>(*this));
}
