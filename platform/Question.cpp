#include "platform/Question.h"

#include <cstdio>
#include <cstdlib>

#include "platform/File.h"
#include "platform/FileUpdate.h"
#include "platform/Process.h"

namespace platform {

namespace {

// Each text with its ending zero, in one order for both ways; the buttons last.
template <class Visit>
void ForEachText(Question& question, Visit visit) {
    for (std::string* const each : {&question.title, &question.text, &question.beforeStack, &question.stack,
                                    &question.afterStack, &question.program, &question.mailAddress})
        visit(*each);
    for (uint32_t* const each : {&question.timeout, &question.processId, &question.options}) {
        std::string number = std::to_string(*each);
        visit(number);
        *each = static_cast<uint32_t>(std::strtoul(number.c_str(), nullptr, 10));
    }
}

}  // namespace

int Ask(const std::string& reporter, const Question& question) {
    std::string packed;
    Question copy = question;
    ForEachText(copy, [&packed](const std::string& text) { packed.append(text.c_str()).append(1, '\0'); });
    for (const std::string& each : question.buttons)
        packed.append(each.c_str()).append(1, '\0');
    int answer = NoAnswer;
    const std::string program = FolderPart(ProgramPath()) + reporter;
    return StartProgram(program, {AskArgument}, true, &answer, {}, packed) ? answer : NoAnswer;
}

bool ReadQuestion(Question& question) {
    std::string packed;
    char room[4096];
    for (size_t size; (size = std::fread(room, 1, sizeof(room), stdin)) > 0;)
        packed.append(room, size);
    size_t at = 0;
    const auto take = [&](std::string& text) {
        const size_t end = std::min(packed.find('\0', at), packed.size());
        text = packed.substr(at, end - at);
        at = std::min(end + 1, packed.size());
    };
    question = {};
    ForEachText(question, take);
    while (at < packed.size())
        take(question.buttons.emplace_back());
    return !packed.empty();
}

}  // namespace platform
