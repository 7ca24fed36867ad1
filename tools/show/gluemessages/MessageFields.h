#pragma once

// Fills the fields of game messages from texts, and prints them, by the names that the client's own rows give them. The
// fields of a message are in the form of tools/datamaker/RecordText.h:
//
//     0x1006A [ header [ id [ 7 ] instance_stamp [ 1 ] ] property [ 3 ] value [ 12 ] ]

#include <sstream>

#include "client/glue/messages/GlueMessageTable.h"
#include "tools/datamaker/RecordText.h"

// One name after the other.
class FieldNames {
public:
    explicit FieldNames(const GlueMessage& message) : names(message.fields) {}
    std::string Next() {
        std::string name;
        names >> name;
        return name;
    }

private:
    std::istringstream names;
};

// The whole message, with its id. What the block says wrong is told there.
std::vector<uint8_t> WriteMessage(const GlueMessage& message, const RecordText& text, const PFileNode& block);

// What a message says, or how much of it makes sense.
void PrintMessage(const GlueMessageTable& table, std::span<const uint8_t> message);
