#include "online/LogFileSink.h"

#include <cstring>
#include <utility>

#include "online/HighResClock.h"
#include "online/TextTools.h"
#include "platform/Text.h"

namespace online {

LogFileSink::LogFileSink(bool inCurrentDirectory, TimeStamps timeStamps) : timeStamps(timeStamps) {
    const PSString program = inCurrentDirectory ? ExecutableFileName() : ExecutablePath();
    path = PSString(StripExtension(program));
    const uint32_t number = instance.Acquire();
    if (number != 1) path.AppendFormat("_%u", number);
    path.Append(".log");
    static_cast<void>(platform::DeleteFile(path.CString()));
}

int LogFileSink::Write(uint32_t, uint32_t, const char* text) {
    if (std::exchange(isOpenPending, false)) Open(path);
    if (!file.IsOpen()) return 0;
    // In one piece, so that a program that is ended here leaves whole lines.
    const PSString line = timeStamps == TimeStamps::On ? PSString::Format("%0.3lf: %s", CurrentTime(), text) : text;
    return file.Write(line.CString(), line.Length()) == line.Length();
}

void LogFileSink::Flush() {
    if (file.IsOpen()) static_cast<void>(file.Flush());
}

bool LogFileSink::SetPath(const PSString& newPath) {
    if (!isOpenPending) return Open(newPath);
    path = newPath;
    return true;
}

bool LogFileSink::Open(const PSString& newPath) {
    if (newPath.IsEmpty()) return false;
    if (file.IsOpen()) {
        if (platform::CompareNoCase(path.CString(), newPath.CString()) == 0) return true;
        file.Close();
        instance.Release();
    }
    const platform::FileMode mode{platform::Access::ReadWrite, platform::Sharing::All,
                                  platform::Creation::CreateAlways};
    const bool isOpen = file.Open(newPath.CString(), mode);
    path = isOpen ? newPath : PSString();
    return isOpen;
}

}  // namespace online
