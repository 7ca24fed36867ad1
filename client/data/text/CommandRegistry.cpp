/*
 * Stores command handlers and aliases under lower-case names and runs or describes them. Execute
 * cuts a line into words, looks up the first and calls its handler with the name, the words and
 * the untouched remainder. Describe asks one handler for its help or gathers the answers of all
 * into a list. Handlers are copied out of the table before they are called, so the table may
 * change meanwhile.
 */
#include "client/data/text/CommandRegistry.h"

#include <map>

namespace {

using View = std::u16string_view;

constexpr View Blanks = u" \n\r\t";

View Trimmed(View text) {
    // Text of blanks alone is cut to nothing here; the search in the next line then gives npos,
    // and npos + 1 wraps to 0, which is an empty view again.
    text.remove_prefix(std::min(text.find_first_not_of(Blanks), text.size()));
    return text.substr(0, text.find_last_not_of(Blanks) + 1);
}

// Takes the first word off the line.
View TakeWord(View& line) {
    // The quote counts only when another one follows. From the line "a b" c, with its quotes, this
    // takes the word a b and leaves c.
    const bool isQuoted = line.starts_with(u'"') && line.find(u'"', 1) != View::npos;
    if (isQuoted) line.remove_prefix(1);
    const size_t end = isQuoted ? line.find(u'"') : std::min(line.find_first_of(Blanks), line.size());
    const View word = line.substr(0, end);
    // For a quoted word, one more character goes: the closing quote.
    line = Trimmed(line.substr(end + isQuoted));
    return word;
}

}  // namespace

bool CommandRegistry::AddCommand(const wpstring& name, CommandHandler handler, uint32_t flags) {
    return handler.run && IsName(name) && commands.Insert(KeyOf(name), {std::move(handler), flags});
}

bool CommandRegistry::AddAlias(const wpstring& name, const wpstring& text) {
    return IsName(name) && aliases.Insert(KeyOf(name), text);
}

bool CommandRegistry::IsName(const wpstring& name) {
    return !name.IsEmpty() && name.AsView().find_first_of(Blanks) == View::npos;
}

const CommandHandler* CommandRegistry::FindHandler(const wpstring& name) const {
    const Command* const command = commands.Find(KeyOf(name));
    return command ? &command->handler : nullptr;
}

uint32_t CommandRegistry::GetFlags(const wpstring& name) const {
    const Command* const command = commands.Find(KeyOf(name));
    return command ? command->flags : UnknownFlags;
}

CommandResult CommandRegistry::Execute(CommandContext* context, const wpstring& line) const {
    if (!context || line.IsEmpty()) return CommandResult::Nothing;
    View rest = Trimmed(line.AsView());
    if (rest.empty()) return CommandResult::Blank;

    std::vector<wpstring> words;
    wpstring behindName;
    while (!rest.empty()) {
        const View word = TakeWord(rest);
        // A pair of quotes with nothing between them gives an empty word, which is dropped, so it
        // can neither be the command nor an argument.
        if (word.empty()) continue;
        // Taken once, right behind the command, with its quotes still in place: tell "Bob Ray" hi
        // keeps "Bob Ray" hi here, while the words are tell, Bob Ray and hi.
        if (words.empty()) behindName = wpstring(rest);
        words.emplace_back(word);
    }
    // A command may take itself out of the registry.
    const CommandHandler* const found = words.empty() ? nullptr : FindHandler(words.front());
    if (!found) return CommandResult::Unknown;
    const CommandHandler handler = *found;
    // The call holds references to locals and a temporary, which end when the handler returns; a
    // handler that needs them longer must copy them.
    return handler.run(*context, {KeyOf(words.front()), behindName, words});
}

CommandResult CommandRegistry::Describe(CommandContext* context, const wpstring& name, wpstring& out) const {
    if (!context) return CommandResult::Nothing;
    if (name.IsEmpty()) return ListCommands(*context, out), CommandResult::Done;
    const CommandHandler* const found = FindHandler(name);
    if (!found) return CommandResult::Unknown;
    const CommandHandler handler = *found;
    return Describe(*context, handler, KeyOf(name), false, out);
}

CommandResult CommandRegistry::Describe(CommandContext& context, const CommandHandler& handler, const wpstring& name,
                                        bool isListing, wpstring& out) {
    if (!handler.describe) return CommandResult::Nothing;
    wpstring text;
    const CommandResult result = handler.describe(context, name, isListing, text);
    // Any other answer leaves the caller's text as it was.
    if (result == CommandResult::Done) out = text;
    return result;
}

void CommandRegistry::ListCommands(CommandContext& context, wpstring& out) const {
    // While they tell of themselves, commands may come and go.
    std::map<wpstring, CommandHandler> handlers;
    for (const auto& node : commands)
        handlers.emplace(node.key, node.value.handler);
    // The map is ordered, so the list comes out sorted by name.
    for (const auto& [name, handler] : handlers) {
        wpstring text;
        if (Describe(context, handler, name, true, text) != CommandResult::Done) continue;
        // A description that brings its own line break gets no second one.
        out.AppendFormat(text.AsView().ends_with(u'\n') ? u"  %s -- %s" : u"  %s -- %s\n", name, text);
    }
}
