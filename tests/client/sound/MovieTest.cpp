// Movies, made and played.

#include <random>

#include "client/sound/MoviePlayer.h"
#include "tests/client/sound/SoundStage.h"

namespace {

// Makes small movies, plays them against the test's clock and feeds damaged ones to the reader.
// MakeMovie writes the file that the tests open, with a shade for each picture that tells its
// number. Watch moves the clock on by one picture and then polls until the player has caught up,
// so a slow decoder can't make a test fail. It has to follow Play, as a movie that has not begun
// answers false when polled.
class MovieTest : public SoundStage {
protected:
    // Grey pictures that grow lighter, with a steady tone.
    void MakeMovie(uint32_t pictures) {
        std::string problem;
        const auto movie = platform::MovieWriter::Create(In("test.avi"), {64, 48, 25}, problem);
        ASSERT_TRUE(movie) << problem;
        // One picture's share of sound: 44100 / 25 = 1764 samples for each of two ears, 3528 in
        // all. Dividing the index by 2 gives both ears the same value.
        std::vector<int16_t> tone(2 * 44100 / 25);
        for (size_t i = 0; i < tone.size(); i++)
            tone[i] = static_cast<int16_t>(8000 * std::sin(static_cast<double>(i / 2) * 0.05));
        for (uint32_t i = 0; i < pictures; i++) {
            // Picture 37 has the shade 148. A shade fits its byte up to picture 63, so a movie may
            // have 64 pictures at most.
            const std::vector<uint32_t> picture(64 * 48, 0xFF000000 | (i * 4) * 0x010101);
            ASSERT_TRUE(movie->AddPicture(picture) && movie->AddSound(tone));
        }
        ASSERT_TRUE(movie->Finish());
    }
    // Each picture when it is due, however long the decoder takes. False when the movie ends before.
    bool Watch(MoviePlayer& movie, uint32_t pictures) {
        // Counted from where the number stands now, so that Watch also works for a movie that is
        // played again.
        const uint32_t first = movie.PictureNumber();
        if (!movie.PollEvents()) return false;  // its time begins
        for (uint32_t due = 1; due <= pictures; due++) {
            Pass(0.04);
            for (; movie.PictureNumber() - first < due; platform::YieldThread()) {
                if (!movie.PollEvents()) return false;
            }
        }
        return true;
    }
};

TEST_F(MovieTest, ShowsThePictureOfTheMoment) {
    MakeMovie(50);
    MoviePlayer movie(In("test.avi").c_str(), {3, 4}, sound.get());
    EXPECT_EQ(movie.Extent(), (platform::Size{64, 48}));
    EXPECT_DOUBLE_EQ(movie.FrameTime(), 0.04);
    EXPECT_FALSE(movie.PollEvents()) << "it has not begun";
    ASSERT_TRUE(movie.Play());
    EXPECT_TRUE(Watch(movie, 38));
    ASSERT_FALSE(movie.Picture().empty());
    const int shade = static_cast<int>(movie.Picture()[700] & 0xFF);
    // After 38 pictures the last one shown is number 37, as they count from 0. The tolerance of 8
    // is two steps of the shade.
    EXPECT_NEAR(shade, 37 * 4, 8);
    EXPECT_GT(Loudness(0.8, 1.2).left, 0.05);
    while (movie.PollEvents())
        Pass(0.04);
    EXPECT_EQ(movie.PictureNumber(), 50u);

    ASSERT_TRUE(movie.Play()) << "once more";
    EXPECT_TRUE(Watch(movie, 3));
    movie.Abort();
    EXPECT_FALSE(movie.PollEvents());
}

TEST_F(MovieTest, WhatIsNoMovieStaysEnded) {
    WriteFile("text.avi", "RIFF and nothing more");
    for (const char* name : {"text.avi", "missing.avi"}) {
        MoviePlayer movie(In(name).c_str(), {}, sound.get());
        EXPECT_FALSE(movie.Play());
        // A movie that could not be opened answers true here, unlike one that has run out, so the
        // caller must go by what Play answered.
        EXPECT_TRUE(movie.PollEvents());
    }
}

// No picture lies so far ahead that the player would wait for it in vain.
TEST_F(MovieTest, DamagedMoviesComeToAnEnd) {
    constexpr uint32_t Pictures = 20;
    MakeMovie(Pictures);
    std::string whole, problem;
    ASSERT_TRUE(platform::ReadWholeFile(In("test.avi"), whole));
    // A fixed seed, so that a failure comes back with the same damage.
    std::mt19937 chance(3);
    int shown = 0;
    for (int i = 0; i < 60; i++) {
        std::string damaged = whole;
        // Odd rounds hit only the first 700 bytes, where four changed bytes are likelier to strike
        // a header than in the whole file.
        const size_t headers = std::min<size_t>(whole.size(), 700), reach = i % 2 ? headers : whole.size();
        for (int hits = 0; hits < 4; hits++)
            damaged[chance() % reach] = static_cast<char>(chance());
        if (i % 3 == 0) damaged.resize(chance() % damaged.size());
        WriteFile("damaged.avi", damaged);
        const auto movie = platform::MovieReader::Open(In("damaged.avi"), problem);
        // To be refused is a fair end for a damaged movie.
        if (!movie) continue;
        double last = 0;
        for (platform::MoviePiece piece; movie->Read(piece); last = std::max(last, piece.time))
            shown += !piece.picture.empty();
        // The undamaged movie lasts 20 / 25 = 0.8 seconds; a damaged time may reach up to 600.
        EXPECT_LT(last, 30 * Pictures) << i;
    }
    // Had every file been refused, the loop above would have checked nothing.
    EXPECT_GT(shown, 0);
}

}  // namespace
