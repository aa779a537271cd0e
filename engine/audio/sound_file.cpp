#include "engine/audio/sound_file.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/channel_layout.h>
#include <libswresample/swresample.h>
}

#include <algorithm>
#include <array>
#include <cstring>

#include "common/errors.h"

namespace engine {
namespace {

constexpr size_t MaxSamples = size_t(SoundRate) * 60 * 10; // samples: ten minutes, as a limit for damaged files
constexpr int MinRate = 4000, MaxRate = 400'000;           // samples per second; others need gigabytes to convert

struct SoundReader {
    std::string Bytes;
    size_t At = 0;
    AVIOContext* Input = nullptr;
    AVFormatContext* Format = nullptr;
    AVCodecContext* Codec = nullptr;
    SwrContext* Converter = nullptr;
    AVPacket* Packet = av_packet_alloc();
    AVFrame* Frame = av_frame_alloc();
    int Channels = 1;
    std::array<int, 3> Kind{}; // current input format of the converter: channels, rate, sample format

    explicit SoundReader(std::string bytes) : Bytes(std::move(bytes)) {}
    ~SoundReader() {
        swr_free(&Converter);
        avcodec_free_context(&Codec);
        avformat_close_input(&Format);
        if (Input) av_freep(&Input->buffer);
        avio_context_free(&Input);
        av_packet_free(&Packet);
        av_frame_free(&Frame);
    }

    static int Read(void* self, uint8_t* to, int count) {
        auto& reader = *static_cast<SoundReader*>(self);
        size_t size = std::min(size_t(count), reader.Bytes.size() - reader.At);
        if (size == 0) return AVERROR_EOF;
        std::memcpy(to, reader.Bytes.data() + reader.At, size);
        reader.At += size;
        return int(size);
    }
    static int64_t Seek(void* self, int64_t offset, int from) {
        auto& reader = *static_cast<SoundReader*>(self);
        int64_t size = int64_t(reader.Bytes.size());
        if (from & AVSEEK_SIZE) return size;
        int64_t base = from == SEEK_CUR ? int64_t(reader.At) : from == SEEK_END ? size : 0;
        reader.At = size_t(std::clamp(base + offset, int64_t(0), size));
        return int64_t(reader.At);
    }

    int Open() { // index of the best audio stream; negative: an error
        constexpr int BufferSize = 16384;
        Input =
            avio_alloc_context(static_cast<uint8_t*>(av_malloc(BufferSize)), BufferSize, 0, this, Read, nullptr, Seek);
        Format = avformat_alloc_context();
        Format->pb = Input;
        int result = avformat_open_input(&Format, nullptr, nullptr, nullptr);
        if (result >= 0) result = avformat_find_stream_info(Format, nullptr);
        const AVCodec* codec = nullptr;
        if (result >= 0) result = av_find_best_stream(Format, AVMEDIA_TYPE_AUDIO, -1, -1, &codec, 0);
        if (result < 0) return result;
        int stream = result;
        Codec = avcodec_alloc_context3(codec);
        result = avcodec_parameters_to_context(Codec, Format->streams[stream]->codecpar);
        if (result >= 0) result = avcodec_open2(Codec, codec, nullptr);
        if (result < 0) return result;
        Channels = std::min(Codec->ch_layout.nb_channels, 2);
        result = Prepare(Codec->ch_layout, Codec->sample_rate, Codec->sample_fmt);
        return result < 0 ? result : stream;
    }
    int Prepare(AVChannelLayout from, int rate, int format) {
        if (rate < MinRate || rate > MaxRate) return AVERROR(EINVAL);
        Kind = {from.nb_channels, rate, format};
        if (from.order == AV_CHANNEL_ORDER_UNSPEC) av_channel_layout_default(&from, from.nb_channels);
        AVChannelLayout to;
        av_channel_layout_default(&to, Channels);
        const int result = swr_alloc_set_opts2(&Converter, &to, AV_SAMPLE_FMT_S16, SoundRate, &from,
                                               AVSampleFormat(format), rate, 0, nullptr);
        return result < 0 ? result : swr_init(Converter);
    }

    void Convert(std::vector<int16_t>& samples, const AVFrame* frame) { // frame null: flushes the converter
        // The format may change within a file.
        if (frame && Kind != std::array{frame->ch_layout.nb_channels, frame->sample_rate, frame->format}) {
            if (samples.empty()) // the first frame: FFmpeg 7 has read the channels of a later one before
                Channels = std::min(frame->ch_layout.nb_channels, 2);
            else
                Convert(samples, nullptr);
            if (Prepare(frame->ch_layout, frame->sample_rate, frame->format) < 0)
                throw common::DataError("its format changes to an unsupported one");
        }
        int in = frame ? frame->nb_samples : 0, room = swr_get_out_samples(Converter, in);
        size_t before = samples.size();
        samples.resize(before + size_t(std::max(room, 0) * Channels));
        auto* out = reinterpret_cast<uint8_t*>(samples.data() + before);
        int made =
            swr_convert(Converter, &out, room, frame ? const_cast<const uint8_t**>(frame->extended_data) : nullptr, in);
        samples.resize(before + size_t(std::max(made, 0) * Channels));
    }
    std::vector<int16_t> Samples(int stream) {
        std::vector<int16_t> samples;
        bool hasMore = true;
        while (hasMore && samples.size() < MaxSamples * size_t(Channels)) {
            hasMore = av_read_frame(Format, Packet) >= 0;
            if (hasMore && Packet->stream_index == stream) avcodec_send_packet(Codec, Packet);
            if (!hasMore) avcodec_send_packet(Codec, nullptr);
            av_packet_unref(Packet);
            while (avcodec_receive_frame(Codec, Frame) == 0) Convert(samples, Frame);
        }
        Convert(samples, nullptr);
        return samples;
    }
};

} // namespace

SoundRef ReadSoundFile(std::string name, std::string bytes, std::string group) {
    av_log_set_level(AV_LOG_FATAL);
    SoundReader reader(std::move(bytes));
    int stream = reader.Open();
    if (stream < 0) throw common::DataError(name + ": not a supported sound file");
    std::vector<int16_t> samples = reader.Samples(stream);
    return MakeSound(std::move(name), std::move(group), reader.Channels, std::move(samples));
}

} // namespace engine
