/*
 * Writes and reads the chat's datagrams. ChatWriter and ChatReader mirror each other: both pad
 * numbers to multiples of their size, counted from the start of their own bytes, and both pack the
 * counts of texts in the same way. A message is built by itself and then put behind the envelope's
 * words; reading takes the envelope first and then opens a second reader on the message. A change
 * to one side needs the same change on the other.
 */
#include "standin/chat/ChatWire.h"

namespace standin {

namespace {

constexpr uint32_t Notice = 1, Request = 3, Answer = 5;

class ChatReader {
public:
    explicit ChatReader(std::span<const uint8_t> bytes) : reader(bytes), size(bytes.size()) {}

    template <class T>
    T Take() {
        // Skips the padding before a number. At offset 5, a number of four bytes needs -5 % 4 = 3
        // more, so it is read at 8; at offset 8 it needs none. This works in unsigned arithmetic
        // because the sizes are powers of two.
        reader.TakeBytes(-(size - reader.Left()) % sizeof(T));
        return reader.Take<T>();
    }
    std::u16string TakeText() {
        uint32_t count = Take<uint8_t>();
        // The top bits of the first byte tell how long the count is: below 0x80 it is the count
        // itself, from 0x80 on a second byte follows, from 0xC0 on two more bytes after that. So
        // 0x81 0x2C gives 1 << 8 | 0x2C = 300.
        if (count >= 0x80) {
            const bool isLong = count >= 0xC0;
            count = (count & 0x3F) << 8 | Take<uint8_t>();
            if (isLong) count = count << 16 | Take<uint16_t>();
        }
        // The units follow the count without padding, so they are taken as bytes and joined, low
        // byte first.
        const std::span<const uint8_t> units = reader.TakeBytes(size_t{count} * 2);
        std::u16string text;
        for (size_t i = 0; i < units.size(); i += 2)
            text += static_cast<char16_t>(units[i] | units[i + 1] << 8);
        return text;
    }
    std::span<const uint8_t> TakeBlock() {
        const auto length = Take<uint32_t>();
        return reader.TakeBytes(length);
    }
    bool HasFailed() const { return reader.HasFailed(); }

private:
    Reader reader;
    // The full length, from which Take works out how far it has read.
    const size_t size;
};

class ChatWriter {
public:
    template <class T>
    ChatWriter& Put(T value) {
        // Pads with zeros, which ChatReader::Take skips.
        while (writer.bytes.size() % sizeof(T) != 0)
            writer.Put(uint8_t{0});
        writer.Put(value);
        return *this;
    }
    ChatWriter& PutText(const std::u16string& text) {
        const auto count = static_cast<uint32_t>(text.size());
        if (count < 0x80) {
            Put(static_cast<uint8_t>(count));
        } else if (count < 0x4000) {
            // A count of 300 becomes 0x81 0x2C: the upper bits beside the mark, then the lower
            // eight.
            Put(static_cast<uint8_t>(0x80 | count >> 8)).Put(static_cast<uint8_t>(count));
        } else {
            Put(static_cast<uint8_t>(0xC0 | count >> 24)).Put(static_cast<uint8_t>(count >> 16));
            Put(static_cast<uint16_t>(count));
        }
        // Goes to the plain writer, as the units get no padding: after a count of one byte they
        // begin at an odd place.
        for (const char16_t unit : text)
            writer.Put(unit);
        return *this;
    }
    ChatWriter& PutBlock(std::span<const uint8_t> block) {
        Put(static_cast<uint32_t>(block.size()));
        writer.PutBytes(block);
        return *this;
    }
    Bytes InEnvelope(uint32_t type, uint32_t kind) const {
        Writer out;
        // With the length behind them these are eight words, 32 bytes, so what is aligned within
        // the message is aligned in the datagram, too.
        for (const uint32_t word : {type, kind, 1u, 0u, 0u, 0u, 0u})
            out.Put(word);
        return out.Put(static_cast<uint32_t>(writer.bytes.size())).PutBytes(writer.bytes).bytes;
    }

private:
    Writer writer;
};

constexpr int WordsOfEnvelope = 7;  // the first one is the type

}  // namespace

ChatRequest MakeEnter(uint32_t id, int32_t room, const std::u16string& name) {
    Writer block;
    block.Put(room);
    for (const char16_t unit : name)
        block.Put(unit);
    return {.id = id, .kind = ChatRequest::Enter, .block = std::move(block.bytes)};
}

Bytes Write(const ChatRequest& request) {
    ChatWriter message;
    message.Put(request.id).Put(request.kind).Put(request.kind);
    if (request.kind == ChatRequest::Say) {
        message.Put(request.number).PutText(request.text);
    } else {
        // Two empty texts keep the form of this kind; Read skips the first and takes the second as
        // the text.
        message.PutText({}).PutText({});
    }
    return message.PutBlock(request.block).InEnvelope(Request, request.kind);
}

bool Read(std::span<const uint8_t> datagram, ChatRequest& request) {
    ChatReader envelope(datagram);
    uint32_t words[WordsOfEnvelope];
    for (uint32_t& each : words)
        each = envelope.Take<uint32_t>();
    // A reader of its own, so that padding counts from the message's start and nothing behind its
    // end is read.
    ChatReader message(envelope.TakeBlock());
    if (envelope.HasFailed() || words[0] != Request) return false;
    request.id = message.Take<uint32_t>();
    request.kind = message.Take<uint32_t>();
    message.Take<uint32_t>();
    if (request.kind == ChatRequest::Say) {
        request.number = message.Take<int32_t>();
    } else {
        message.TakeText();
    }
    request.text = message.TakeText();
    const std::span<const uint8_t> block = message.TakeBlock();
    request.block.assign(block.begin(), block.end());
    // The fields are filled in even when this is false, so a caller must look at the result first.
    // The kind in the envelope has to agree with that in the message.
    return !message.HasFailed() && request.kind == words[1];
}

Bytes WriteAnswer(const ChatRequest& request, uint32_t result) {
    return ChatWriter()
        .Put(request.id)
        .Put(request.kind)
        .Put(request.kind)
        .Put(result)
        .InEnvelope(Answer, request.kind);
}

Bytes WriteNotice(int32_t number, const std::u16string& text1, const std::u16string& text2, const Bytes& block) {
    // The envelope of a notice has kind 1, whatever request led to it.
    return ChatWriter().Put(number).PutText(text1).PutText(text2).PutBlock(block).InEnvelope(Notice, 1);
}

std::u16string SpeakerOf(std::span<const uint8_t> datagram) {
    ChatReader envelope(datagram);
    uint32_t words[WordsOfEnvelope];
    for (uint32_t& each : words)
        each = envelope.Take<uint32_t>();
    ChatReader message(envelope.TakeBlock());
    message.Take<int32_t>();  // the room
    // The type is checked only here: other datagrams are read up to this point and then answer an
    // empty text.
    return words[0] == Notice ? message.TakeText() : std::u16string();
}

}  // namespace standin
