/*
 * Reads and writes the messages between patch client and server, and turns the files they list
 * into paths and addresses. Most Serialize methods serve both directions, so the order of their
 * fields is the format itself. A reply that was read passes its fields through OnCompleted to the
 * component's PatchResponseHandler, which Tell looks up.
 */
#include "mendclient/PatchMessages.h"

#include <algorithm>

#include "online/Counted.h"

namespace online {

// --- files ---

PSWideString PlainPath(const PSWideString& path) {
    // Splits at either slash and drops empty parts and ".", so "/a\./b//" becomes "a/b". A ".."
    // stays, for IsSafe to find.
    const std::u16string_view text = path;
    PSWideString plain;
    for (size_t start = 0, end; start < text.size(); start = end + 1) {
        // In the last part nothing is found, and min turns npos into the text's end; start then
        // lies beyond it and the loop stops.
        end = std::min(text.find_first_of(u"/\\", start), text.size());
        const std::u16string_view part = text.substr(start, end - start);
        if (part.empty() || part == u".") continue;
        if (!plain.IsEmpty()) plain.Append(u"/");
        plain.Append(part);
    }
    return plain;
}

bool PatchFile::IsSafe() const {
    const auto isBad = [](char16_t c) { return c < u' ' || c == u'"'; };
    // The added slashes let ".." match only as a whole part, also at either end: "a/.." is found,
    // "a..b" is not. A name with no parts left gives "//".
    const std::u16string parts = u"/" + std::u16string(PlainPath(Name()).GetView()) + u"/";
    return parts != u"//" && parts.find(u"/../") == parts.npos && std::ranges::none_of(Name().GetView(), isBad);
}

// The server's text may hold parameters; in names these characters are letters.
static PSWideString EscapeName(PSWideString name) {
    // The percent sign must come first, or the ones that the other escapes bring would be escaped
    // again, "#" ending as "%2523".
    static constexpr const char16_t* Escapes[][2] = {{u"%", u"%25"}, {u"#", u"%23"}, {u"?", u"%3F"}};
    for (const auto& [letter, escape] : Escapes)
        name.ReplaceAll(letter, escape);
    return name;
}

// Joins the parts from the last to the first with single slashes and skips empty ones: "host/"
// with "a", "" and "b\c" gives "host/a/b/c". Only parts[2] goes in unescaped.
PSWideString PatchFile::Url(const PSWideString& serverText) const {
    PSWideString url = serverText;
    url.Trim(false, true, u"/");
    for (const PSWideString& part : {parts[2], EscapeName(parts[1]), EscapeName(parts[0])}) {
        PSWideString added = part;
        added.ReplaceAll(u"\\", u"/");
        added.Trim(true, true, u"/");
        if (added.IsEmpty()) continue;
        if (!url.IsEmpty()) url.Append(u"/");
        url.Append(added);
    }
    return url;
}

void PatchFile::Serialize(OrvelleArchive& archive) {
    auto onlyWhenMissing = static_cast<uint8_t>(flag);
    // parts[3] goes before parts[2]; the order is the format's, not the array's.
    archive.Fields(parts[0], parts[1], size, parts[3], parts[2], textA, textB, onlyWhenMissing);
    flag = onlyWhenMissing != 0;
}

// --- messages ---

namespace {

// Calls the component's handler, which answers last for this reply.
template <class Call>
void Tell(IObject& component, Call call) {
    void* handler = nullptr;
    if (Failed(component.QueryInterface(PatchResponseHandler::Id, &handler))) return;
    call(*static_cast<PatchResponseHandler*>(handler));
    component.Release();
}

}  // namespace

void BeginSessionRequest::Serialize(OrvelleArchive& archive) {
    RequestMessage::Serialize(archive);
    // A counted list of names and values follows the product, here with language as its one entry.
    uint32_t properties = 1;
    PSWideString name = u"language";
    archive.Fields(product);
    archive.SerializeCompact(properties);
    archive.Fields(name, language);
}

void BeginSessionResponse::Serialize(OrvelleArchive& archive) {
    RequestMessage::Serialize(archive);
    archive.Fields(result);
    auto count = static_cast<uint32_t>(files.size());
    archive.SerializeCompact(count);
    if (!archive.IsWriting()) {
        // Each file takes at least one byte, so a count above the bytes left cannot be true and is
        // refused before the list grows.
        if (archive.HasFailed() || count > archive.Remaining()) return archive.Fail();
        files.clear();
        for (; count > 0 && !archive.HasFailed(); count--)
            files.emplace_back().Serialize(archive);
    } else {
        for (PatchFile& each : files)
            each.Serialize(archive);
    }
    archive.Fields(serverText);
    // A list that broke off midway is dropped whole, so that the handler gets no part of it.
    if (archive.HasFailed()) files.clear();
}

void BeginSessionResponse::OnCompleted(OperationStatus, IObject& component) {
    Tell(component, [this](auto& handler) { handler.OnBeginSessionResponse(result, serverText, std::move(files)); });
}

void CheckRequest::Serialize(OrvelleArchive& archive) {
    RequestMessage::Serialize(archive);
    auto length = static_cast<uint32_t>(product.Length());
    // Length in characters, then the bare characters: "abc" gives 3 and six bytes. This fits
    // writing only, as product is never filled from the archive.
    archive.Fields(length);
    std::byte* const place = archive.Take(length * sizeof(char16_t));
    if (place) std::memcpy(place, product.CString(), length * sizeof(char16_t));
    uint8_t hasIterations = iterations.Size() > 0;
    archive.Fields(hasIterations);
    if (hasIterations) archive.Fields(iterations);
}

void CheckResponse::Serialize(OrvelleArchive& archive) {
    RequestMessage::Serialize(archive);
    archive.Fields(result, serverText, plan);
}

void CheckResponse::OnCompleted(OperationStatus, IObject& component) {
    Tell(component, [this](auto& handler) { handler.OnCheckResponse(result, serverText, plan); });
}

void RegisterPatchMessages() {
    NetMessage::Register<BeginSessionResponse>();
    NetMessage::Register<CheckResponse>();
}

}  // namespace online
