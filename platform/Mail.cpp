#include "platform/Mail.h"

#include <algorithm>
#include <array>
#include <utility>

#include "platform/Clock.h"
#include "platform/File.h"
#include "platform/Format.h"
#include "platform/Process.h"

namespace platform {

namespace {

// A line break would begin another header line, and a leading dash an option of the mail program.
bool IsPlainLine(const std::string& text) {
    const auto isControl = [](char c) { return static_cast<unsigned char>(c) < ' '; };
    return !text.starts_with('-') && std::none_of(text.begin(), text.end(), isControl);
}

// The exit code; below 0 when there is no such program.
int Run(const char* program, const std::vector<std::string>& arguments, const std::string& input = {}) {
    int exitCode = -1;
    return StartProgram(program, arguments, true, &exitCode, {}, input) ? exitCode : -1;
}

std::string MessageOf(const Mail& mail) {
    return "To: " + mail.to + "\nSubject: " + mail.subject +
           "\nMIME-Version: 1.0\nContent-Type: text/plain; charset=UTF-8"
           "\nContent-Transfer-Encoding: 8bit\n\n" +
           mail.body + "\n";
}

// Answers as mail programs do; below 0 when no folder is named.
int KeepInFolder(const Mail& mail) {
    std::string folder;
    if (!ReadEnvironment("PLATFORM_MAIL", folder) || folder.empty()) return -1;
    const std::string path =
        Format("%s/%lu-%u.eml", folder, static_cast<uint32_t>(CalendarSeconds()), CurrentProcessId());
    return WriteWholeFile(path, MessageOf(mail)) ? 0 : 1;
}

int HandToService(const Mail& mail) {
    const std::string message = MessageOf(mail);
    const std::vector<std::string> arguments{"-t", "-i"};
    const int exitCode = Run("sendmail", arguments, message);
    return exitCode >= 0 ? exitCode : Run("/usr/sbin/sendmail", arguments, message);  // users do not search there
}

int HandToUser(const Mail& mail) {
    return Run("xdg-email", {"--utf8", "--subject", mail.subject, "--body", mail.body, mail.to});
}

}  // namespace

bool SendMail(const Mail& mail, std::string& error) {
    if (mail.to.empty() || !IsPlainLine(mail.to) || !IsPlainLine(mail.subject)) {
        error = "The address or the subject is not valid.";
        return false;
    }
    error = "could not load mapi32.dll";
    std::array ways{KeepInFolder, HandToService, HandToUser};
    if (mail.isShownFirst) std::swap(ways[1], ways[2]);
    for (const auto handOver : ways) {
        const int exitCode = handOver(mail);
        if (exitCode == 0) return true;
        if (exitCode > 0) error = Format("Messaging API error %lu.", exitCode);
    }
    return false;
}

}  // namespace platform
