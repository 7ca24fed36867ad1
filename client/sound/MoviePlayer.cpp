/*
 * Plays a movie from two queues, pictures and sound, which a decoder thread fills and PollEvents
 * empties by the clock. Play hands the reader over to a new decoder, and Stop destroys that
 * decoder, which ends and joins its thread. The queues and the end mark are shared under the
 * decoder's lock; everything in the player itself belongs to the thread that polls.
 */
#include "client/sound/MoviePlayer.h"

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <mutex>

#include "client/services/CrashReporter.h"
#include "client/sound/SoundSystem.h"
#include "core/GameClock.h"
#include "core/Thread.h"

// Keeps some pictures and their sound ready.
class MovieDecoder final : public Thread {
public:
    explicit MovieDecoder(std::unique_ptr<platform::MovieReader> from) : movie(std::move(from)) {}
    ~MovieDecoder() override {
        // The thread has to be gone before the queues, the lock and the reader that it uses are
        // destroyed.
        RequestStop();
        Join();
    }

    enum class Track : uint8_t { Pictures, Sound };

    // The next one that is due by that time.
    bool Take(Track track, double time, platform::MoviePiece& out) {
        const std::lock_guard guard(lock);
        std::deque<platform::MoviePiece>& pieces = track == Track::Pictures ? pictures : sounds;
        // Only the front is looked at, so pieces must arrive in the order of their times.
        if (pieces.empty() || pieces.front().time > time) return false;
        out = std::move(pieces.front());
        pieces.pop_front();
        changed.notify_one();
        return true;
    }
    bool IsAtEnd() {
        const std::lock_guard guard(lock);
        return isAtEnd && pictures.empty() && sounds.empty();
    }

private:
    bool IsFull() const {
        constexpr size_t MostPictures = 12, MostSounds = 500;
        return pictures.size() >= MostPictures || sounds.size() >= MostSounds;
    }

    uint32_t Run() override {
        while (!IsStopRequested()) {
            platform::MoviePiece piece;
            // Read without the lock, so that Take need not wait for a slow decode.
            const bool isRead = movie->Read(piece);
            std::unique_lock guard(lock);
            isAtEnd = !isRead;
            if (isAtEnd) break;
            (piece.picture.empty() ? sounds : pictures).push_back(std::move(piece));
            changed.wait(guard, [this] { return !IsFull() || IsStopRequested(); });
        }
        return 0;
    }
    void OnStopRequested() override {
        // With the lock held, the notice cannot fall between the decoder's test of its condition
        // and its going to sleep.
        const std::lock_guard guard(lock);
        changed.notify_one();
    }

    const std::unique_ptr<platform::MovieReader> movie;
    std::mutex lock;
    std::condition_variable changed;
    std::deque<platform::MoviePiece> pictures, sounds;
    bool isAtEnd = false;
};

MoviePlayer::MoviePlayer(const PString& fileName, platform::Point offset, SoundSystem* system)
    : path(fileName), place(offset), sound(system) {
    std::string problem;
    movie = platform::MovieReader::Open(path.Text(), problem);
    isOpen = movie != nullptr;
    if (!isOpen) CrashReporter::DebugPrint("No movie: %s", problem);
    if (!isOpen) return;
    constexpr double Shortest = 0.03;
    const platform::MovieFormat& format = movie->Format();
    size = {static_cast<int32_t>(format.width), static_cast<int32_t>(format.height)};
    // 25 pictures a second give 0.04; 60 would give about 0.017 and are raised to 0.03, as is an
    // unknown rate.
    frameTime = std::max(format.framesPerSecond > 0 ? 1 / format.framesPerSecond : 0, Shortest);
}

MoviePlayer::~MoviePlayer() {
    Close();
}

bool MoviePlayer::Play() {
    if (!isOpen) return false;
    Stop();
    std::string problem;
    // The reader that the constructor opened serves the first Play; it went away with that
    // decoder, so a later Play opens the movie anew.
    if (!movie) movie = platform::MovieReader::Open(path.Text(), problem);
    if (!movie) return false;
    decoder = std::make_unique<MovieDecoder>(std::move(movie));
    if (!decoder->Start()) decoder.reset();
    start.reset();
    isAborted = false;
    return decoder != nullptr;
}

bool MoviePlayer::PollEvents() {
    using Track = MovieDecoder::Track;
    if (!isOpen) return true;
    if (!decoder) return false;
    constexpr double SoundAhead = 0.3;
    if (!start) start = GameClock::LocalTime();  // nobody has seen anything before
    const double now = GameClock::LocalTime() - *start;
    platform::MoviePiece piece;
    // Sound is handed over 0.3 seconds early, so that a late frame leaves no gap in it.
    while (decoder->Take(Track::Sound, now + SoundAhead, piece)) {
        if (sound) sound->AddMovieSound(piece.sound);
    }
    // After a slow frame several pictures may be due: the last one stays, though the number counts
    // them all.
    while (decoder->Take(Track::Pictures, now, piece)) {
        picture = std::move(piece.picture);
        pictureTime = piece.time;
        number++;
    }
    // The last picture keeps its full time: one due at 10.0 with a frame time of 0.04 is shown
    // until 10.04.
    if (!isAborted && (!decoder->IsAtEnd() || now < pictureTime + frameTime)) return true;
    Stop();
    return false;
}

void MoviePlayer::Stop() {
    if (decoder && sound) sound->EndMovieSound();
    decoder.reset();
}

void MoviePlayer::Close() {
    Stop();
    movie.reset();
    picture.clear();
    isOpen = false;
}
