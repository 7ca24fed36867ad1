// Reads movies of any form that libav knows.

#include <algorithm>
#include <cmath>

#include "platform/Movie.h"
#include "platform/movie/Libav.h"

namespace platform {

namespace {

// Reads packets in file order, sends each to the decoder of its stream and hands out one decoded
// frame per Read, as either picture or sound. Both tracks share one packet and one frame, which
// are therefore emptied after each use.
class MovieFileReader final : public MovieReader {
public:
    // This also holds after a failed Open, because avformat_open_input then leaves the pointer
    // null and closing accepts null.
    ~MovieFileReader() override { avformat_close_input(&file); }

    bool Open(const char* path) {
        if (avformat_open_input(&file, path, nullptr, nullptr) < 0 || avformat_find_stream_info(file, nullptr) < 0)
            return false;
        pictures.Open(file, AVMEDIA_TYPE_VIDEO);
        // Sound is optional: without a usable stream its codec stays null, and Read passes over
        // the track. Pictures are required, as the next check shows.
        sound.Open(file, AVMEDIA_TYPE_AUDIO);
        constexpr int Largest = 4096;
        const AVCodecContext* const codec = pictures.codec.get();
        // The limit also bounds memory: 4096 by 4096 pixels of four bytes make 64 MiB for one
        // picture.
        if (!codec || codec->width <= 0 || codec->height <= 0 || codec->width > Largest || codec->height > Largest)
            return false;
        format.width = static_cast<uint32_t>(codec->width);
        format.height = static_cast<uint32_t>(codec->height);
        const AVRational rate = file->streams[pictures.index]->avg_frame_rate;
        constexpr double Slowest = 0.1;
        // An unknown rate can be 0/0, so both parts are tested before the division. If it is
        // rejected, the format keeps its initial value.
        if (rate.num > 0 && rate.den > 0 && av_q2d(rate) >= Slowest) format.framesPerSecond = av_q2d(rate);
        return packet && frame;
    }

    const MovieFormat& Format() const override { return format; }

    bool Read(MoviePiece& out) override {
        for (;;) {
            // Both decoders are emptied before another packet is read, since a decoder with frames
            // still waiting may refuse new input.
            if (Take(pictures, out) || Take(sound, out)) return true;
            // This is reached only when the decoders have nothing left, so the frames they held
            // back at the end are not lost.
            if (isAtEnd) return false;
            // A read error counts as the end of the movie too.
            isAtEnd = av_read_frame(file, packet.get()) < 0;
            // What a codec still has comes out at the end. One damaged packet spoils no movie.
            for (Track* const track : {&pictures, &sound}) {
                if (!track->codec) continue;
                if (isAtEnd || packet->stream_index == track->index)
                    (void)avcodec_send_packet(track->codec.get(), isAtEnd ? nullptr : packet.get());
            }
            av_packet_unref(packet.get());
        }
    }

private:
    struct Track {
        void Open(AVFormatContext* from, AVMediaType kind) {
            const AVCodec* decoder = nullptr;
            index = av_find_best_stream(from, kind, -1, -1, &decoder, 0);
            if (index < 0 || !decoder) return;
            codec.reset(avcodec_alloc_context3(decoder));
            if (!codec || avcodec_parameters_to_context(codec.get(), from->streams[index]->codecpar) < 0 ||
                avcodec_open2(codec.get(), decoder, nullptr) < 0) {
                // A null codec is the mark of an unusable track, even if its index is valid.
                codec.reset();
            }
        }
        CodecPointer codec;
        int index = -1;
        double next = 0;  // when the next piece is due
    };

    bool Take(Track& track, MoviePiece& out) {
        if (!track.codec || avcodec_receive_frame(track.codec.get(), frame.get()) < 0) return false;
        out.time = TakeTime(track);
        // The caller may pass the same piece again, so what it held before must go: a piece
        // carries either picture or sound.
        out.picture.clear();
        out.sound.clear();
        &track == &pictures ? TakePicture(out) : TakeSound(out);
        av_frame_unref(frame.get());
        return true;
    }

    // Counts from the beginning, whatever the file calls that. What has no time, or one that is far off, follows what
    // came before.
    double TakeTime(Track& track) const {
        constexpr double LongestGap = 30;
        const double unit = av_q2d(file->streams[track.index]->time_base);
        // The start time of the file counts in units of AV_TIME_BASE, time stamps in those of
        // their stream. Both become seconds before they are subtracted.
        const double start =
            file->start_time != AV_NOPTS_VALUE ? static_cast<double>(file->start_time) / AV_TIME_BASE : 0;
        const double told = static_cast<double>(frame->best_effort_timestamp) * unit - start;
        const bool isTold = frame->best_effort_timestamp != AV_NOPTS_VALUE;
        // With a unit of 1/1000 and a start of 1 s, stamp 5000 tells 4 s. If 3.96 s was expected,
        // 4 is taken; if a damaged stamp told 100 s, it would be 3.96.
        const double time = isTold && std::abs(told - track.next) <= LongestGap ? told : track.next;
        constexpr double UsualRate = 25;
        // Sound lasts as long as its samples, so 1024 at 48000 per second make about 0.021 s. A
        // picture lasts one step of the frame rate.
        const double length = &track == &sound
                                  ? static_cast<double>(frame->nb_samples) / std::max(frame->sample_rate, 1)
                                  : 1 / (format.framesPerSecond > 0 ? format.framesPerSecond : UsualRate);
        track.next = time + length;
        return time;
    }

    void TakePicture(MoviePiece& out) {
        const int width = static_cast<int>(format.width), height = static_cast<int>(format.height);
        // The old scaler is given up first, because this call either returns it again or frees it
        // and makes another. Frames that change size in mid-movie are thus still scaled to the
        // size in the format.
        scaler.reset(sws_getCachedContext(scaler.release(), frame->width, frame->height,
                                          static_cast<AVPixelFormat>(frame->format), width, height, PictureFormat,
                                          SWS_BILINEAR, nullptr, nullptr, nullptr));
        // The vector was cleared by Take, so this fills it with zeros, which remain if there is no
        // scaler.
        out.picture.resize(size_t{format.width} * format.height);
        uint8_t* const rows[] = {reinterpret_cast<uint8_t*>(out.picture.data())};
        const int pitch[] = {width * static_cast<int>(sizeof(uint32_t))};
        if (scaler) sws_scale(scaler.get(), frame->data, frame->linesize, 0, frame->height, rows, pitch);
    }

    struct SoundForm {
        int format = 0, rate = 0, channels = 0;
        bool operator==(const SoundForm&) const = default;
    };

    void TakeSound(MoviePiece& out) {
        // A damaged packet may come out in another form than those before it.
        const SoundForm form{frame->format, frame->sample_rate, frame->ch_layout.nb_channels};
        if (!resampler || form != soundForm) {
            soundForm = form;
            AVChannelLayout stereo;
            av_channel_layout_default(&stereo, 2);
            SwrContext* made = nullptr;
            swr_alloc_set_opts2(&made, &stereo, AV_SAMPLE_FMT_S16, SoundRate, &frame->ch_layout,
                                static_cast<AVSampleFormat>(frame->format), frame->sample_rate, 0, nullptr);
            // Ownership is taken before swr_init, so that a resampler that fails to start is still
            // freed.
            resampler.reset(made);
            if (!made || swr_init(made) < 0) return;
        }
        // This is an upper bound that includes samples the resampler holds back. Stereo needs two
        // values for each, so room for 1024 means 2048 values, cut down below to what really came
        // out.
        const int room = std::max(swr_get_out_samples(resampler.get(), frame->nb_samples), 0);
        out.sound.resize(2 * static_cast<size_t>(room));
        uint8_t* samples[] = {reinterpret_cast<uint8_t*>(out.sound.data())};
        const int count = swr_convert(resampler.get(), samples, room, const_cast<const uint8_t**>(frame->extended_data),
                                      frame->nb_samples);
        out.sound.resize(2 * static_cast<size_t>(std::max(count, 0)));
    }

    MovieFormat format;
    AVFormatContext* file = nullptr;
    Track pictures, sound;
    PacketPointer packet{av_packet_alloc()};
    FramePointer frame{av_frame_alloc()};
    ScalerPointer scaler;
    ResamplerPointer resampler;
    SoundForm soundForm;  // what it takes
    bool isAtEnd = false;
};

}  // namespace

extern "C" [[gnu::visibility("default")]] MovieReader* OpenMovie(const char* path, std::string& problem) {
    av_log_set_level(AV_LOG_QUIET);
    auto reader = std::make_unique<MovieFileReader>();
    // The caller owns the reader from here on. The problem text is written only on failure.
    if (reader->Open(path)) return reader.release();
    problem = std::string(path) + " is no movie that can be shown";
    return nullptr;
}

}  // namespace platform
