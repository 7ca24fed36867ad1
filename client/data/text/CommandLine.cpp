/*
 * Trims a typed line, tells by the prefix whether it names a command, and hands it to the
 * registry, which also answers for help and flags. The name of the default command and the label
 * of the help list are looked up by token in the console's string table.
 */
#include "client/data/text/CommandLine.h"

#include "client/data/text/StringInfo.h"
#include "core/StringCursor.h"
#include "core/ids/StringTables.h"

namespace {

wpstring ConsoleText(const char* token) {
    return StringInfo(TextReference{string_table::Console, StringHash(token), {}}).ToString();
}

}  // namespace

CommandResult CommandLine::Submit(CommandContext* context, const wpstring& line) {
    if (!context || line.IsEmpty()) return CommandResult::Nothing;
    wpstring text = line;
    text.Trim(u" \n\r\t");
    if (text.IsEmpty()) return CommandResult::Blank;
    std::u16string_view command = text.AsView();
    if (!command.starts_with(prefix.AsView())) {
        const wpstring name = ConsoleText("ID_DefaultCommand");
        return registry.Execute(context, wpstring::Concat(wpstring::Concat(name, u" "), text));
    }
    // Repeated prefixes count as one, so "//who" runs "who". An empty prefix matches without
    // making the text shorter, so without the check the loop would not end.
    while (!prefix.IsEmpty() && command.starts_with(prefix.AsView()))
        command.remove_prefix(prefix.Length());
    return command.empty() ? CommandResult::Blank : Execute(context, wpstring(command));
}

CommandResult CommandLine::HelpCommand(CommandContext* context, const wpstring& arguments, wpstring& out) const {
    const CommandResult result = registry.Describe(context, arguments, out);
    if (result == CommandResult::Done && arguments.IsEmpty())
        out = wpstring::Concat(ConsoleText("ID_HelpListLabel"), out);
    return result;
}

uint32_t CommandLine::GetCommandFlags(wpstring line) const {
    WideStringCursor cursor(line);
    if (!cursor.Find(prefix)) return CommandRegistry::UnknownFlags;
    std::u16string_view name = line.AsView().substr(cursor.mark);
    // Without a blank, find gives npos and the whole remainder is the name.
    name = name.substr(0, name.find(u' '));
    return name.empty() ? 0 : registry.GetFlags(wpstring(name));
}
