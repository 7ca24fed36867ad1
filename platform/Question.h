#pragma once

// A question to the user, put by the program that reports crashes: for libraries that have no windows of their own and
// must not touch their host's. Texts are UTF-8.

#include <cstdint>
#include <string>
#include <vector>

namespace platform {

struct Question {
    std::string title{};
    std::string text{};
    std::vector<std::string> buttons{};  // none in a failure's question, which has its own
    uint32_t timeout = 0;                // milliseconds, after which the question goes away; 0: it stays

    // Of a failure: a report in three parts, of which the second is the stack, and who failed
    std::string beforeStack{};
    std::string stack{};
    std::string afterStack{};
    std::string program{};
    uint32_t processId = 0;
    uint32_t options = 0;

    std::string mailAddress{};  // where reports go
};

// The answer, as the asking program gives it by its exit code; NoAnswer when nobody could be asked.
constexpr int NoAnswer = 4;
constexpr int FirstButton = 16;  // of a question with buttons
int Ask(const std::string& reporter, const Question& question);
// For the reporter, when its first argument is AskArgument.
constexpr const char* AskArgument = "ask";
[[nodiscard]] bool ReadQuestion(Question& question);

}  // namespace platform
