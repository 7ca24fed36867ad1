#pragma once

// Initialisation files: sections in brackets, "key = value" lines.
//
// Sections and keys are found without regard to case; blanks around a value and one pair of quotes around it are
// dropped. Writing one value keeps every other line of the file as it is, comments and unknown sections included.

#include <string>
#include <string_view>
#include <vector>

namespace platform {

class IniFile {
public:
    // An absent file is an empty one; false only when an existing file cannot be read.
    [[nodiscard]] bool Load(const std::string& path);
    void Parse(std::string_view text);
    std::string Text() const;
    // Writes beside the old file and renames it.
    [[nodiscard]] bool Save(const std::string& path) const;

    bool Has(std::string_view section, std::string_view key) const;
    std::string Get(std::string_view section, std::string_view key, std::string_view missing = {}) const;
    // Leading digits as a number: `missing` for an absent key, 0 for a text without digits.
    int GetInt(std::string_view section, std::string_view key, int missing) const;
    void Set(std::string_view section, std::string_view key, std::string_view value);
    void Remove(std::string_view section, std::string_view key);

    std::vector<std::string> Sections() const;
    std::vector<std::string> Keys(std::string_view section) const;

private:
    struct Line {
        std::string text;  // as read
        std::string key;   // empty for anything but an entry
        std::string value;
        size_t section;  // index into `sections`; 0 stands before the first header
    };
    void AddLine(std::string text);
    static Line ReadLine(std::string text, size_t section);
    // Both answer the size of their list when there is none.
    size_t FindSection(std::string_view name) const;
    size_t FindEntry(std::string_view section, std::string_view key) const;

    std::vector<std::string> sections{std::string()};
    std::vector<Line> lines;
};

// One value of one file. Reads cut at `limit` characters as callers with fixed buffers always have; a write locks the
// file against other programs' writes, changes the one line and replaces the file.
std::string ReadIniValue(const std::string& path, std::string_view section, std::string_view key,
                         std::string_view missing = {}, size_t limit = 1023);
int ReadIniInt(const std::string& path, std::string_view section, std::string_view key, int missing);
[[nodiscard]] bool WriteIniValue(const std::string& path, std::string_view section, std::string_view key,
                                 std::string_view value);

struct IniValue {
    std::string section, key, value;
};
// All of them in one go, or none.
[[nodiscard]] bool WriteIniValues(const std::string& path, const std::vector<IniValue>& values);

}  // namespace platform
