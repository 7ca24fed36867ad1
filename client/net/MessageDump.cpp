/*
 * Finds the packed name and record inside a message and writes a template with marks in their
 * places. DumpToFile locates both first, then walks the body from front to back, collecting marks
 * and literal stretches for a single write.
 */
#include "client/net/MessageDump.h"

#include <algorithm>
#include <cstring>

#include "platform/File.h"

namespace {

enum Mark : uint32_t { End, Literal, Name, Record, Version = 0x10000 };

void AppendWord(std::string& out, uint32_t word) {
    char bytes[sizeof(word)];
    std::memcpy(bytes, &word, sizeof(word));
    out.append(bytes, sizeof(word));
}

}  // namespace

bool MessageDump::DumpToFile(std::span<const uint8_t> name, std::span<const uint8_t> record,
                             std::span<const uint8_t> message) {
    if (path.IsEmpty()) return true;
    constexpr size_t MessageId = 4;
    struct Run {
        Mark mark;
        std::span<const uint8_t> bytes;
        size_t at;  // the message's size when it is not there
    } runs[] = {{Name, name, 0}, {Record, record, 0}};
    // The first four bytes are neither searched nor written, though the size in the header counts
    // them. The min keeps a shorter message from overrunning.
    const std::span<const uint8_t> body = message.subspan(std::min(MessageId, message.size()));
    size_t left = message.size();
    for (Run& run : runs) {
        const auto found = std::ranges::search(body, run.bytes);
        // The body's size stands for absent: the walk ends before reaching it, so such a run
        // leaves no mark.
        run.at = run.bytes.empty() || found.empty() ? body.size() : static_cast<size_t>(found.begin() - body.begin());
        if (run.at < body.size()) left -= run.bytes.size();
    }

    std::string out;
    AppendWord(out, Version);
    AppendWord(out, static_cast<uint32_t>(left));
    for (size_t at = 0; at < body.size();) {
        const auto here = std::ranges::find(runs, at, &Run::at);
        if (here != std::end(runs)) {
            AppendWord(out, here->mark);
            at += here->bytes.size();
            continue;
        }
        size_t end = body.size();
        // A literal ends at the nearest run ahead. In a body of 96, with 10 bytes of name at 20
        // and 60 of record at 30, literals cover 0 to 20 and 90 to 96.
        for (const Run& run : runs) {
            if (run.at > at) end = std::min(end, run.at);
        }
        AppendWord(out, Literal);
        AppendWord(out, static_cast<uint32_t>(end - at));
        out.append(reinterpret_cast<const char*>(body.data()) + at, end - at);
        at = end;
    }
    AppendWord(out, End);
    return platform::WriteWholeFile(path.Text(), out);
}
