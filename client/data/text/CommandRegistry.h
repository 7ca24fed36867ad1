#pragma once

// The commands of the console by their names, which are compared without regard to case.
//
// A line is a command and its words. A word in double quotes may hold blanks. A quote without an end is a character
// like any other, since most of what follows a command is what players say.

#include <functional>
#include <vector>

#include "core/HashTable.h"

// On whose behalf a command runs. Only the commands know more.
class CommandContext {
public:
    virtual ~CommandContext() = default;
};

// A command may answer other numbers of its own.
enum class CommandResult : uint32_t {
    Done = 1,
    Nothing = 2,  // no context, or no line
    Unknown = 3,
    Blank = 5,
};

struct CommandCall {
    const wpstring& name;
    const wpstring& rest;                // the line without the name
    const std::vector<wpstring>& words;  // with the name
};

struct CommandHandler {
    std::function<CommandResult(CommandContext&, const CommandCall&)> run;
    // Tells what the command does: in a line for a listing, or at length. Another answer than Done leaves the command
    // out.
    std::function<CommandResult(CommandContext&, const wpstring& name, bool isListing, wpstring& text)> describe;
};

class CommandRegistry {
public:
    static constexpr uint32_t UnknownFlags = 1;

    // False for a name that is taken or holds a blank, and without anything to run.
    bool AddCommand(const wpstring& name, CommandHandler handler, uint32_t flags);
    bool AddAlias(const wpstring& name, const wpstring& text);
    // Null when there is none.
    const CommandHandler* FindHandler(const wpstring& name) const;
    const wpstring* FindAlias(const wpstring& name) const { return aliases.Find(KeyOf(name)); }
    uint32_t GetFlags(const wpstring& name) const;

    CommandResult Execute(CommandContext* context, const wpstring& line) const;
    // Of one command, or a list of all when there is no name. Appends the list.
    CommandResult Describe(CommandContext* context, const wpstring& name, wpstring& out) const;

private:
    struct Command {
        CommandHandler handler;
        uint32_t flags;
    };

    static wpstring KeyOf(wpstring name) { return name.ToLower(), name; }
    static bool IsName(const wpstring& name);
    static CommandResult Describe(CommandContext& context, const CommandHandler& handler, const wpstring& name,
                                  bool isListing, wpstring& out);
    void ListCommands(CommandContext& context, wpstring& out) const;

    HashTable<wpstring, Command> commands{64};
    HashTable<wpstring, wpstring> aliases{64};
};
