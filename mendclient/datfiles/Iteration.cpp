/*
 * Packs lists of changes to data files, each package led by a hash of the rest, and finds such
 * changes by comparing two data files. SeenIterations remembers a span of iterations and the last
 * one that touched each file, so that Reach can carry a file past those that do not concern it.
 * LastIteration reads from a data file's history how far it has come.
 */
#include "mendclient/datfiles/Iteration.h"

#include <algorithm>
#include <cstring>

#include "online/crypto/CryptProvider.h"
#include "platform/Text.h"

namespace online {

namespace {

// The length of an MD5 digest in bytes.
constexpr uint32_t HashSize = 16;

template <class Item>
void SerializeList(OrvelleArchive& archive, std::vector<Item>& items) {
    auto count = static_cast<uint32_t>(items.size());
    archive.Fields(count);
    if (!archive.IsWriting()) {
        items.clear();
        // A count above the number of bytes left is refused before any item is made.
        if (archive.HasFailed() || count > archive.Remaining()) return archive.Fail();
        for (; count > 0 && !archive.HasFailed(); count--)
            items.emplace_back().Serialize(archive);
        return;
    }
    for (Item& each : items)
        each.Serialize(archive);
}

bool Hash(const SmartBuffer& bytes, SmartBuffer& hash) {
    const Ref<CryptHash> md5 = CryptHash::Create(CryptProvider::GetShared(), platform::Algorithm::Md5);
    return md5 && md5->HashData(bytes.Bytes()) && md5->Finish(hash) && hash.Size() == HashSize;
}

template <class Record>
SmartBuffer PackHashed(Record& record) {
    OrvelleArchive archive;
    SmartBuffer hash;
    archive.BeginWrite();
    // Room for the hash, which can be filled in only when the rest is written. An empty buffer as
    // the result means failure.
    std::byte* const place = archive.Take(HashSize);
    if (!place) return {};
    record.Serialize(archive);
    if (archive.HasFailed()) return {};
    SmartBuffer packed = archive.Written();
    if (!Hash(packed.Tail(HashSize), hash)) return {};
    std::memcpy(packed.Data(), hash.Data(), HashSize);
    return packed;
}

template <class Record>
bool UnPackHashed(Record& record, const SmartBuffer& packed) {
    SmartBuffer hash;
    // A package without a body is refused too, and so is one with bytes left over after the
    // record. When reading fails after the hash has matched, the record may already be partly
    // overwritten.
    if (packed.Size() <= HashSize || !Hash(packed.Tail(HashSize), hash)) return false;
    OrvelleArchive archive;
    return std::memcmp(packed.Data(), hash.Data(), HashSize) == 0 && archive.Read(record, packed.Tail(HashSize)) &&
           archive.Remaining() == 0;
}

}  // namespace

void Iteration::DataFile::Serialize(OrvelleArchive& archive) {
    archive.Fields(name);
    SerializeList(archive, changes);
}

void Iteration::Serialize(OrvelleArchive& archive) {
    archive.Fields(number);
    SerializeList(archive, files);
}

SmartBuffer Iteration::Pack() {
    return PackHashed(*this);
}

bool Iteration::UnPack(const SmartBuffer& packed) {
    return UnPackHashed(*this, packed);
}

// Lists new and differing files with their contents, then those that are gone by id alone. From
// files 1 and 2 to 2 and 3, with 2 unchanged, come 3 with contents and 1 without. The history is
// left out on both sides.
Iteration::DataFile Iteration::Compare(const PSString& name, DatFile& before, DatFile& after) {
    DataFile changed{name, {}};
    DatFileBuffer old, now;
    for (const uint32_t id : after.GetFileIds()) {
        if (id == DatFile::HistoryId || !after.ReadFile(id, now)) continue;
        // An old file that cannot be read counts as changed.
        if (before.FindFile(id) && before.ReadFile(id, old) && std::ranges::equal(old.Bytes(), now.Bytes())) continue;
        Change& change = changed.changes.emplace_back(id);
        if (change.contents.Resize(now.length)) std::memcpy(change.contents.Data(), now.data.get(), now.length);
    }
    for (const uint32_t id : before.GetFileIds())
        if (id != DatFile::HistoryId && !after.FindFile(id)) changed.changes.emplace_back(id);
    return changed;
}

void SeenIterations::Serialize(OrvelleArchive& archive) {
    archive.Fields(first, last);
    SerializeList(archive, files);
}

SmartBuffer SeenIterations::Pack() {
    return PackHashed(*this);
}

bool SeenIterations::UnPack(const SmartBuffer& packed) {
    return UnPackHashed(*this, packed);
}

// Spans that overlap or touch are joined; a gap starts afresh and forgets the files. To 5 to 8, 9
// to 10 gives 5 to 10, but 10 to 12 replaces it, as nothing is known of 9. Note must therefore
// come after Extend, or its entries may be lost.
void SeenIterations::Extend(uint32_t from, uint32_t to) {
    if (from > last + 1 || to + 1 < first) *this = {from, to, {}};
    first = std::min(first, from);
    last = std::max(last, to);
}

void SeenIterations::Note(const Iteration& iteration) {
    for (const Iteration::DataFile& changed : iteration.files) {
        const auto isChanged = [&changed](const DataFile& each) {
            return platform::CompareNoCase(each.name.CString(), changed.name.CString()) == 0;
        };
        auto known = std::ranges::find_if(files, isChanged);
        // The insertion may move the list, so its returned iterator is used from here on. The zero
        // is raised by the next step, and max lets iterations be noted in any order.
        if (known == files.end()) known = files.insert(known, {changed.name, 0});
        known->last = std::max(known->last, iteration.number);
    }
}

// Returns the iteration that the file may count as having. With a span of 3 to 9, a file at 5 last
// changed in 4 reaches 9, while one changed in 7 stays at 5. A file at 1 stays as well, since 2
// was not seen; one at 2 can go on.
uint32_t SeenIterations::Reach(const std::string& name, uint32_t had) const {
    if (had + 1 < first || had >= last) return had;
    const bool isConcerned = std::ranges::any_of(files, [&](const DataFile& each) {
        return each.last > had && platform::CompareNoCase(each.name.CString(), name.c_str()) == 0;
    });
    return isConcerned ? had : last;
}

uint32_t LastIteration(DatFile& file) {
    DatFileHistory history;
    uint32_t last = 0;
    if (!file.FindFile(DatFile::HistoryId) || !file.ReadHistory(history)) return last;
    // Counts on from 1 without gaps, in the order of the history: 1, 2, 4 gives 2, and 2, 1, 3
    // gives 1.
    for (const int32_t each : history.Values())
        if (each == static_cast<int32_t>(last + 1)) last++;
    return last;
}

}  // namespace online
