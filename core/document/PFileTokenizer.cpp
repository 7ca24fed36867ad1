#include "core/document/PFileTokenizer.h"

#include <algorithm>
#include <array>
#include <string>
#include <string_view>

#include "core/document/PFileParser.h"

namespace {

enum CharacterClass : uint8_t { Separates = 1, EndsWord = 2, EndsQuoted = 4 };

constexpr std::array<uint8_t, 256> Classes = [] {
    std::array<uint8_t, 256> classes{};
    const auto add = [&](std::string_view characters, uint8_t kinds) {
        for (const char c : characters)
            classes[static_cast<uint8_t>(c)] |= kinds;
    };
    add(" \t\r\n,", Separates | EndsWord);
    add("#()[]{}", EndsWord);
    add("\n", EndsQuoted);
    add({"\"\\\0", 3}, EndsWord | EndsQuoted);
    return classes;
}();

bool Is(char c, uint8_t kinds) {
    return Classes[static_cast<uint8_t>(c)] & kinds;
}

// 0 for all that is no opening bracket.
char CloserOf(char opener) {
    switch (opener) {
        case '(': return ')';
        case '[': return ']';
        case '{': return '}';
        default: return 0;
    }
}

PString Message(const char* format, const PString& name) {
    PString message;
    message.Format(format, name);
    return message;
}

}  // namespace

PFileTokenizer::PFileTokenizer(PFileReading& documentReading, const PFileSource& readSource)
    : reading(documentReading),
      source(readSource),
      at(readSource.text.Text()),
      end(readSource.text.Text() + readSource.text.Length()) {}

bool PFileTokenizer::ReadDocument(PFileNode& root, uint32_t level) {
    root.HoldSource(&source);
    ReadLeadingComment(root);
    return ReadList(root, 0, level + 1);
}

// The nodes of a list become its owner's children all at once, so that their array is no larger than it must be.
bool PFileTokenizer::ReadList(PFileNode& owner, uint32_t opener, uint32_t level) {
    const size_t first = nodes.size();
    const bool isRead = ReadNodes(owner, opener, level);
    GiveComment(nodes.size() > first ? *nodes.back() : owner);
    (void)owner.children.Reserve(static_cast<uint32_t>(nodes.size() - first));
    std::for_each(nodes.begin() + static_cast<std::ptrdiff_t>(first), nodes.end(),
                  [&](RefHandle<PFileNode>& node) { owner.children.Add(std::move(node)); });
    nodes.resize(first);
    return isRead;
}

bool PFileTokenizer::ReadNodes(PFileNode& owner, uint32_t opener, uint32_t level) {
    const char closer = opener ? CloserOf(CharacterAt(opener)) : '\0';
    for (;;) {
        SkipSeparators();
        switch (*at) {
            case ')':
            case ']':
            case '}':
                if (!opener) return Fail(PlaceOf(at), "unexpected close brace");
                return *at++ == closer || Fail(opener, "mismatched paren");
            case '\0':
                if (at < end) return Fail(PlaceOf(at), "unexpected zero byte");
                return !opener || Fail(opener, "mismatched paren");
        }
        if (!ReadNode(owner, level)) return false;
    }
}

bool PFileTokenizer::ReadNode(PFileNode& owner, uint32_t level) {
    PFileNode& node = *nodes.emplace_back(MakeRef<PFileNode>());
    node.parent = &owner;
    node.place = PlaceOf(at);
    GiveComment(node);
    const bool isDirective = *at == '!' || (*at == '"' && at[1] == '!');
    if (CloserOf(*at)) {
        node.value = PString();
    } else {
        ReadValue(node);
        SkipSeparators();
    }
    if (CloserOf(*at)) {
        if (level == PFileNode::MostLevels) return Fail(PlaceOf(at), "too many brackets within brackets");
        GiveComment(node);
        if (!ReadList(node, PlaceOf(at++), level + 1)) return false;
    }
    return !isDirective || FollowDirective(level);
}

void PFileTokenizer::ReadValue(PFileNode& node) {
    const bool isQuoted = *at == '"';
    const uint8_t ends = isQuoted ? EndsQuoted : EndsWord;
    if (isQuoted) at++;
    const char* const start = at;
    while (!Is(*at, ends))
        at++;
    if (*at == '\\') {
        node.value = ReadEscaped(start, ends);
    } else {
        node.value = TextPiece{PlaceOf(start) - 1, static_cast<uint32_t>(at - start)};
    }
    if (!isQuoted) return;
    if (*at == '"') {
        at++;
    } else {
        Fail(node.place, "unterminated string");  // and yet the parse goes on
    }
}

// From its first backslash on, a text is no piece of the source any more.
PString PFileTokenizer::ReadEscaped(const char* start, uint8_t ends) {
    std::string text(start, at);
    while (*at == '\\') {
        if (++at == end) {
            Fail(PlaceOf(start), "unexpected EOF after '\\'");
            break;
        }
        text += *at++;
        const char* const plain = at;
        while (!Is(*at, ends))
            at++;
        text.append(plain, at);
    }
    return PString(text);
}

// The first block of comments is the document's if a blank line or the end comes after it, and else the first node's.
void PFileTokenizer::ReadLeadingComment(PFileNode& root) {
    while (Is(*at, Separates))
        at++;
    while (*at == '#') {
        ReadComment();
        while (Is(*at, Separates) && *at != '\n')
            at++;
    }
    if (at == end || *at == '\n') GiveComment(root);
}

void PFileTokenizer::ReadComment() {
    const char* const start = at + 1;
    at = std::find(start, end, '\n');
    pendingComment.Append({start, at});
    pendingComment.Append("\n");
    if (at < end) at++;
}

void PFileTokenizer::SkipSeparators() {
    for (;;) {
        while (Is(*at, Separates))
            at++;
        if (*at != '#') return;
        ReadComment();
    }
}

void PFileTokenizer::GiveComment(PFileNode& node) {
    if (pendingComment.IsEmpty()) return;
    node.AddComment(pendingComment);
    pendingComment.Clear();
}

// The node that was read last may tell the reader something, and is then no part of the document.
bool PFileTokenizer::FollowDirective(uint32_t level) {
    const RefHandle<PFileNode> directive = nodes.back();
    const bool isInclude = reading.parser.followIncludes && directive->ValueIs("!include");
    const bool isWarning = directive->ValueIs("!warning");
    const bool isError = directive->ValueIs("!error");
    if (!isInclude && !isWarning && !isError) return true;

    nodes.pop_back();
    PString comment = directive->Comment();
    if (isError) return Fail(directive->place, directive->GetChildString(0));
    if (isWarning) Warn(directive->place, directive->GetChildString(0));
    if (isInclude) {
        for (const RefHandle<PFileNode>& name : directive->Children()) {
            if (!Include(*directive->parent, *name, comment, level)) return false;
        }
    }
    pendingComment = PString::Concat(comment, pendingComment);  // when no included node took it
    return true;
}

// The first included node takes the comment given, and that of its document.
bool PFileTokenizer::Include(PFileNode& owner, PFileNode& name, PString& comment, uint32_t level) {
    const StringList found = reading.parser.FindInclude(name.GetString(), source.name);
    if (found.IsEmpty()) return Fail(name.place, Message("Couldn't find !include file '%s'", name.GetString()));
    if (found.Count() > 1) Warn(name.place, Message("Multiple files named '%s' found", name.GetString()));

    auto root = MakeRef<PFileNode>();
    const PString& path = found.First()->value;
    const bool isRead = reading.parser.ParseInclude(reading, *root, path, level);
    comment.AppendString(root->Comment());
    for (const RefHandle<PFileNode>& node : root->Children()) {
        node->HoldSource(node->Source());
        node->parent = &owner;
        if (!comment.IsEmpty()) {
            comment.AppendString(node->Comment());
            node->ClearComments(false);
            node->AddComment(comment);
            comment.Clear();
        }
        nodes.push_back(node);
    }
    return isRead || Fail(name.place, Message("Failed to parse include: %s", path));
}

bool PFileTokenizer::Fail(uint32_t place, const PString& text) {
    reading.diagnostics.Report(PFileSeverity::Error, text, &source, place);
    return false;
}

void PFileTokenizer::Warn(uint32_t place, const PString& text) {
    reading.diagnostics.Report(PFileSeverity::Warning, text, &source, place);
}
