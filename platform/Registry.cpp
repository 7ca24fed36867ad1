// A hive is an initialisation file: a section for each key, and for each value a line "name=type:value". Characters
// that would break such a line stand as "%" and two hexadecimal digits.

#include "platform/Registry.h"

#include <charconv>
#include <cstring>

#include "platform/Error.h"
#include "platform/File.h"
#include "platform/FileUpdate.h"

namespace platform {

namespace {

constexpr std::string_view TextMark = "text:", BinaryMark = "binary:", NumberMark = "number:";

void AppendHex(std::string& out, char c) {
    constexpr char Digits[] = "0123456789ABCDEF";
    const auto byte = static_cast<unsigned char>(c);
    out += Digits[byte >> 4];
    out += Digits[byte & 15];
}

// One byte from the two digits that the text begins with.
bool ReadHex(std::string_view text, char& out) {
    unsigned char byte = 0;
    if (text.size() < 2 || std::from_chars(text.data(), text.data() + 2, byte, 16).ptr != text.data() + 2) return false;
    out = static_cast<char>(byte);
    return true;
}

std::string Escape(std::string_view text) {
    std::string out;
    for (size_t i = 0; i < text.size(); i++) {
        const char c = text[i];
        const bool isControl = static_cast<unsigned char>(c) < ' ';
        const bool isOuterBlank = c == ' ' && (i == 0 || i + 1 == text.size());
        const bool isEscaped = isControl || isOuterBlank || std::strchr("%=[];\"'", c);
        if (isEscaped) {
            out += '%';
            AppendHex(out, c);
        } else {
            out += c;
        }
    }
    return out;
}

bool Unescape(std::string_view text, std::string& out) {
    out.clear();
    for (size_t i = 0; i < text.size(); i++) {
        char c = text[i];
        if (c == '%') {
            if (!ReadHex(text.substr(i + 1), c)) return false;
            i += 2;
        }
        out += c;
    }
    return true;
}

bool EncodeValue(const RegistryValue& value, std::string& out) {
    if (value.type == RegistryType::Text) {
        out.append(TextMark) += Escape(value.bytes);
        return true;
    }
    if (value.type == RegistryType::Binary) {
        out = BinaryMark;
        for (const char c : value.bytes)
            AppendHex(out, c);
        return true;
    }
    uint32_t number = 0;
    if (value.type != RegistryType::Number || value.bytes.size() != sizeof(number)) return false;
    std::memcpy(&number, value.bytes.data(), sizeof(number));
    out.append(NumberMark) += std::to_string(number);
    return true;
}

bool DecodeValue(std::string_view text, RegistryValue& out) {
    const auto take = [&](std::string_view mark, RegistryType type) {
        if (!text.starts_with(mark)) return false;
        text.remove_prefix(mark.size());
        out = {type, {}};
        return true;
    };
    if (take(TextMark, RegistryType::Text)) return Unescape(text, out.bytes);
    if (take(BinaryMark, RegistryType::Binary)) {
        char byte = 0;
        for (; ReadHex(text, byte); text.remove_prefix(2))
            out.bytes += byte;
        return text.empty();
    }
    if (!take(NumberMark, RegistryType::Number)) return false;
    uint32_t number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    out.bytes.assign(reinterpret_cast<const char*>(&number), sizeof(number));
    return error == std::errc() && end == text.data() + text.size();
}

// The machine's hive lies in the first folder of system-wide settings that has one. Empty when the user has no home.
std::string HivePath(Hive hive) {
    if (hive == Hive::CurrentUser) {
        const std::string folder = ConfigFolder();
        return folder.empty() ? folder : folder + "/user.registry";
    }
    std::string folders, path;
    if (!ReadEnvironment("XDG_CONFIG_DIRS", folders) || folders.empty()) folders = "/etc/xdg";
    for (size_t start = 0, end; start < folders.size() && !FileExists(path); start = end + 1) {
        end = std::min(folders.find(':', start), folders.size());
        path = folders.substr(start, end - start) + "/brasken/machine.registry";
    }
    return path;
}

bool Load(Hive hive, IniFile& out) {
    const std::string path = HivePath(hive);
    return path.empty() ? Fail(Error::PathNotFound) : out.Load(path);
}

template <class Change>
bool Update(Hive hive, Change change) {
    const std::string path = HivePath(hive);
    if (path.empty()) return Fail(Error::PathNotFound);
    return UpdateIniFile(path, hive == Hive::CurrentUser ? PrivateFile : CommonFile, change);
}

}  // namespace

bool ReadRegistry(Hive hive, std::string_view keyPath, std::string_view name, RegistryValue& out) {
    IniFile file;
    if (!Load(hive, file)) return false;
    const std::string key = Escape(keyPath), entry = Escape(name);
    if (!file.Has(key, entry)) return Fail(Error::FileNotFound);
    RegistryValue value;
    if (!DecodeValue(file.Get(key, entry), value)) return Fail(Error::FileInvalid);
    out = std::move(value);
    return true;
}

bool WriteRegistry(Hive hive, std::string_view keyPath, std::string_view name, const RegistryValue& value) {
    std::string text;
    if (name.empty() || !EncodeValue(value, text)) return Fail(Error::InvalidParameter);
    return Update(hive, [&](IniFile& file) {
        file.Set(Escape(keyPath), Escape(name), text);
        return true;
    });
}

bool DeleteRegistryValue(Hive hive, std::string_view keyPath, std::string_view name) {
    return Update(hive, [&](IniFile& file) {
        const std::string key = Escape(keyPath), entry = Escape(name);
        if (!file.Has(key, entry)) return Fail(Error::FileNotFound);
        file.Remove(key, entry);
        return true;
    });
}

std::vector<std::string> RegistryValueNames(Hive hive, std::string_view keyPath) {
    IniFile file;
    std::vector<std::string> names;
    if (!Load(hive, file)) return names;
    for (const std::string& entry : file.Keys(Escape(keyPath))) {
        std::string name;
        if (Unescape(entry, name)) names.push_back(std::move(name));
    }
    return names;
}

}  // namespace platform
