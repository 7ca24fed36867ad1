/*
 * Wraps the objects of libav in owning pointers that call the matching free function, and fixes
 * the sound rate and the picture format that both movie reader and movie writer convert to or
 * from.
 */
#pragma once

// The objects of libav, each with its own end.

#include <memory>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/channel_layout.h>
#include <libavutil/imgutils.h>
#include <libavutil/opt.h>
#include <libswresample/swresample.h>
#include <libswscale/swscale.h>
}

#include "platform/Audio.h"

namespace platform {

template <auto Free>
struct FreeByAddress {
    template <class T>
    void operator()(T* object) const {
        // These functions want the address of a pointer, which they set to null. Here that is just
        // the local copy.
        Free(&object);
    }
};
struct FreeScaler {
    void operator()(SwsContext* scaler) const { sws_freeContext(scaler); }
};

using CodecPointer = std::unique_ptr<AVCodecContext, FreeByAddress<avcodec_free_context>>;
using FramePointer = std::unique_ptr<AVFrame, FreeByAddress<av_frame_free>>;
using PacketPointer = std::unique_ptr<AVPacket, FreeByAddress<av_packet_free>>;
using ScalerPointer = std::unique_ptr<SwsContext, FreeScaler>;
using ResamplerPointer = std::unique_ptr<SwrContext, FreeByAddress<swr_free>>;

constexpr int SoundRate = AudioVoice::StreamRate;
// On a little-endian machine these bytes read as one uint32_t of the form 0xAARRGGBB.
constexpr AVPixelFormat PictureFormat = AV_PIX_FMT_BGRA;

}  // namespace platform
