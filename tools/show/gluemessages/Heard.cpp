// Shows what the server said, or might say: messages that `show packets` has kept, and such as a text tells by their
// fields (sample/messages/evening.txt).

#include "core/document/PFileParser.h"
#include "tools/show/Verb.h"
#include "tools/show/gluemessages/MessageFields.h"
#include "tools/show/qualities/Delivery.h"
#include "tools/show/qualities/Stage.h"

namespace {

std::vector<uint8_t> FromHex(const PFileNode& block) {
    const std::string digits = block.GetChildString(0).Text();
    // Two digits make a byte, so "1f00" gives 31 and 0. A single digit left at the end is dropped,
    // and a pair that is no hex number becomes 0.
    std::vector<uint8_t> bytes(digits.size() / 2);
    for (size_t i = 0; i < bytes.size(); i++)
        bytes[i] = static_cast<uint8_t>(std::strtoul(digits.substr(2 * i, 2).c_str(), nullptr, 16));
    return bytes;
}

int ShowHeard(Verb::Arguments arguments) {
    if (arguments.size() != 3) return Verb::Misused;
    const Stage stage(arguments[1], arguments[2]);
    PFileNode document;
    if (!stage.IsReady() || !PFileParser().ParseFile(document, arguments[0])) return 1;

    const RecordText text([&](std::string_view name) { return stage.IdOf(name); });
    const GlueMessageTable table;
    for (const RefHandle<PFileNode>& node : document.Children()) {
        uint32_t id = 0;
        // A recording brings its bytes along. Any other node has the message's number as its value
        // and the fields below it.
        if (node->ValueIs("recorded")) {
            PrintMessage(table, FromHex(*node));
        } else if (const GlueMessage* const message = node->GetUInt(id) ? table.Find(id) : nullptr) {
            // Written to bytes and read back from them, so that the output shows what a receiver
            // would unpack.
            PrintMessage(table, WriteMessage(*message, text, *node));
        } else {
            node->ReportError("\"%s\" is no message", node->GetString());
        }
    }
    // Asked only now, because errors do not stop the loop and WriteMessage may report more of them
    // on the nodes.
    return IsSound(document) ? 0 : 1;
}

const Verb heard("heard", "TEXT DATA SOURCES: the game messages of a text or a recording, field by field", ShowHeard);

}  // namespace
