/*
 * Finds the handler for a game message by its id, runs it and reports what went wrong. The rows
 * come from the linked list that other files' GlueMessageRows form, and are gathered once, when a
 * table is made.
 */
#include "client/glue/messages/GlueMessageTable.h"

#include "client/services/CrashReporter.h"
#include "platform/Require.h"

GlueMessageTable::GlueMessageTable() {
    for (const GlueMessageRows* rows = GlueMessageRows::Newest(); rows; rows = rows->next) {
        for (const GlueMessage& message : rows->messages) {
            // An id may have one row only, in whatever file it stands.
            platform::Require(messages.Insert(message.id, &message), "two rows handle one game message");
            messages.GrowIfCrowded();
        }
    }
}

bool GlueMessageTable::Handle(uint32_t id, GlueMessageRouter& router, NetBlob& blob) {
    const GlueMessage* const message = Find(id);
    PackCursor cursor = PackCursor::ToUnPack(blob.GetData());
    uint32_t sameId = 0;
    using enum GlueOutcome;
    // Counted before the handler runs: if it goes from 1 to 2, somebody has kept the message, and
    // a handler without effect is then no failure.
    const int32_t owners = blob.References();
    const GlueOutcome outcome = !message                     ? Unknown
                                : PackUInt32(cursor, sameId) ? message->call.handle(router, blob, cursor)
                                                             : Damaged;
    const bool isWaiting = blob.References() > owners;  // for its object, and comes back
    if (outcome != Handled && !isWaiting) Report(id, blob, outcome);
    // An unknown id counts as dealt with; damage or no effect does not.
    return outcome == Handled || outcome == Unknown;
}

void GlueMessageTable::Report(uint32_t id, const NetBlob& blob, GlueOutcome why) {
    // The outcome's value picks the text, so the order must follow GlueOutcome.
    constexpr const char* Reasons[] = {"", "it had no effect", "it is damaged", "nobody handles it"};
    constexpr uint32_t MostUnknown = 100;  // whoever sends makes up the ids
    // Tested before the set grows, so made-up ids cannot fill it without end.
    if (!Find(id) && unknown >= MostUnknown) return;
    // Each reason is told once for each id.
    if (!reported.emplace(why, id).second) return;
    if (!Find(id)) unknown++;
    CrashReporter::DebugPrint("Game message 0x%x (%u bytes): %s", id, static_cast<uint32_t>(blob.GetData().size()),
                              Reasons[static_cast<size_t>(why)]);
}
