// Reads movies of any form that libav knows.

#include "platform/Movie.h"
#include "platform/movie/Libav.h"

namespace platform {

namespace {

class MovieFileReader final : public MovieReader {
public:
    ~MovieFileReader() override { avformat_close_input(&file); }

    bool Open(const char* path) {
        if (avformat_open_input(&file, path, nullptr, nullptr) < 0 || avformat_find_stream_info(file, nullptr) < 0)
            return false;
        pictures.Open(file, AVMEDIA_TYPE_VIDEO);
        sound.Open(file, AVMEDIA_TYPE_AUDIO);
        constexpr int Largest = 4096;
        const AVCodecContext* const codec = pictures.codec.get();
        if (!codec || codec->width <= 0 || codec->height <= 0 || codec->width > Largest || codec->height > Largest)
            return false;
        format.width = static_cast<uint32_t>(codec->width);
        format.height = static_cast<uint32_t>(codec->height);
        const AVRational rate = file->streams[pictures.index]->avg_frame_rate;
        if (rate.num > 0 && rate.den > 0) format.framesPerSecond = av_q2d(rate);
        return packet && frame;
    }

    const MovieFormat& Format() const override { return format; }

    bool Read(MoviePiece& out) override {
        for (;;) {
            if (Take(pictures, out) || Take(sound, out)) return true;
            if (isAtEnd) return false;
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
                codec.reset();
            }
        }
        CodecPointer codec;
        int index = -1;
    };

    bool Take(Track& track, MoviePiece& out) {
        if (!track.codec || avcodec_receive_frame(track.codec.get(), frame.get()) < 0) return false;
        const int64_t time = frame->best_effort_timestamp;
        if (time != AV_NOPTS_VALUE)
            out.time = static_cast<double>(time) * av_q2d(file->streams[track.index]->time_base);
        out.picture.clear();
        out.sound.clear();
        &track == &pictures ? TakePicture(out) : TakeSound(out);
        av_frame_unref(frame.get());
        return true;
    }

    void TakePicture(MoviePiece& out) {
        const int width = static_cast<int>(format.width), height = static_cast<int>(format.height);
        scaler.reset(sws_getCachedContext(scaler.release(), frame->width, frame->height,
                                          static_cast<AVPixelFormat>(frame->format), width, height, PictureFormat,
                                          SWS_BILINEAR, nullptr, nullptr, nullptr));
        out.picture.resize(size_t{format.width} * format.height);
        uint8_t* const rows[] = {reinterpret_cast<uint8_t*>(out.picture.data())};
        const int pitch[] = {width * static_cast<int>(sizeof(uint32_t))};
        if (scaler) sws_scale(scaler.get(), frame->data, frame->linesize, 0, frame->height, rows, pitch);
    }

    void TakeSound(MoviePiece& out) {
        if (!resampler) {
            AVChannelLayout stereo = AV_CHANNEL_LAYOUT_STEREO;
            SwrContext* made = nullptr;
            swr_alloc_set_opts2(&made, &stereo, AV_SAMPLE_FMT_S16, SoundRate, &frame->ch_layout,
                                static_cast<AVSampleFormat>(frame->format), frame->sample_rate, 0, nullptr);
            resampler.reset(made);
            if (!made || swr_init(made) < 0) return;
        }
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
    bool isAtEnd = false;
};

}  // namespace

extern "C" [[gnu::visibility("default")]] MovieReader* OpenMovie(const char* path, std::string& problem) {
    av_log_set_level(AV_LOG_QUIET);
    auto reader = std::make_unique<MovieFileReader>();
    if (reader->Open(path)) return reader.release();
    problem = std::string(path) + " is no movie that can be shown";
    return nullptr;
}

}  // namespace platform
