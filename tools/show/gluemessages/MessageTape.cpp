/*
 * Turns the children of a parsed document into timed messages. Waits add up until the next message
 * that the table knows takes the sum, so a wait after the last one is dropped. A node without a
 * known id is reported in the document and skipped, and the time before it passes on to the next
 * message.
 */
#include "tools/show/gluemessages/MessageTape.h"

#include "tools/show/gluemessages/MessageFields.h"

namespace {

enum Kind : uint32_t { ToPlayer = 0x1000000, InOrder = 0x2000000, Plain = 0x3000000 };

}  // namespace

std::vector<TapedMessage> ReadMessageTape(const PFileNode& document, const RecordText& text) {
    const GlueMessageTable table;
    std::vector<TapedMessage> messages;
    double pause = 0;
    for (const RefHandle<PFileNode>& node : document.Children()) {
        if (node->ValueIs("wait")) {
            double seconds = 0;
            text.ReadBelow(*node, seconds);
            pause += seconds;
            continue;
        }
        PFileNode* told = node.Get();
        uint32_t kind = Plain, id = 0, sequence = 0;
        if (node->ValueIs("in_order")) {
            kind = InOrder;
            told = node->GetChild(0);
        } else if (node->ValueIs("to_player")) {
            told = node->GetChild(0);
            if (told && told->GetUInt(sequence)) told = told->GetChild(0);
            // The number goes into the low 16 bits: 3 gives 0x1000003.
            kind = ToPlayer | (sequence & 0xFFFF);
        }
        const GlueMessage* const message = told && told->GetUInt(id) ? table.Find(id) : nullptr;
        if (!message) {
            node->ReportError("\"%s\" is no message", told ? told->GetString() : PString());
            continue;
        }
        messages.push_back({std::exchange(pause, 0), kind, WriteMessage(*message, text, *told)});
    }
    return messages;
}
