// Text files of scripts. They are known by their names: whoever writes a line opens the file, which stays open for more
// lines until it is closed or read. Written files are UTF-16 behind a mark of two bytes, with lines that end in CR LF;
// a file without the mark is never appended to.

#include <algorithm>
#include <string>

#include "client/glue/containers/ScriptArray.h"
#include "core/CalendarTime.h"
#include "platform/File.h"

namespace {

constexpr std::u16string_view Mark = u"\uFEFF";

class TextFiles {
public:
    // A file that is open already stays as it is, unless it is to begin anew.
    bool Open(const wpstring& name, bool forReading, bool append) {
        platform::File* const known = Find(name);
        if (known && (forReading || append)) return true;
        platform::File file;
        const std::string path = name.ToNarrow().Text();
        if (forReading) {
            if (!file.Open(path, {platform::Access::Read, platform::Sharing::All})) return false;
        } else {
            const auto creation = append ? platform::Creation::OpenAlways : platform::Creation::CreateAlways;
            if (!file.Open(path, {platform::Access::ReadWrite, platform::Sharing::All, creation})) return false;
            const uint64_t size = file.Size();
            if (size == 0 ? !Write(file, Mark) : !HasMark(file) || !file.Seek(size)) return false;
        }
        (known ? *known : files.emplace_back(name, platform::File()).second) = std::move(file);
        return true;
    }

    bool WriteLine(const wpstring& name, std::u16string_view stamp, const wpstring& text) {
        if (!Open(name, false, true)) return false;
        std::u16string line(stamp);
        for (const char16_t unit : text.AsView())
            unit == u'\n' ? line.append(u"\r\n") : line.append(1, unit);
        if (!text.AsView().ends_with(u'\n')) line.append(u"\r\n");
        return Write(*Find(name), line);
    }

    // Closes the file. A line ends with LF or CR LF, which are not part of it.
    template <class Visit>
    bool ReadLines(const wpstring& name, Visit&& visit) {
        std::u16string text;
        const bool isRead = Open(name, true, false) && ReadAll(*Find(name), text);
        Close(name);
        for (std::u16string_view rest = text; !rest.empty();) {
            const size_t length = std::min(rest.find(u'\n'), rest.size());
            std::u16string_view line = rest.substr(0, length);
            if (line.ends_with(u'\r')) line.remove_suffix(1);
            visit(wpstring(line));
            rest.remove_prefix(std::min(length + 1, rest.size()));
        }
        return isRead;
    }

    bool Close(const wpstring& name) {
        return std::erase_if(files, [&name](const auto& each) { return each.first == name; }) != 0;
    }

private:
    platform::File* Find(const wpstring& name) {
        const auto found = std::ranges::find(files, name, &OpenFile::first);
        return found == files.end() ? nullptr : &found->second;
    }
    static bool Write(platform::File& file, std::u16string_view text) {
        const size_t size = text.size() * sizeof(char16_t);
        return file.Write(text.data(), size) == size;
    }
    static bool HasMark(const platform::File& file) {
        char16_t first = 0;
        return file.ReadAt(0, &first, sizeof(first)) == sizeof(first) && first == Mark[0];
    }
    // Without the mark, it is a text of one byte a character.
    static bool ReadAll(const platform::File& file, std::u16string& text) {
        constexpr uint64_t MostBytes = 1 << 28;
        const uint64_t size = file.Size();
        if (size > MostBytes) return false;
        if (HasMark(file)) {
            text.resize(size / sizeof(char16_t) - 1);
            const size_t bytes = text.size() * sizeof(char16_t);
            return file.ReadAt(sizeof(char16_t), text.data(), bytes) == bytes;
        }
        std::string narrow(size, 0);
        if (file.ReadAt(0, narrow.data(), size) != size) return false;
        text = PString(std::string_view(narrow)).ToWide().AsView();
        return true;
    }

    using OpenFile = std::pair<wpstring, platform::File>;
    std::vector<OpenFile> files;  // few at a time
};
TextFiles files;

constexpr NativeMethod TextFileMethods[] = {
    {1, "WriteLine", Plain<[](StaticReceiver, const wpstring& name, const wpstring& text) {
         return files.WriteLine(name, u"", text);
     }>},
    {2, "ReadLines", Plain<[](OrnContext& context, StaticReceiver, const wpstring& name, OrnReferred<RArray> lines) {
         lines->elements.Clear();
         return files.ReadLines(
             name, [&](const wpstring& line) { lines->Add(NativeCall::NewObject(context.Machine(), line)); });
     }>},
    {3, "Open", Plain<[](StaticReceiver, const wpstring& name, bool forReading, bool append) {
         return files.Open(name, forReading, append);
     }>},
    {4, "Close", Plain<[](StaticReceiver, const wpstring& name) { return files.Close(name); }>},
    {5, "WriteStampedLine", Plain<[](StaticReceiver, const wpstring& name, const wpstring& text) {
         char stamp[64];
         const size_t length = FormatLocalTime(stamp, sizeof(stamp), "<%b %d %Y, %H:%M:%S>  ");
         return files.WriteLine(name, PString(std::string_view(stamp, length)).ToWide().AsView(), text);
     }>},
};

const NativeType textFiles(38, "TextFiles", TextFileMethods);

}  // namespace
