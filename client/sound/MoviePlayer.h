#pragma once

// Plays a movie: a thread of its own decodes ahead, and its owner, who polls it once a frame, shows the picture of that
// time at the place that the movie was given.
//
// One that could not be opened stays ended; Play answers false then, though PollEvents goes on answering true.

#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "core/PString.h"
#include "platform/Movie.h"
#include "platform/win/Geometry.h"

class MovieDecoder;
class SoundSystem;

class MoviePlayer {
public:
    // `system` may be null: then the movie is silent.
    MoviePlayer(const PString& fileName, platform::Point offset, SoundSystem* system);
    MoviePlayer(const MoviePlayer&) = delete;
    MoviePlayer& operator=(const MoviePlayer&) = delete;
    ~MoviePlayer();

    // From the beginning. Answers whether it plays.
    bool Play();
    // Once a frame; false once the movie has ended.
    bool PollEvents();
    // The user has seen enough.
    void Abort() { isAborted = true; }
    void Close();

    // Seconds that a picture stays, 0.03 at the least.
    double FrameTime() const { return frameTime; }
    platform::Point Place() const { return place; }
    platform::Size Extent() const { return size; }
    // What is to be seen now; empty before the first picture. The number grows with each.
    std::span<const uint32_t> Picture() const { return picture; }
    uint32_t PictureNumber() const { return number; }

private:
    void Stop();

    const PString path;
    const platform::Point place;
    SoundSystem* const sound;
    platform::Size size{};
    double frameTime = 0;
    std::unique_ptr<platform::MovieReader> movie;  // until it plays
    std::unique_ptr<MovieDecoder> decoder;         // while it plays
    bool isOpen = false;
    bool isAborted = false;
    std::optional<double> start;
    std::vector<uint32_t> picture;
    double pictureTime = 0;
    uint32_t number = 0;
};
