/*
 * Writes text to the error output, cutting out its colour sequences unless that output is a
 * terminal.
 */
#include "launcher/app/agent/ConsolePrinter.h"

#include <cstdio>

#include "platform/Terminal.h"

namespace launcher {

std::string WithoutColors(std::string_view text) {
    std::string plain;
    for (size_t at = 0; at < text.size();) {
        const size_t escape = std::min(text.find("\x1b[", at), text.size());
        plain += text.substr(at, escape - at);
        const size_t end = text.find_first_not_of("0123456789;", std::min(escape + 2, text.size()));
        const bool isColor = end != text.npos && text[end] == 'm';
        at = isColor ? end + 1 : escape;
        if (isColor || at == text.size()) continue;
        // Only the ESC is copied here, which moves past it so that the search cannot find it
        // again; the rest of the sequence follows as plain text.
        plain += text[at++];  // another sequence is text
    }
    return plain;
}

void PrintOnConsole(std::string_view text) {
    const std::string shown = platform::ErrorsGoToTerminal() ? std::string(text) : WithoutColors(text);
    std::fwrite(shown.data(), 1, shown.size(), stderr);
}

}  // namespace launcher
