/*
 * Hashes files while they are being written, on a background thread. The writer reports progress
 * through Advance and End, Run takes in a piece of the first listed file that has enough new
 * bytes, and Finish computes on the caller's thread what is left. The list has one mutex and each
 * file another, so that hashing a piece does not block the list.
 */
#include "mendclient/files/FileHash.h"

#include <algorithm>
#include <array>

#include "online/TextTools.h"

namespace online {

FileHash::FileHash(const Ref<CryptProvider>& provider) : hash(CryptHash::Create(provider, platform::Algorithm::Md5)) {}

bool FileHash::Take(const platform::File& file, uint64_t end) {
    static thread_local std::array<std::byte, 128 * 1024> room;
    while (hash && taken < end) {
        const size_t size = std::min<uint64_t>(room.size(), end - taken);
        if (file.ReadAt(taken, room.data(), size) != size || !hash->HashData({room.data(), size})) return false;
        taken += size;
    }
    return static_cast<bool>(hash);
}

PSWideString FileHash::Finish() {
    SmartBuffer value;
    return hash && hash->Finish(value) ? ToWide(HexText(value)) : PSWideString();
}

// Whoever calls this holds the mutex.
void FollowedFile::TakePiece() {
    isGood = isGood && hash.Take(file, std::min<uint64_t>(written, taken + Piece));
    // After a failure all counts as taken, so that Finish does not try again; `isGood` stays false
    // and no hash comes out.
    taken = isGood ? hash.Taken() : written.load();
}

HashFollower::~HashFollower() {
    RequestStop();
    Join();
}

void HashFollower::OnStopRequested() {
    // Run holds this mutex from its check for a stop until it waits. Without the lock the call
    // could fall between the two and be missed.
    const std::lock_guard lock(mutex);
    changed.notify_all();
}

void HashFollower::Begin(FollowedFile& file) {
    isRunning = isRunning || Start();
    const std::lock_guard lock(mutex);
    files.push_back(&file);
}

// Without the lock, which would let the writer wait. A call that the thread misses is followed by others.
void HashFollower::Advance(FollowedFile& file, uint64_t size) {
    file.written = size;
    if (file.HasWork()) changed.notify_one();
}

void HashFollower::End(FollowedFile& file) {
    file.isWhole = true;
    if (file.HasWork()) changed.notify_one();
}

PSWideString HashFollower::Finish(FollowedFile& file) {
    {
        const std::lock_guard lock(mutex);
        std::erase(files, &file);
    }
    const std::lock_guard lock(file.mutex);
    while (file.taken < file.written && !isUnwanted)
        file.TakePiece();
    file.file.Close();
    return file.isGood && file.taken == file.written ? file.hash.Finish() : PSWideString();
}

FollowedFile* HashFollower::FindWork() const {
    const auto found = std::ranges::find_if(files, &FollowedFile::HasWork);
    return found != files.end() ? *found : nullptr;
}

uint32_t HashFollower::Run() {
    std::unique_lock lock(mutex);
    while (!IsStopRequested()) {
        FollowedFile* const file = FindWork();
        if (!file) {
            changed.wait(lock);
            continue;
        }
        // Taken before the list is unlocked: Finish, which first strikes the file from the list,
        // then has to wait until this piece is done.
        std::unique_lock fileLock(file->mutex);
        lock.unlock();
        file->TakePiece();
        fileLock.unlock();
        lock.lock();
    }
    return 0;
}

}  // namespace online
