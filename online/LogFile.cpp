/*
 * Writes lines into a file that starts over at its size limit. WriteLine takes the lock and passes
 * the finished line to Append, which writes it, advances the offset, and triggers the wrap and the
 * regular time stamps. Both of these write through Append again, so each changes its own state
 * first to keep the recursion finite.
 */
#include "online/LogFile.h"

#include <utility>

#include "online/BuildVersion.h"
#include "online/CalendarTime.h"
#include "online/HighResClock.h"
#include "online/TextTools.h"
#include "platform/Process.h"
#include "platform/Thread.h"

namespace online {

namespace {

constexpr char LineEnd[] = "\r\n";
constexpr std::string_view EndMarker = "@@@ END OF FILE @@@\r\n";
constexpr double StampInterval = 600;  // seconds

#define STARS "//****************************************************************************************\r\n"
constexpr char Header[] = STARS
    "// Filename: %s\r\n"
    "// Description: %s\r\n"
    "// Version: %s\r\n"
    "// Process ID: %u (0x%x)\tThread ID: %u (0x%x)\r\n"
    "// Log Creation Time: %.24s\r\n"
    "// Current Time - System: %.24s\tGame: %.3lf\r\n"
    "// Times wrapped: %u\tWrites: %u\tBytes Written: %u\r\n" STARS;
#undef STARS

PSString WithLineEnds(PSString text) {
    // Existing line ends are reduced to "\n" first. Otherwise "\r\n" would become "\r\r\n".
    text.ReplaceAll(LineEnd, "\n");
    text.ReplaceAll("\n", LineEnd);
    return text;
}

}  // namespace

LogFile::LogFile(const PSString& name, const PSString& suffix, const PSString& description, TimeStamps timeStamps,
                 int32_t sizeLimit)
    : name(name),
      path(StripExtension(name)),
      description(WithLineEnds(description)),
      creationTime(LocalTimeText()),
      timeStamps(timeStamps),
      sizeLimit(sizeLimit < 0 ? INT32_MAX : static_cast<uint32_t>(sizeLimit)),
      nextStamp(CurrentTime() + StampInterval) {
    if (!suffix.IsEmpty()) path.AppendFormat("_%s", suffix);
    path.Append(".log");
    Open();
}

bool LogFile::Open() {
    const platform::FileMode mode{platform::Access::ReadWrite, platform::Sharing::Readers,
                                  platform::Creation::CreateAlways};
    if (!file.Open(path.CString(), mode)) return false;
    WriteHeader();
    return true;
}

void LogFile::WriteHeader() {
    const uint32_t process = platform::CurrentProcessId(), thread = platform::CurrentThreadId();
    const PSString header =
        PSString::Format(Header, path, description, GetBuildVersionText(), process, process, thread, thread,
                         creationTime, LocalTimeText(), CurrentTime(), timesWrapped, writes, bytesWritten);
    // A header longer than the limit would wrap as soon as it was written, and each wrap writes a
    // header again. With a header of 500 bytes and a limit of 300, the limit becomes 1000.
    if (header.Length() >= sizeLimit) sizeLimit = static_cast<uint32_t>(2 * header.Length());
    Append(header);
}

bool LogFile::WriteLine(std::string_view text) {
    const Guard guard(lock);
    PSString line;
    if (timeStamps == TimeStamps::On) line.AppendFormat("%.3lf: ", CurrentTime());
    line.Append(text);
    line = WithLineEnds(line);
    if (!line.GetView().ends_with('\n')) line.Append(LineEnd);
    return Append(line);
}

bool LogFile::Append(std::string_view text) {
    // The offset moves past the text but not past the marker, so the next piece overwrites the
    // marker. At offset 1000, a text of 50 bytes writes 71 with the marker, and the next starts at
    // 1050.
    const PSString piece = PSString(text) + EndMarker;
    // On failure the offset stays, and the next line is tried at the same place.
    if (!file.IsOpen() || file.WriteAt(writeOffset, piece.CString(), piece.Length()) != piece.Length()) return false;
    bytesWritten += static_cast<uint32_t>(piece.Length());
    writes++;
    writeOffset += static_cast<uint32_t>(text.size());
    if (writeOffset > sizeLimit) Wrap();
    StampTime();
    return true;
}

void LogFile::Wrap() {
    timesWrapped++;
    // The offset must be 0 before WriteHeader, which puts the header at the current offset. The
    // old value marks where the text of this pass ended, and the file is cut there.
    const uint32_t end = std::exchange(writeOffset, 0);
    WriteHeader();
    // The old marker goes last: at no moment is the file without one.
    static_cast<void>(file.Resize(end));
}

void LogFile::StampTime() {
    const double now = CurrentTime();
    if (now < nextStamp) return;
    // Moved on before the Append below, which calls StampTime again and would otherwise stamp
    // without end.
    nextStamp = now + StampInterval;
    Append(WithLineEnds(PSString::Format("%.3lf: Current system time is %24s", now, LocalTimeText())));
}

void LogFile::Flush() {
    static_cast<void>(file.Flush());
}

void LogFile::SetDescription(const PSString& text) {
    // A line written by another thread may wrap the file and read the description for its header.
    const Guard guard(lock);
    description = WithLineEnds(text);
}

}  // namespace online
