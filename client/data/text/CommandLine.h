#pragma once

// What becomes of a line that the player types: "/name ..." runs a command of the registry, anything else is an
// argument of the default command, which the language names. There is one command line at a time; with it, commands and
// history begin anew.

#include "client/data/text/CommandHistory.h"
#include "client/data/text/CommandRegistry.h"

class CommandLine : public CommandHistory {
public:
    CommandLine() { current = this; }
    CommandLine(const CommandLine&) = delete;
    CommandLine& operator=(const CommandLine&) = delete;
    ~CommandLine() override {
        if (current == this) current = nullptr;
    }

    // Null when there is none.
    static CommandLine* Get() { return current; }

    CommandRegistry& Registry() { return registry; }

    CommandResult Submit(CommandContext* context, const wpstring& line);
    // Without the prefix.
    CommandResult Execute(CommandContext* context, const wpstring& line) const {
        return registry.Execute(context, line);
    }
    // For the help command: about one command, or a labelled list of all.
    CommandResult HelpCommand(CommandContext* context, const wpstring& arguments, wpstring& out) const;
    // Of the command that the line names, wherever in it that stands; 0 when the prefix stands alone.
    uint32_t GetCommandFlags(wpstring line) const;

    bool Serialize(PackCursor& cursor) override {
        return CommandHistory::Serialize(cursor) && PackWideString(cursor, prefix);
    }

private:
    static inline CommandLine* current = nullptr;

    wpstring prefix = u"/";
    CommandRegistry registry;
};
