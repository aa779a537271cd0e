#include "engine/video/video_file.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libswscale/swscale.h>
}

#include <algorithm>

#include "common/errors.h"
#include "common/format.h"

namespace engine {

struct VideoFile::Data {
    AVFormatContext* Format = nullptr;
    AVCodecContext* Codec = nullptr;
    SwsContext* Scaler = nullptr;
    AVPacket* Packet = av_packet_alloc();
    AVFrame* Frame = av_frame_alloc();
    std::vector<uint8_t> Rows; // scratch, kept for its memory
    int Stream = -1;
    double TickSeconds = 0, StartTime = 0, SkipUntil = -1, Last = 0;

    ~Data() {
        sws_freeContext(Scaler);
        av_frame_free(&Frame);
        av_packet_free(&Packet);
        avcodec_free_context(&Codec);
        avformat_close_input(&Format);
    }
    bool Decode();
    void Convert(VideoPicture& picture);
};

static void Check(int result, const std::string& url) {
    if (result >= 0) return;
    char text[AV_ERROR_MAX_STRING_SIZE] = {};
    av_strerror(result, text, sizeof text);
    throw common::DataError(common::Format("{0}: {1}", url, std::string(text)));
}

VideoFile::VideoFile(const std::string& url, const std::atomic<bool>& isGivenUp) : m_data(new Data) {
    av_log_set_level(AV_LOG_FATAL); // errors are reported as exceptions instead
    m_data->Format = avformat_alloc_context();
    m_data->Format->interrupt_callback.opaque = const_cast<std::atomic<bool>*>(&isGivenUp);
    m_data->Format->interrupt_callback.callback = [](void* givenUp) {
        return int(static_cast<std::atomic<bool>*>(givenUp)->load());
    };
    // A file from the web must not refer to files on this device.
    AVDictionary* options = nullptr;
    bool isWeb = url.find("://") != url.npos;
    av_dict_set(&options, "protocol_whitelist", isWeb ? "http,https,tcp,tls" : "file", 0);
    int result = avformat_open_input(&m_data->Format, url.c_str(), nullptr, &options);
    av_dict_free(&options);
    Check(result, url);
    Check(avformat_find_stream_info(m_data->Format, nullptr), url);
    const AVCodec* codec = nullptr;
    m_data->Stream = av_find_best_stream(m_data->Format, AVMEDIA_TYPE_VIDEO, -1, -1, &codec, 0);
    Check(m_data->Stream, url);
    const AVStream& stream = *m_data->Format->streams[m_data->Stream];
    m_data->TickSeconds = av_q2d(stream.time_base);
    if (stream.start_time != AV_NOPTS_VALUE) m_data->StartTime = double(stream.start_time) * m_data->TickSeconds;
    m_data->Codec = avcodec_alloc_context3(codec);
    Check(avcodec_parameters_to_context(m_data->Codec, stream.codecpar), url);
    Check(avcodec_open2(m_data->Codec, codec, nullptr), url);
    bool isSane = m_data->Codec->width > 0 && m_data->Codec->width <= 4096 && m_data->Codec->height <= 4096;
    if (!isSane) throw common::DataError(url + ": its frames have an invalid size");
}
VideoFile::~VideoFile() = default;

double VideoFile::Length() const {
    return m_data->Format->duration > 0 ? double(m_data->Format->duration) / AV_TIME_BASE : 0;
}

double VideoFile::PictureSeconds() const {
    double rate = av_q2d(m_data->Format->streams[m_data->Stream]->avg_frame_rate);
    return rate > 0 ? 1 / rate : 0.04;
}

bool VideoFile::Data::Decode() { // into Frame; false: end of the file
    while (true) {
        int result = avcodec_receive_frame(Codec, Frame);
        if (result == 0) return true;
        if (result != AVERROR(EAGAIN)) return false;
        do {
            av_packet_unref(Packet);
            result = av_read_frame(Format, Packet);
        } while (result >= 0 && Packet->stream_index != Stream);
        // Null: flushes the frames that the decoder still holds.
        avcodec_send_packet(Codec, result >= 0 ? Packet : nullptr);
        av_packet_unref(Packet);
    }
}

void VideoFile::Data::Convert(VideoPicture& picture) {
    picture.Width = Frame->width;
    picture.Height = Frame->height;
    constexpr size_t Block = 64; // bytes that the scaler writes at once, also behind the end of a row
    const size_t width = size_t(picture.Width) * 4, height = size_t(picture.Height);
    const size_t step = (width + Block - 1) / Block * Block;
    picture.Pixels.resize(width * height);
    Rows.resize(step * height);
    Scaler = sws_getCachedContext(Scaler, Frame->width, Frame->height, AVPixelFormat(Frame->format), Frame->width,
                                  Frame->height, AV_PIX_FMT_RGBA, SWS_BILINEAR, nullptr, nullptr, nullptr);
    if (!Scaler) throw common::DataError("unsupported pixel format");
    uint8_t* rows[] = {Rows.data()};
    const int steps[] = {int(step)};
    sws_scale(Scaler, Frame->data, Frame->linesize, 0, Frame->height, rows, steps);
    for (size_t y = 0; y < height; ++y) std::copy_n(&Rows[y * step], width, &picture.Pixels[(height - 1 - y) * width]);
}

bool VideoFile::Next(VideoPicture& picture, double& seconds) {
    while (m_data->Decode()) {
        int64_t time = m_data->Frame->best_effort_timestamp;
        seconds = time == AV_NOPTS_VALUE ? m_data->Last + PictureSeconds()
                                         : double(time) * m_data->TickSeconds - m_data->StartTime;
        m_data->Last = seconds;
        if (seconds + PictureSeconds() * 0.99 <= m_data->SkipUntil)
            continue; // between the key frame and the seek position
        m_data->Convert(picture);
        return true;
    }
    return false;
}

void VideoFile::Seek(double seconds) {
    int64_t time = int64_t((seconds + m_data->StartTime) / m_data->TickSeconds);
    if (av_seek_frame(m_data->Format, m_data->Stream, time, AVSEEK_FLAG_BACKWARD) < 0)
        av_seek_frame(m_data->Format, m_data->Stream, 0, AVSEEK_FLAG_BACKWARD | AVSEEK_FLAG_ANY);
    avcodec_flush_buffers(m_data->Codec);
    m_data->SkipUntil = seconds;
}

} // namespace engine
