/*
 * Reads and writes the envelopes through one Serialize each, so the order of the lines is the
 * order of travel in both directions. A request's id goes ahead of its body or result, and the
 * body comes last.
 */
#include "sornclient/Envelopes.h"

#include "online/OrvelleLog.h"

namespace online {

void RequestEnvelope::Serialize(OrvelleArchive& archive) {
    NetMessage::Serialize(archive);
    SerializeId(archive, requestId);
    SerializeId(archive, messageClass);
    SerializeInterface(archive, request);
}

void ResponseEnvelope::Serialize(OrvelleArchive& archive) {
    NetMessage::Serialize(archive);
    SerializeId(archive, requestId);
    SerializeInterface(archive, response);
}

void FailureEnvelope::Serialize(OrvelleArchive& archive) {
    NetMessage::Serialize(archive);
    SerializeId(archive, requestId);
    archive.Fields(result);
}

void ErrorReplyMessage::Serialize(OrvelleArchive& archive) {
    NetMessage::Serialize(archive);
    archive.Fields(result);
}

Result ErrorReplyMessage::Handle(MessageRecipient*, const Delivery&) {
    // Ok, although it brings an error: a failure would make RequestDispatcher::Receive log it
    // again.
    ReportDataError("The log-in service reports the error 0x%08x", result);
    return Ok;
}

}  // namespace online
