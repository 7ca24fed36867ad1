#pragma once

// Options as programs are started with them: "-u Ann", "-username Ann", "--username Ann" and "/u Ann" are the same.
//
// All arguments are read, whatever is wrong with one; then the last fault is printed, with what there is.

#include <string>
#include <string_view>
#include <vector>

namespace launcher {

struct CommandLineArg {
    enum class Rule : uint8_t { Switch = 1, Required = 2, Optional = 3 };

    Rule rule = Rule::Switch;
    char letter = 0;     // 0: none
    std::string name{};  // compared without regard to case; that of arguments without an option is empty
    std::string help{};
};

class CommandLineParser {
public:
    virtual ~CommandLineParser() = default;

    bool Parse(const std::vector<std::string>& arguments, bool skipFirst);
    // The same for a whole command line.
    bool ParseText(std::string_view commandLine, bool skipFirst);
    void ShowUsage() const;
    const std::string& Error() const { return error; }

    // At blanks; double quotes keep them and are dropped. False for an odd number of quotes.
    [[nodiscard]] static bool Split(std::string_view text, std::vector<std::string>& arguments);

protected:
    virtual std::vector<CommandLineArg> Options() const = 0;
    // Takes an option's value, which is empty for a switch.
    virtual bool BindValue(const CommandLineArg& option, const std::string& value) = 0;

private:
    const CommandLineArg* Recognize(const std::vector<CommandLineArg>& options, std::string_view token);

    std::string error;
};

}  // namespace launcher
