// Takes pictures out of a movie, one a second.

#include <cstdio>

#include "platform/File.h"
#include "platform/Format.h"
#include "platform/ImageFile.h"
#include "platform/Movie.h"
#include "tools/show/Verb.h"

static int ShowMovie(Verb::Arguments arguments) {
    if (arguments.size() != 2) return Verb::Misused;
    std::string problem, png;
    const auto movie = platform::MovieReader::Open(arguments[0], problem);
    if (!movie) return std::fprintf(stderr, "%s\n", problem.c_str()), 1;
    const auto& [width, height, framesPerSecond] = movie->Format();
    std::printf("%u by %u, %.2f pictures a second\n", width, height, framesPerSecond);
    int second = 0;
    for (platform::MoviePiece piece; movie->Read(piece);) {
        // The first picture goes out at once, the next when its time reaches 1. At most one is
        // written for each piece, so after a gap several neighbours follow each other and the
        // numbers of the files stay without holes.
        if (piece.picture.empty() || piece.time < second) continue;
        // The view only points into the piece, so the picture must be encoded before the next
        // Read. Rows lie close together, four bytes to a pixel.
        const platform::PictureView view{width, height, 4, size_t{width} * 4,
                                         reinterpret_cast<std::byte*>(piece.picture.data())};
        const std::string path = platform::Format("%s/%02d.png", arguments[1], second++);
        if (!platform::EncodePng(view, png) || !platform::WriteWholeFile(path, png))
            return std::fprintf(stderr, "cannot write %s\n", path.c_str()), 1;
    }
    return 0;
}
static const Verb movie("movie", "FILE FOLDER: pictures out of a movie, one a second", ShowMovie);
