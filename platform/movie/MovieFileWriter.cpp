// Writes movies in one form, which every player knows: MPEG-4 pictures and MP2 sound.

#include <algorithm>
#include <cmath>

#include "platform/Movie.h"
#include "platform/movie/Libav.h"

namespace platform {

namespace {

// Calls go in the order Create, then AddPicture and AddSound as needed, then Finish. Each track
// counts its own time in written, so pictures and sound may be added in turns of any length.
class MovieFileWriter final : public MovieWriter {
public:
    ~MovieFileWriter() override {
        if (!file) return;
        // Finish closes the file as well, but avio_closep leaves null behind and accepts it, so
        // nothing is closed twice.
        avio_closep(&file->pb);
        avformat_free_context(file);
    }

    bool Create(const char* path, const MovieFormat& format) {
        if (avformat_alloc_output_context2(&file, nullptr, "avi", path) < 0) return false;
        AVCodecContext* const video = AddTrack(pictures, AV_CODEC_ID_MPEG4);
        AVCodecContext* const audio = AddTrack(sound, AV_CODEC_ID_MP2);
        if (!video || !audio) return false;
        video->width = static_cast<int>(format.width);
        video->height = static_cast<int>(format.height);
        video->pix_fmt = AV_PIX_FMT_YUV420P;
        // One unit of time is one picture, 1/25 s at 25 pictures per second, so the number of a
        // picture is also its time stamp.
        video->time_base = av_d2q(1 / format.framesPerSecond, 100000);
        // Asks for constant quality instead of a bit rate. The codec expects the quantiser, here
        // 3, in lambda units.
        video->flags |= AV_CODEC_FLAG_QSCALE;
        video->global_quality = 3 * FF_QP2LAMBDA;
        audio->sample_rate = SoundRate;
        audio->sample_fmt = AV_SAMPLE_FMT_S16;
        audio->bit_rate = 192000;
        // Sound counts time in samples per channel, which is what EncodeSound adds up.
        audio->time_base = {1, SoundRate};
        av_channel_layout_default(&audio->ch_layout, 2);
        // The codecs come first, because the header is made from their parameters. The file is not
        // created on disk unless both have opened.
        return OpenTrack(pictures) && OpenTrack(sound) && avio_open(&file->pb, path, AVIO_FLAG_WRITE) >= 0 &&
               avformat_write_header(file, nullptr) >= 0;
    }

    bool AddPicture(std::span<const uint32_t> pixels) override {
        AVCodecContext* const codec = pictures.codec.get();
        // The scaler reads width times height pixels from the span, so another size must not get
        // through.
        if (pixels.size() != static_cast<size_t>(codec->width) * static_cast<size_t>(codec->height)) return false;
        // Width and height are the same on both sides: only the colours are converted.
        scaler.reset(sws_getCachedContext(scaler.release(), codec->width, codec->height, PictureFormat, codec->width,
                                          codec->height, codec->pix_fmt, SWS_BILINEAR, nullptr, nullptr, nullptr));
        const FramePointer frame(av_frame_alloc());
        frame->format = codec->pix_fmt;
        frame->width = codec->width;
        frame->height = codec->height;
        frame->pts = pictures.written++;
        if (!scaler || av_frame_get_buffer(frame.get(), 0) < 0) return false;
        const uint8_t* const rows[] = {reinterpret_cast<const uint8_t*>(pixels.data())};
        const int pitch[] = {codec->width * static_cast<int>(sizeof(uint32_t))};
        sws_scale(scaler.get(), rows, pitch, 0, codec->height, frame->data, frame->linesize);
        return Encode(pictures, frame.get());
    }

    // The codec takes samples in portions of its own.
    bool AddSound(std::span<const int16_t> stereo) override {
        waiting.insert(waiting.end(), stereo.begin(), stereo.end());
        // The frame size counts samples per channel and the vector holds two values for each. MP2
        // takes 1152, so a portion is 2304 values; of 3000 waiting, 696 stay for the next call.
        const size_t portion = 2 * static_cast<size_t>(sound.codec->frame_size);
        size_t taken = 0;
        for (; waiting.size() - taken >= portion; taken += portion) {
            if (!EncodeSound({&waiting[taken], portion})) return false;
        }
        // Erased once after the loop, so that the rest is not moved for every portion.
        waiting.erase(waiting.begin(), waiting.begin() + static_cast<ptrdiff_t>(taken));
        return true;
    }

    bool Finish() override {
        // The order matters: the last, shorter portion of sound goes in before the codecs are
        // drained, and the trailer follows the last packet. Closing counts as well, since buffered
        // data may fail to be written only then. Drained codecs take no more frames.
        return (waiting.empty() || EncodeSound(waiting)) && Encode(pictures, nullptr) && Encode(sound, nullptr) &&
               av_write_trailer(file) >= 0 && avio_closep(&file->pb) >= 0;
    }

private:
    struct Track {
        CodecPointer codec;
        AVStream* stream = nullptr;
        int64_t written = 0;
    };

    AVCodecContext* AddTrack(Track& track, AVCodecID id) {
        const AVCodec* const encoder = avcodec_find_encoder(id);
        if (!encoder) return nullptr;
        track.codec.reset(avcodec_alloc_context3(encoder));
        // The stream belongs to the file and is freed with it, whereas the codec belongs to the
        // track.
        track.stream = avformat_new_stream(file, encoder);
        return track.stream ? track.codec.get() : nullptr;
    }

    bool OpenTrack(Track& track) {
        // This is only a wish: writing the header may set another time base, which is why Encode
        // rescales each packet.
        track.stream->time_base = track.codec->time_base;
        return avcodec_open2(track.codec.get(), nullptr, nullptr) >= 0 &&
               avcodec_parameters_from_context(track.stream->codecpar, track.codec.get()) >= 0;
    }

    bool EncodeSound(std::span<const int16_t> stereo) {
        const FramePointer frame(av_frame_alloc());
        frame->format = sound.codec->sample_fmt;
        frame->sample_rate = SoundRate;
        frame->nb_samples = static_cast<int>(stereo.size() / 2);
        frame->pts = sound.written;
        if (av_channel_layout_copy(&frame->ch_layout, &sound.codec->ch_layout) < 0 ||
            av_frame_get_buffer(frame.get(), 0) < 0) {
            return false;
        }
        // Stereo samples in this format are interleaved, so all of them lie in the first plane.
        std::ranges::copy(std::as_bytes(stereo), reinterpret_cast<std::byte*>(frame->data[0]));
        sound.written += frame->nb_samples;
        return Encode(sound, frame.get());
    }

    // No frame: whatever the codec still has.
    bool Encode(Track& track, const AVFrame* frame) {
        if (avcodec_send_frame(track.codec.get(), frame) < 0) return false;
        // One frame may yield no packet or several, so the loop runs until the codec has none
        // ready.
        while (avcodec_receive_packet(track.codec.get(), packet.get()) >= 0) {
            av_packet_rescale_ts(packet.get(), track.codec->time_base, track.stream->time_base);
            packet->stream_index = track.stream->index;
            // Writing takes over the contents of the packet and leaves it blank for the next
            // round. It also sorts the packets of both streams by time.
            if (av_interleaved_write_frame(file, packet.get()) < 0) return false;
        }
        return true;
    }

    AVFormatContext* file = nullptr;
    Track pictures, sound;
    PacketPointer packet{av_packet_alloc()};
    ScalerPointer scaler;
    std::vector<int16_t> waiting;
};

}  // namespace

extern "C" [[gnu::visibility("default")]] MovieWriter* CreateMovie(const char* path, const MovieFormat& format,
                                                                   std::string& problem) {
    av_log_set_level(AV_LOG_QUIET);
    auto writer = std::make_unique<MovieFileWriter>();
    // The rate is tested first because Create divides by it.
    if (format.framesPerSecond > 0 && writer->Create(path, format)) return writer.release();
    problem = std::string("no movie can be written to ") + path;
    return nullptr;
}

}  // namespace platform
