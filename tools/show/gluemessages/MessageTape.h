#pragma once

// What a server says, and when, as a text that a person can edit. Messages stand there in their order, with their
// fields as MessageFields.h tells them; between them time passes:
//
//     0x10058 [ id [ 7 ] visual [ parent [ guard.vd ] ] physics [ instance_stamp [ 1 ] ] ]
//     wait [ 1.5 ]                                     # seconds
//     in_order [ 0x1006A [ header [ id [ 7 ] instance_stamp [ 1 ] update_sequence [ 4 ] ] ... ] ]   # among those about the object
//     to_player [ 3 [ 0x100C6 [ kind [ 1 ] text [ "Hello" ] ] ] ]                                   # the third that he gets

#include "client/glue/messages/GlueMessageTable.h"
#include "tools/datamaker/RecordText.h"

struct TapedMessage {
    double pause = 0;   // before it, in seconds
    uint32_t kind = 0;  // the upper half of the message's id: how it is put in order
    std::vector<uint8_t> data;
};

// What makes no sense is told in the document.
std::vector<TapedMessage> ReadMessageTape(const PFileNode& document, const RecordText& text);
