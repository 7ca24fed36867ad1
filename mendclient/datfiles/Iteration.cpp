#include "mendclient/datfiles/Iteration.h"

#include <algorithm>
#include <cstring>

#include "online/crypto/CryptProvider.h"

namespace online {

namespace {

constexpr uint32_t HashSize = 16;

template <class Item>
void SerializeList(OrvelleArchive& archive, std::vector<Item>& items) {
    auto count = static_cast<uint32_t>(items.size());
    archive.Fields(count);
    if (!archive.IsWriting()) {
        items.clear();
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
    OrvelleArchive archive;
    SmartBuffer hash;
    archive.BeginWrite();
    std::byte* const place = archive.Take(HashSize);
    if (!place) return {};
    Serialize(archive);
    if (archive.HasFailed()) return {};
    SmartBuffer packed = archive.Written();
    if (!Hash(packed.Tail(HashSize), hash)) return {};
    std::memcpy(packed.Data(), hash.Data(), HashSize);
    return packed;
}

bool Iteration::UnPack(const SmartBuffer& packed) {
    SmartBuffer hash;
    if (packed.Size() <= HashSize || !Hash(packed.Tail(HashSize), hash)) return false;
    OrvelleArchive archive;
    return std::memcmp(packed.Data(), hash.Data(), HashSize) == 0 && archive.Read(*this, packed.Tail(HashSize)) &&
           archive.Remaining() == 0;
}

Iteration::DataFile Iteration::Compare(const PSString& name, DatFile& before, DatFile& after) {
    DataFile changed{name, {}};
    DatFileBuffer old, now;
    for (const uint32_t id : after.GetFileIds()) {
        if (id == DatFile::HistoryId || !after.ReadFile(id, now)) continue;
        if (before.FindFile(id) && before.ReadFile(id, old) && std::ranges::equal(old.Bytes(), now.Bytes())) continue;
        Change& change = changed.changes.emplace_back(id);
        if (change.contents.Resize(now.length)) std::memcpy(change.contents.Data(), now.data.get(), now.length);
    }
    for (const uint32_t id : before.GetFileIds())
        if (id != DatFile::HistoryId && !after.FindFile(id)) changed.changes.emplace_back(id);
    return changed;
}

uint32_t LastIteration(DatFile& file) {
    DatFileHistory history;
    uint32_t last = 0;
    if (!file.FindFile(DatFile::HistoryId) || !file.ReadHistory(history)) return last;
    for (const int32_t each : history.Values())
        if (each == static_cast<int32_t>(last + 1)) last++;
    return last;
}

}  // namespace online
