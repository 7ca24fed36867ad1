#pragma once

// Movie files, on the libraries of libav. These are many and large, so they lie behind a library of ours that is loaded
// with the first movie.

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

namespace platform {

struct MovieFormat {
    uint32_t width = 0;
    uint32_t height = 0;
    double framesPerSecond = 0;  // 0: it does not say
};

// The next picture of a movie, or a piece of its sound.
struct MoviePiece {
    double time = 0;                // seconds after the beginning
    std::vector<uint32_t> picture;  // rows from the top, 0xFFRRGGBB each
    std::vector<int16_t> sound;     // as AudioVoice::Append takes it
};

class MovieReader {
public:
    // Null when the file is no movie that can be shown; `problem` says why.
    static std::unique_ptr<MovieReader> Open(const std::string& path, std::string& problem);
    virtual ~MovieReader() = default;

    virtual const MovieFormat& Format() const = 0;
    // False at the end.
    virtual bool Read(MoviePiece& out) = 0;
};

class MovieWriter {
public:
    // Width and height are even.
    static std::unique_ptr<MovieWriter> Create(const std::string& path, const MovieFormat& format,
                                               std::string& problem);
    virtual ~MovieWriter() = default;

    virtual bool AddPicture(std::span<const uint32_t> pixels) = 0;
    virtual bool AddSound(std::span<const int16_t> stereo) = 0;
    // Without it the file is of no use.
    [[nodiscard]] virtual bool Finish() = 0;
};

// What the library behind it has.
using OpenMovieFunction = MovieReader*(const char* path, std::string& problem);
using CreateMovieFunction = MovieWriter*(const char* path, const MovieFormat& format, std::string& problem);

}  // namespace platform
