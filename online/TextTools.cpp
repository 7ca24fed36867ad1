#include "online/TextTools.h"

#include "platform/File.h"
#include "platform/Text.h"

namespace online {

namespace {

// Where the part behind the last separator begins. A ":" is one only behind the letter of a drive.
template <class View>
size_t FileNameStart(View path) {
    constexpr typename View::value_type Separators[] = {'\\', '/', 0};
    const size_t last = path.find_last_of(Separators);
    if (last != path.npos) return last + 1;
    const auto isLetter = [](int c) { return (c | 0x20) >= 'a' && (c | 0x20) <= 'z'; };
    return path.size() > 1 && path[1] == ':' && isLetter(path[0]) ? 2 : 0;
}

// The value of a hexadecimal digit; -1 for anything else.
int HexValue(char digit) {
    if (digit >= '0' && digit <= '9') return digit - '0';
    const char letter = platform::ToLower(digit);
    return letter >= 'a' && letter <= 'f' ? letter - 'a' + 10 : -1;
}

}  // namespace

std::string_view FileNamePart(std::string_view path) {
    return path.substr(FileNameStart(path));
}
std::u16string_view FileNamePart(std::u16string_view path) {
    return path.substr(FileNameStart(path));
}
std::string_view DirectoryPart(std::string_view path) {
    return path.substr(0, FileNameStart(path));
}
std::u16string_view DirectoryPart(std::u16string_view path) {
    return path.substr(0, FileNameStart(path));
}

std::string_view StripExtension(std::string_view path) {
    const size_t dot = path.rfind('.');
    return dot != path.npos && dot >= FileNameStart(path) ? path.substr(0, dot) : path;
}

void SplitAtChar(std::string_view text, char separator, PSStringArray& pieces) {
    for (;;) {
        const size_t end = text.find(separator);
        pieces.Add(PSString(text.substr(0, end)));
        if (end == text.npos) return;
        text.remove_prefix(end + 1);
    }
}

void SplitNulList(std::string_view buffer, PSStringArray& names) {
    for (size_t end; (end = buffer.find('\0')) != 0 && !buffer.empty(); buffer.remove_prefix(end + 1)) {
        names.Add(PSString(buffer.substr(0, end)));
        if (end == buffer.npos) return;
    }
}

PSString HexText(const SmartBuffer& bytes) {
    constexpr char Digits[] = "0123456789ABCDEF";
    PSString text;
    char* place = text.Reserve(size_t{2} * bytes.Size());
    if (!place) return text;
    for (const std::byte byte : bytes.Bytes()) {
        *place++ = Digits[std::to_integer<int>(byte) >> 4];
        *place++ = Digits[std::to_integer<int>(byte) & 15];
    }
    return text;
}

SmartBuffer HexToBuffer(std::string_view text) {
    SmartBuffer bytes;
    if (!bytes.Resize(static_cast<uint32_t>(text.size() / 2))) return bytes;
    uint32_t count = 0;
    while (!text.empty()) {
        if (platform::IsSpace(text.front())) {
            text.remove_prefix(1);
            continue;
        }
        const int high = HexValue(text[0]), low = text.size() > 1 ? HexValue(text[1]) : -1;
        if (high < 0 || low < 0) break;
        bytes.Data()[count++] = static_cast<std::byte>(high << 4 | low);
        text.remove_prefix(2);
    }
    return bytes.Slice(0, count);
}

PSString ExecutablePath() {
    return PSString(std::string_view(platform::ProgramPath()));
}

PSString ExecutableFileName() {
    return PSString(FileNamePart(ExecutablePath().GetView()));
}

}  // namespace online
