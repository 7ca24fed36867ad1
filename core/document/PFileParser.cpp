#include "core/document/PFileParser.h"

#include "core/Paths.h"
#include "core/Services.h"
#include "core/document/PFileTokenizer.h"
#include "core/document/PFileWriter.h"
#include "platform/Clock.h"

bool PFileParser::ParseFile(PFileNode& root, const PString& path, bool keepOpen) {
    using enum platform::Access;
    using enum platform::Sharing;
    CloseFile();
    platform::File file;
    const auto source = keepOpen ? ReadSource(path, {.access = ReadWrite, .sharing = None}, file)
                                 : ReadSource(path, {.access = Read, .sharing = Readers}, file);
    if (!source) {
        root.Clear();
        root.SetDiagnosticsName(path);
        root.ReportError("the file cannot be read");
        return false;
    }
    if (keepOpen) keptFile = std::move(file);
    return Parse(root, *source);
}

bool PFileParser::ParseString(PFileNode& root, const PString& text) {
    CloseFile();
    return Parse(root, *MakeRef<PFileSource>("-string-", text));
}

bool PFileParser::Parse(PFileNode& root, const PFileSource& source) const {
    root.Clear();
    root.SetString(source.name);
    root.SetDiagnosticsName(source.name);
    PFileReading reading{*this, *root.Diagnostics()};
    PString path;
    if (FullPath(source.name, path)) reading.files.push_back(path);
    return PFileTokenizer(reading, source).ReadDocument(root, 1);
}

// Refuses a file that is being read already, and documents that have no end.
bool PFileParser::ParseInclude(PFileReading& reading, PFileNode& root, const PString& path, uint32_t level) const {
    constexpr uint32_t MostIncludes = 10000;
    auto& files = reading.files;
    PString fullPath;
    if (level == PFileNode::MostLevels || ++reading.includes > MostIncludes || !FullPath(path, fullPath) ||
        std::find(files.begin(), files.end(), fullPath) != files.end()) {
        return false;
    }
    RefHandle<PFileSource>& source = reading.sources[fullPath];
    if (!source) {
        platform::File file;
        source = ReadSource(path, {}, file);
    }
    if (!source) return false;
    files.push_back(fullPath);
    const bool isRead = PFileTokenizer(reading, *source).ReadDocument(root, level);
    files.pop_back();
    return isRead;
}

void PFileParser::WaitForFile() const {
    platform::Sleep(static_cast<uint32_t>(retryDelay * 1000));
}

RefHandle<PFileSource> PFileParser::ReadSource(const PString& path, platform::FileMode mode,
                                               platform::File& file) const {
    for (uint32_t tries = retryCount; !file.Open(path.Text(), mode); WaitForFile()) {
        if (--tries == 0) return {};
    }
    constexpr uint64_t MostBytes = UINT32_MAX - 1;  // places have 32 bits
    const uint64_t size = file.Size();
    PString text;
    if (size > MostBytes || (size && file.Read(text.Allocate(static_cast<uint32_t>(size)), size) != size)) return {};
    text.Replace("\r\n", "\n");
    return MakeRef<PFileSource>(path, text);
}

StringList PFileParser::FindInclude(const PString& name, const PString& includingFile) const {
    StringList found;
    for (const PString& folder : includeFolders) {
        PString pattern(folder);
        PathAddTrailingSeparator(pattern);
        pattern.AppendString(name);
        FindFiles(pattern, found);
    }
    if (found.IsEmpty()) FindFiles(PString::Concat(PathGetDirectory(includingFile), name), found);
    if (found.IsEmpty()) {
        const PString known = Services::Get().FindSourceFile(name);
        if (!known.IsEmpty()) found.Append(known);
    }
    return found;
}

bool PFileParser::WriteFile(const PFileNode& root, const PString& path) const {
    const PString text = PFileWriter(followIncludes).Write(root);
    for (uint32_t tries = retryCount;; WaitForFile()) {
        platform::File claim;  // no other program holds the file while it is replaced
        if (claim.Open(path.Text(), {.access = platform::Access::ReadWrite, .sharing = platform::Sharing::None}) ||
            !FileExists(path)) {
            return platform::WriteWholeFile(path.Text(), text.AsView());
        }
        if (--tries == 0) return false;
    }
}

bool PFileParser::Rewrite(const PFileNode& root) {
    return Rewrite(PFileWriter(followIncludes).Write(root).AsView());
}

bool PFileParser::Rewrite(std::string_view text) {
    if (!keptFile.IsOpen()) return false;
    // A full disk is met before the old text is touched.
    const bool isWritten = keptFile.Reserve(text.size()) && keptFile.Seek(0) &&
                           keptFile.Write(text.data(), text.size()) == text.size() && keptFile.Resize(text.size()) &&
                           keptFile.Flush();
    CloseFile();
    return isWritten;
}

void PFileParser::WriteToString(const PFileNode& root, PString& out) const {
    out = PFileWriter(followIncludes).Write(root);
}

void PFileParser::WriteToWide(const PFileNode& root, wpstring& out) const {
    PString text;
    WriteToString(root, text);
    out = text.ToWide();
}
