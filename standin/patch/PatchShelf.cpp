/*
 * Tells clients which files and iterations there are and hands them out over HTTP. Load must come
 * first: it lists and hashes the files, applies the marks in patch.ini and keeps an enciphered
 * copy of each sealed file in memory. Answer writes the list or the plan from these tables, along
 * with the address under which Serve gives the files out. Both only read the tables, so sizes and
 * hashes stay those of the last Load, even when a file on the disk changes.
 */
#include "standin/patch/PatchShelf.h"

#include <algorithm>
#include <memory>

#include "online/crypto/Constants.h"
#include "platform/CipherKey.h"
#include "platform/CodePage.h"
#include "platform/File.h"
#include "platform/Format.h"
#include "platform/IniFile.h"

namespace standin {

namespace {

constexpr uint64_t SmallFile = 4 << 20;  // sent in one piece

std::string HexOf(std::span<const std::byte> bytes) {
    std::string text;
    for (const std::byte each : bytes)
        text += platform::Format("%02X", static_cast<uint8_t>(each));
    return text;
}

std::vector<std::byte> Md5(std::span<const std::byte> bytes) {
    platform::Digest digest(platform::Algorithm::Md5);
    return digest.Add(bytes) ? digest.Finish() : std::vector<std::byte>();
}

std::string HashOfFile(const std::string& path, uint64_t size) {
    platform::File file;
    platform::Digest digest(platform::Algorithm::Md5);
    std::vector<std::byte> room(std::min<uint64_t>(size, 1 << 20));
    if (!file.Open(path, {.sharing = platform::Sharing::All})) return {};
    // Reads as many bytes as the folder's list gave. A file that has grown since is hashed up to
    // there, and one that has shrunk gives an empty hash.
    while (size > 0) {
        const size_t read = file.Read(room.data(), std::min<uint64_t>(size, room.size()));
        if (read == 0 || !digest.Add({room.data(), read})) return {};
        size -= read;
    }
    return HexOf(digest.Finish());
}

void PutWide(Writer& writer, const std::string& text) {
    const std::u16string wide = platform::FromUtf8(text);
    writer.PutCompact(static_cast<uint32_t>(wide.size()));
    writer.PutBytes({reinterpret_cast<const uint8_t*>(wide.data()), 2 * wide.size()});
}

std::string TakeWide(Reader& reader, uint32_t length) {
    // Widened before it is doubled: in 32 bits, a length of 0x80000000 would turn into 0 and pass
    // for an empty text.
    const std::span<const uint8_t> bytes = reader.TakeBytes(2 * size_t{length});
    std::u16string text(bytes.size() / 2, u'\0');
    if (!bytes.empty()) std::memcpy(text.data(), bytes.data(), bytes.size());
    return platform::ToUtf8(text);
}

// "%20" is a blank.
std::string Unescape(std::string_view text) {
    std::string plain;
    for (size_t i = 0; i < text.size(); i++) {
        // Both digits must be there: a "%2" at the end stays as it is.
        const bool isEscape = text[i] == '%' && i + 2 < text.size();
        // The 0 in front gives stoi a digit in any case, so it does not throw: "%20" is read as
        // 020, which is 32, and "%zz" as 0.
        plain +=
            isEscape ? static_cast<char>(std::stoi("0" + std::string(text.substr(i + 1, 2)), nullptr, 16)) : text[i];
        if (isEscape) i += 2;
    }
    return plain;
}

HttpReply ReplyWithFile(const std::string& path, uint64_t size) {
    HttpReply reply{.type = "application/octet-stream"};
    // Shared, because `goesOn` outlives this call and every copy of it must read on from the same
    // place in the file.
    const auto file = std::make_shared<platform::File>();
    if (!file->Open(path, {.sharing = platform::Sharing::All})) return {.status = 404};
    const auto read = [file](uint64_t most) {
        std::string piece(most, '\0');
        piece.resize(file->Read(piece.data(), piece.size()));
        return piece;
    };
    if (size <= SmallFile) {
        reply.body = read(size);
    } else {
        // The whole size is told at the start, while the content follows in pieces of at most 1
        // MB, one for each call.
        reply.size = size;
        reply.goesOn = [read] { return read(1 << 20); };
    }
    return reply;
}

}  // namespace

// Fails without patch.ini or the folder of files; the folder of iterations may be missing.
bool PatchShelf::Load(const std::string& folder, const std::string& fileAddress) {
    address = fileAddress;
    files.clear();
    iterations.clear();
    AddFolder(folder + "/files", "");
    std::vector<platform::FolderEntry> entries;
    // AnswerCheck takes the place in this list for an iteration's number, so the order in which
    // the folder is listed matters.
    if (platform::ListFolder(folder + "/iterations", entries))
        for (const platform::FolderEntry& each : entries)
            iterations.emplace_back(folder + "/iterations/" + each.name, each.size);

    platform::IniFile special;
    if (!special.Load(folder + "/patch.ini")) return false;
    for (const std::string& name : special.Sections()) {
        const auto has = [&](const char* mark) { return special.Get(name, mark) == "yes"; };
        if (name == "product") {
            product = special.Get(name, "name");
            continue;
        }
        // This also makes an entry for a name that is not on the disk. It is listed, but has no
        // path, so Serve does not give it out.
        File& file = files[name];
        // Emptied rather than erased: the name has to stay in the list, and without a path there
        // is nothing to serve.
        if (has("deleted")) file = {};
        file.onlyWhenMissing = has("onlywhenmissing");
        file.isEarly = has("early");
        // Early files are sealed ones whose key PutFile holds back.
        file.isSealed = file.isEarly || has("sealed");
    }
    for (auto& [name, file] : files)
        if (file.isSealed) Seal(name, file);
    return platform::IsFolder(folder + "/files");
}

// `name` is the way from the top folder, empty or ending in a slash: "maps/" and "a.dat" give
// "maps/a.dat", the form in which Serve looks files up.
void PatchShelf::AddFolder(const std::string& folder, const std::string& name) {
    std::vector<platform::FolderEntry> entries;
    if (!platform::ListFolder(folder, entries)) return;
    for (const platform::FolderEntry& each : entries) {
        const std::string path = folder + "/" + each.name;
        if (each.isFolder) {
            AddFolder(path, name + each.name + "/");
        } else if (each.size <= UINT32_MAX) {  // as the list's words allow
            files[name + each.name] = {path, each.size, HashOfFile(path, each.size)};
        }
    }
}

// The key follows from the name, so that what was sealed yesterday can be opened today.
void PatchShelf::Seal(const std::string& name, File& file) {
    std::vector<std::byte> secret = Md5(std::as_bytes(std::span(name)));
    // MD5 gives 16 bytes and Triple DES wants 24, so the first 8 come again at the end. The change
    // to the last byte makes the third part differ from the first.
    secret.insert(secret.end(), secret.begin(), secret.begin() + 8);
    secret.back() ^= std::byte{0x55};
    platform::CipherKey key(platform::Algorithm::TripleDes, secret), carrier;
    std::string& sealed = file.sealed;
    if (!platform::ReadWholeFile(file.path, sealed) || !carrier.Import(std::as_bytes(std::span(online::CarrierKey))))
        return;
    size_t size = sealed.size();
    sealed.resize(key.PaddedSize(size));
    // An empty file is not enciphered and stays empty. Otherwise `size` comes back as the
    // enciphered length, to which the padded room is then cut.
    if (size > 0 && !key.Encrypt(std::as_writable_bytes(std::span(sealed)), size)) return;
    sealed.resize(size);
    file.sealedHash = HexOf(Md5(std::as_bytes(std::span(sealed))));
    // The file's key travels wrapped with the carrier key, as hexadecimal text.
    file.key = HexOf(key.Export(platform::KeyForm::Wrapped, &carrier));
}

// --- requests ---

Bytes PatchShelf::Answer(uint32_t kind, std::span<const uint8_t> request) const {
    Reader reader(request);
    reader.Take<uint8_t>();  // marks
    const auto number = reader.Take<uint32_t>();
    // Whatever is not BeginSession is taken for a check, so a new kind needs a case of its own
    // here.
    const Bytes fields = kind == BeginSession ? AnswerBegin(reader) : AnswerCheck(reader);
    // Asked only now, because the fields are read from the same reader; an answer made from a
    // broken request is dropped.
    if (reader.HasFailed()) return {};
    return Writer().Put(uint8_t{0}).Put(number).PutBytes(fields).bytes;
}

Bytes PatchShelf::AnswerBegin(Reader& request) const {
    const std::string wanted = TakeWide(request, request.TakeCompact());
    // Without a product in patch.ini, each name will do.
    const bool isKnown = product.empty() || product == wanted;
    Writer answer;
    // An unknown product gets a count of 0 and still the address, so the answer keeps its form.
    answer.Put(isKnown ? 0 : UnknownProduct).PutCompact(isKnown ? static_cast<uint32_t>(files.size()) : 0);
    if (isKnown)
        for (const auto& [name, file] : files)
            PutFile(answer, name, file);
    PutWide(answer, address);
    return answer.bytes;
}

void PatchShelf::PutFile(Writer& writer, const std::string& name, const File& file) const {
    PutWide(writer, name);
    PutWide(writer, "");
    // The size of what will be sent: the sealed form can be longer than the file. The hash after
    // it is that of the plain file, and `sealedHash` that of the sealed one.
    writer.Put(static_cast<uint32_t>(file.isSealed ? file.sealed.size() : file.size));
    PutWide(writer, file.hash);
    // The folder below the address, which must match the beginnings that Serve strips.
    PutWide(writer, file.isSealed ? "sealed" : "files");
    PutWide(writer, file.sealedHash);
    // An early file can be fetched already, but without its key it cannot be opened yet.
    const std::string key = file.isEarly ? "" : file.key;
    writer.PutCompact(static_cast<uint32_t>(key.size()));
    writer.PutBytes({reinterpret_cast<const uint8_t*>(key.data()), key.size()});
    writer.Put(uint8_t{file.onlyWhenMissing});
}

// Ten bits for the number of iterations, the rest for their size in pages of 4 KB.
Bytes PatchShelf::AnswerCheck(Reader& request) const {
    constexpr uint32_t SizeBits = 22, Page = 4096;
    constexpr uint64_t MostIterations = 1023, MostPages = (1 << SizeBits) - 1;
    const std::string wanted = TakeWide(request, request.Take<uint32_t>());
    uint32_t result = NothingToPatch, plan = 0;
    if (!product.empty() && product != wanted) result = UnknownProduct;
    if (request.Take<uint8_t>() != 0) {
        const auto size = request.Take<uint32_t>();
        const auto last = request.Take<uint32_t>();
        // The list must be a single 32-bit word, the number of iterations that the client has.
        // This error replaces that of an unknown product.
        if (size != sizeof(last)) result = BadIterationList;
        // The inner minimum keeps the difference from falling below zero: of 5 iterations, 3
        // remain after 2, and none after 9.
        const uint64_t count =
            std::min<uint64_t>(iterations.size() - std::min<size_t>(last, iterations.size()), MostIterations);
        uint64_t bytes = 0;
        for (uint64_t i = last; i < last + count; i++)
            bytes += iterations[i].second;
        if (result == NothingToPatch && count > 0) {
            result = 0;
            // Three iterations of 10000 bytes together take 3 pages, rounded up, which gives 3 <<
            // 22 | 3 = 12582915. The limit on pages keeps them out of the bits of the count.
            plan = static_cast<uint32_t>(count << SizeBits | std::min((bytes + Page - 1) / Page, MostPages));
        }
    }
    Writer answer;
    answer.Put(result);
    PutWide(answer, address);
    return answer.Put(plan).bytes;
}

// --- files ---

// Only what the list names is given out.
HttpReply PatchShelf::Serve(const HttpRequest& request) const {
    const HttpReply nothing{.status = 404, .body = "There is no such file.\n"};
    std::string path = Unescape(request.path);
    // Takes the beginning away when it is there, so each later test sees only the rest of the
    // path.
    const auto strip = [&path](std::string_view start) {
        const bool has = path.starts_with(start);
        if (has) path.erase(0, start.size());
        return has;
    };
    if (!strip("/patch/")) return nothing;
    if (strip("iterations/")) {
        // The slash makes the whole name count: "2.dat" does not find "12.dat".
        const auto found =
            std::ranges::find_if(iterations, [&](const auto& each) { return each.first.ends_with("/" + path); });
        return found != iterations.end() ? ReplyWithFile(found->first, found->second) : nothing;
    }
    const bool isSealed = strip("sealed/");
    if (!isSealed && !strip("files/")) return nothing;
    const auto found = files.find(path);
    // A sealed file is not given out under "files/", nor a plain one under "sealed/".
    if (found == files.end() || found->second.path.empty() || found->second.isSealed != isSealed) return nothing;
    if (isSealed) return {.body = found->second.sealed, .type = "application/octet-stream"};
    return ReplyWithFile(found->second.path, found->second.size);
}

}  // namespace standin
