/*
 * Lays out requests behind their envelope and cuts messages out of received datagrams.
 */
#include "talkclient/TalkMessages.h"

namespace online {

void TalkRequest::Serialize(OrvelleArchive& archive) {
    TalkKind form = kind;
    archive.Fields(id, kind, form);
    if (kind == TalkKind::Extended) {
        archive.Fields(value, text);
    } else {
        // Two empty texts stand where the extended form has its number and text, so the payload
        // stays the sixth field.
        PSWideString none;
        archive.Fields(none, none);
    }
    archive.Fields(payload);
}

bool WriteDatagram(OrvelleArchive& archive, TalkRequest& request) {
    TalkEnvelope envelope{TalkType::Request, request.kind};
    archive.Write(envelope);
    request.Serialize(archive);
    const uint32_t end = archive.Position();
    // The length is known once the request is written, so the envelope is written twice: with
    // `end` at 100, it says 68.
    envelope.length = end - TalkEnvelope::Size;
    archive.SetPosition(0);
    archive.Fields(envelope);
    archive.SetPosition(end);
    return !archive.HasFailed();
}

bool ReadEnvelope(const SmartBuffer& datagram, TalkEnvelope& envelope, SmartBuffer& message) {
    OrvelleArchive archive(true);
    // Bytes beyond the stated length are cut off, not refused.
    if (!archive.Read(envelope, datagram) || envelope.length > archive.Remaining()) return false;
    message = datagram.Slice(TalkEnvelope::Size, envelope.length);
    return true;
}

}  // namespace online
