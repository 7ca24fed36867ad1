// Makes the movie that the game begins with:
//
//     title [ "Tovar 2" ]  size [ 960 540 ]  seconds [ 12 ]
//     lamp [ 6 ]  written [ 8 ]       # when the lamp is lit, and when the title appears
//     loudness [ -16 ]  sound [ noise [ ... ] ... ]      # WaveRecipe.h tells what it may have

#include "platform/Movie.h"

#include <cstdio>

#include "core/document/PFileParser.h"
#include "platform/Audio.h"
#include "tools/datamaker/Command.h"
#include "tools/datamaker/kinds/sound/MoviePainter.h"
#include "tools/datamaker/kinds/sound/NumberFields.h"
#include "tools/datamaker/kinds/sound/WaveRecipe.h"

namespace {

// What a recipe can set with numbers. A field that it leaves out keeps the value given here.
struct Movie {
    float width = 960, height = 540, seconds = 12, lamp = 6, written = 8, loudness = -16;
};
// The members stand in the order of the numbers in the text: size [ 960 540 ] sets the width, then
// the height.
constexpr NumberField<Movie> MovieFields[] = {
    {"size", {&Movie::width, &Movie::height}},
    {"seconds", {&Movie::seconds}},
    {"lamp", {&Movie::lamp}},
    {"written", {&Movie::written}},
    {"loudness", {&Movie::loudness}},
};

// Builds the sound from the recipe's children, then doubles the samples for two channels: 5, -3
// becomes 5, 5, -3, -3. A child that fails is reported and the rest still run; MakeMovie stops on
// the counted errors afterwards.
std::vector<int16_t> MakeMovieSound(const PFileNode* recipe, const Movie& movie) {
    WaveMaker wave(platform::AudioVoice::StreamRate, movie.seconds, 1, false);
    for (uint32_t i = 0; recipe && i < recipe->ChildCount(); i++) {
        if (!AddToWave(*recipe->GetChild(i), wave)) recipe->GetChild(i)->ReportError("this makes no sound");
    }
    std::vector<int16_t> stereo;
    for (const int16_t sample : wave.Finish(movie.loudness))
        stereo.insert(stereo.end(), 2, sample);
    return stereo;
}

// Returns false, so that a caller can report and leave in one statement.
bool Fail(const std::string& problem) {
    return std::fprintf(stderr, "%s\n", problem.c_str()), false;
}

bool MakeMovie(const Arguments& arguments) {
    PFileNode document;
    Movie movie;
    document.SetDiagnosticsName(arguments[0].c_str());
    if (!PFileParser().ParseFile(document, arguments[0].c_str())) return Fail(arguments[0] + " cannot be read");
    const PFileNode *title = nullptr, *recipe = nullptr;
    for (const RefHandle<PFileNode>& node : document.Children()) {
        if (node->ValueIs("title")) {
            title = node.Get();
        } else if (node->ValueIs("sound")) {
            recipe = node.Get();
        } else if (!ReadNumberField<Movie>(*node, MovieFields, movie)) {
            node->ReportError("\"%s\" has no meaning here", node->GetString());
        }
    }
    constexpr float Smallest = 64, Largest = 2048, Longest = 300;
    // Written as a negated "within the limits", so that a NaN is refused as well. It comes before
    // the sound and the painter, whose work grows with these numbers.
    if (!(movie.width >= Smallest && movie.width <= Largest && movie.height >= Smallest && movie.height <= Largest) ||
        !(movie.seconds > 0 && movie.seconds <= Longest)) {
        return Fail("a movie has 64 to 2048 pixels each way, and up to 300 seconds");
    }
    const std::vector<int16_t> sound = MakeMovieSound(recipe, movie);
    // Unknown fields and bad sounds end the work here and not where they are found, so one run
    // reports them together, before a writer is created.
    if (document.Diagnostics() && document.Diagnostics()->errors) return false;

    constexpr uint32_t FramesPerSecond = 25, SamplesPerFrame = platform::AudioVoice::StreamRate / FramesPerSecond;
    // Sides are rounded down to even numbers, 961 to 960. The painter below gets the rounded sides
    // too, because its pictures must match the writer's format.
    const platform::MovieFormat format{static_cast<uint32_t>(movie.width) & ~1u,
                                       static_cast<uint32_t>(movie.height) & ~1u, FramesPerSecond};
    MoviePainter painter(static_cast<int>(format.width), static_cast<int>(format.height),
                         {movie.seconds, movie.lamp, movie.written,
                          title ? std::u16string(title->GetChildString(0).ToWide().Text()) : std::u16string()});
    std::string problem;
    const auto writer = platform::MovieWriter::Create(arguments[1], format, problem);
    if (!writer) return Fail(problem);
    bool isWritten = true;
    // 12 seconds make the frames 0 to 299. A started frame counts: 0.5 seconds make 13 of them.
    for (size_t frame = 0, heard = 0; isWritten && static_cast<float>(frame) < movie.seconds * FramesPerSecond;
         frame++) {
        // Counts single values, two for each moment, hence the factor 2. Once the sound is used
        // up, next equals heard and the remaining pictures get an empty span.
        const size_t next = std::min(heard + 2 * SamplesPerFrame, sound.size());
        isWritten = writer->AddPicture(painter.Paint(static_cast<float>(frame) / FramesPerSecond)) &&
                    writer->AddSound(std::span(sound).subspan(heard, next - heard));
        heard = next;
    }
    // Finish runs only if the pictures and sounds were accepted; a failure in either place ends in
    // the same message.
    return (isWritten && writer->Finish()) || Fail(arguments[1] + " cannot be written");
}

const Command movie("movie", "SOURCE FILE", "makes a movie from its recipe", 2, MakeMovie);

}  // namespace
