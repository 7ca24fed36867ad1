// Every line keeps its text as it was read, its line end included: the file's text is all lines put together. What a
// line means is always read from that text, also after a change, so memory and disk cannot disagree.

#include "platform/IniFile.h"

#include <algorithm>
#include <utility>

#include "platform/Error.h"
#include "platform/File.h"
#include "platform/FileUpdate.h"
#include "platform/Number.h"
#include "platform/Text.h"

namespace platform {

namespace {

// Line ends belong to the blanks, so Trim also takes them off a line's text.
constexpr std::string_view Blanks = " \t\r\n\v\f";

std::string_view Trim(std::string_view text) {
    const size_t first = text.find_first_not_of(Blanks);
    return first == text.npos ? std::string_view() : text.substr(first, text.find_last_not_of(Blanks) + 1 - first);
}

std::string_view Unquote(std::string_view text) {
    // Takes off one pair at most, and both ends must be the same quote. A lone quote character
    // stays, hence the size check.
    const bool isQuoted =
        text.size() >= 2 && text.front() == text.back() && (text.front() == '"' || text.front() == '\'');
    return isQuoted ? text.substr(1, text.size() - 2) : text;
}

bool EqualNoCase(std::string_view a, std::string_view b) {
    return std::equal(a.begin(), a.end(), b.begin(), b.end(), [](char x, char y) { return ToLower(x) == ToLower(y); });
}

// A line break inside a text would make lines of its own, with a meaning that nobody gave them.
std::string OneLine(std::string_view text) {
    std::string line(text);
    std::replace_if(
        line.begin(), line.end(), [](char c) { return c == '\n' || c == '\r' || c == '\0'; }, ' ');
    return line;
}

// Blanks and quotes at the ends would be dropped on reading; quotes around them keep them.
std::string ValueText(std::string_view value) {
    const std::string line = OneLine(value);
    // Tries out what reading would make of the text. " a" would come back one character shorter,
    // so it is stored in quotes. A value that is itself in quotes gets a second pair, of which
    // reading removes only the outer one.
    return Unquote(Trim(line)).size() == line.size() ? line : '"' + line + '"';
}

}  // namespace

IniFile::Line IniFile::ReadLine(std::string text, size_t section) {
    Line line{std::move(text), {}, {}, section};
    const std::string_view content = Trim(line.text);
    // The first "=" divides, so "a=b=c" has the key "a" and the value "b=c".
    const size_t equals = content.find('=');
    // Comments, blank lines and other text keep an empty key, by which lookups pass them over. An
    // empty line has no "=" and so never gets to front().
    if (equals == content.npos || content.front() == ';') return line;
    line.key = Trim(content.substr(0, equals));
    line.value = Unquote(Trim(content.substr(equals + 1)));
    return line;
}

bool IniFile::Load(const std::string& path) {
    std::string text;
    const bool isRead = ReadWholeFile(path, text);
    // A file that does not exist counts as an empty one. After other failures the old content
    // stays.
    if (!isRead && LastError() != Error::FileNotFound && LastError() != Error::PathNotFound) return false;
    Parse(text);
    return true;
}

void IniFile::Parse(std::string_view text) {
    // Section 0 has no name and takes the lines before the first header. Section numbers thus
    // never fall from one line to the next, which Set relies on.
    sections.assign(1, {});
    lines.clear();
    // Editors put a mark before the first line, which is no part of that line.
    constexpr std::string_view ByteOrderMark = "\xEF\xBB\xBF";
    // The mark becomes a line of its own: a header right behind it is recognised, and Text gives
    // the mark back.
    size_t length = text.starts_with(ByteOrderMark) ? ByteOrderMark.size() : 0;
    while (!text.empty()) {
        // "a=1\nb=2" is cut into 4 and 3 characters. Without a line end find answers npos, and the
        // min takes all that is left.
        if (length == 0) length = std::min(text.find('\n'), text.size() - 1) + 1;
        AddLine(std::string(text.substr(0, length)));
        text.remove_prefix(std::exchange(length, 0));
    }
}

void IniFile::AddLine(std::string text) {
    const std::string_view content = Trim(text);
    // The last bracket closes, so "[a]b]" names "a]b", and what follows it is not part of the
    // name. A repeated header starts a section of its own, but lookups by name see only the first.
    const size_t close = content.rfind(']');
    if (content.starts_with('[') && close != content.npos) {
        // content looks into text, so the name is copied before text is moved away.
        sections.emplace_back(Trim(content.substr(1, close - 1)));
        lines.push_back({std::move(text), {}, {}, sections.size() - 1});
    } else {
        lines.push_back(ReadLine(std::move(text), sections.size() - 1));
    }
}

std::string IniFile::Text() const {
    std::string text;
    for (const Line& line : lines)
        text += line.text;
    return text;
}

bool IniFile::Save(const std::string& path) const {
    return WriteWholeFile(path, Text());
}

size_t IniFile::FindSection(std::string_view name) const {
    const auto isNamed = [&](const std::string& section) { return EqualNoCase(section, name); };
    // Answers sections.size() when there is none. No line carries that number, so FindEntry then
    // finds nothing either.
    return std::find_if(sections.begin(), sections.end(), isNamed) - sections.begin();
}

size_t IniFile::FindEntry(std::string_view section, std::string_view key) const {
    const size_t index = FindSection(section);
    const auto isEntry = [&](const Line& line) {
        // Without the check for an empty key, looking for "" would hit headers and comments. Of
        // equal keys the first one counts.
        return line.section == index && !line.key.empty() && EqualNoCase(line.key, key);
    };
    return std::find_if(lines.begin(), lines.end(), isEntry) - lines.begin();
}

bool IniFile::Has(std::string_view section, std::string_view key) const {
    return FindEntry(section, key) < lines.size();
}

std::string IniFile::Get(std::string_view section, std::string_view key, std::string_view missing) const {
    const size_t entry = FindEntry(section, key);
    // A key that is there with an empty value answers "", not missing.
    return entry < lines.size() ? lines[entry].value : std::string(missing);
}

int IniFile::GetInt(std::string_view section, std::string_view key, int missing) const {
    const size_t entry = FindEntry(section, key);
    return entry < lines.size() ? ParseInt32(lines[entry].value.c_str()) : missing;
}

void IniFile::Set(std::string_view section, std::string_view key, std::string_view value) {
    const auto isForeign = [](const Line& line) { return line.text.ends_with("\r\n"); };
    // One line with "\r\n" is enough to use that end for whatever is written.
    const std::string lineEnd = std::any_of(lines.begin(), lines.end(), isForeign) ? "\r\n" : "\n";
    const size_t entry = FindEntry(section, key);
    if (entry < lines.size()) {
        // What stands before the value stays as its author wrote it.
        const std::string& old = lines[entry].text;
        // For "Key = old" this keeps "Key = ". With an empty value the search stops at the line
        // end, or gives npos on a last line without one, and substr then keeps the whole line.
        const size_t valueStart = old.find_first_not_of(" \t", old.find('=') + 1);
        lines[entry] = ReadLine(old.substr(0, valueStart) + ValueText(value) + lineEnd, lines[entry].section);
        return;
    }
    const size_t index = FindSection(section);
    // Otherwise the next line would run on in the same line of the file.
    if (!lines.empty() && !lines.back().text.ends_with('\n')) lines.back().text += lineEnd;
    // A missing section gets the number sections.size(), which is what index already holds.
    if (index == sections.size()) AddLine("[" + OneLine(section) + "]" + lineEnd);
    // Behind the section's last line that is not blank.
    const auto isBefore = [&](const Line& line) { return line.section <= index && !Trim(line.text).empty(); };
    const auto last = std::find_if(lines.rbegin(), lines.rend(), isBefore);
    // base() of a reverse iterator is the place behind the line found; if none was found, it is
    // the beginning.
    lines.insert(last.base(), ReadLine(OneLine(key) + "=" + ValueText(value) + lineEnd, index));
}

void IniFile::Remove(std::string_view section, std::string_view key) {
    const size_t entry = FindEntry(section, key);
    // Removes only the first of equal keys, so a later one comes into effect.
    if (entry < lines.size()) lines.erase(lines.begin() + static_cast<std::ptrdiff_t>(entry));
}

std::vector<std::string> IniFile::Sections() const {
    // Leaves out the nameless section 0, which Parse always creates.
    return {sections.begin() + 1, sections.end()};
}

std::vector<std::string> IniFile::Keys(std::string_view section) const {
    const size_t index = FindSection(section);
    std::vector<std::string> keys;
    for (const Line& line : lines) {
        if (line.section == index && !line.key.empty()) keys.push_back(line.key);
    }
    return keys;
}

std::string ReadIniValue(const std::string& path, std::string_view section, std::string_view key,
                         std::string_view missing, size_t limit) {
    IniFile file;
    const std::string value = file.Load(path) ? file.Get(section, key, missing) : std::string(missing);
    // Counts bytes and cuts the missing text as well.
    return value.substr(0, limit);
}

int ReadIniInt(const std::string& path, std::string_view section, std::string_view key, int missing) {
    IniFile file;
    return file.Load(path) ? file.GetInt(section, key, missing) : missing;
}

bool WriteIniValue(const std::string& path, std::string_view section, std::string_view key, std::string_view value) {
    return WriteIniValues(path, {{std::string(section), std::string(key), std::string(value)}});
}

bool WriteIniValues(const std::string& path, const std::vector<IniValue>& values) {
    return UpdateIniFile(path, CommonFile, [&](IniFile& file) {
        // The values are set in the given order in one update, so of two with the same key the
        // later one stays.
        for (const auto& [section, key, value] : values)
            file.Set(section, key, value);
        return true;
    });
}

}  // namespace platform
