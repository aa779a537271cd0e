#include <gtest/gtest.h>
#include <unistd.h>

#include <chrono>
#include <fstream>
#include <thread>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
}

#include "common/log.h"
#include "engine/scene/object.h"
#include "engine/scene/scene.h"
#include "engine/video/video_file.h"
#include "engine/video/video_player.h"

namespace engine {
namespace {

constexpr int PicturesASecond = 25;
int Brightness(int picture) { return 30 + picture * 8; }

// Writes a test video whose frames get brighter one by one. With a width other than 64 the right half is white.
void WriteFilm(const std::string& file, int pictures, int width = 64) {
    AVFormatContext* format = nullptr;
    avformat_alloc_output_context2(&format, nullptr, nullptr, file.c_str());
    const AVCodec* codec = avcodec_find_encoder(AV_CODEC_ID_MPEG4);
    AVStream* stream = avformat_new_stream(format, codec);
    AVCodecContext* encoder = avcodec_alloc_context3(codec);
    encoder->width = width;
    encoder->height = 48;
    encoder->pix_fmt = AV_PIX_FMT_YUV420P;
    encoder->time_base = {1, PicturesASecond};
    encoder->gop_size = 10;
    encoder->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
    ASSERT_GE(avcodec_open2(encoder, codec, nullptr), 0);
    avcodec_parameters_from_context(stream->codecpar, encoder);
    stream->time_base = encoder->time_base;
    stream->avg_frame_rate = {PicturesASecond, 1};
    avio_open(&format->pb, file.c_str(), AVIO_FLAG_WRITE);
    ASSERT_GE(avformat_write_header(format, nullptr), 0);
    AVFrame* frame = av_frame_alloc();
    frame->width = encoder->width;
    frame->height = encoder->height;
    frame->format = encoder->pix_fmt;
    av_frame_get_buffer(frame, 0);
    AVPacket* packet = av_packet_alloc();
    for (int i = 0; i <= pictures; ++i) {
        if (i < pictures) {
            av_frame_make_writable(frame);
            for (int plane = 0; plane < 3; ++plane)
                memset(frame->data[plane], plane ? 128 : Brightness(i),
                       size_t(frame->linesize[plane] * (plane ? 24 : 48)));
            for (int y = 0; y < 48 && width != 64; ++y)
                memset(frame->data[0] + y * frame->linesize[0] + width / 2, 235, size_t(width / 2));
            frame->pts = i;
        }
        avcodec_send_frame(encoder, i < pictures ? frame : nullptr);
        while (avcodec_receive_packet(encoder, packet) == 0) {
            packet->duration = 1;
            av_packet_rescale_ts(packet, encoder->time_base, stream->time_base);
            av_interleaved_write_frame(format, packet);
        }
    }
    av_write_trailer(format);
    av_packet_free(&packet);
    av_frame_free(&frame);
    avcodec_free_context(&encoder);
    avio_closep(&format->pb);
    avformat_free_context(format);
}

struct VideoTest : testing::Test {
    static void SetUpTestSuite() { WriteFilm(Film(), 20); }
    static std::string Film() { return testing::TempDir() + std::to_string(getpid()) + "film.mp4"; }

    Object& object = NewObject("Screen");
    VideoPlayer& player = object.Add<VideoPlayer>();
    int prepared = 0, ended = 0, failed = 0;

    VideoTest() {
        player.url = Film();
        player.onPrepared.Handlers.Add([this] { ++prepared; });
        player.onEnd.Handlers.Add([this] { ++ended; });
        player.onFailed.Handlers.Add([this] { ++failed; });
    }
    ~VideoTest() override {
        object.Destroy();
        Scene::Step(0);
    }
    // Runs frames at the video's frame rate, and gives the worker time to decode.
    void Step(int frames) {
        for (int i = 0; i < frames; ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
            Scene::Step(1.f / PicturesASecond);
        }
    }
    void WaitFor(const int& count) {
        for (int i = 0; i < 2000 && count == 0; ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            Scene::Step(0);
        }
    }
    int Shown() const { // the number of the visible frame
        if (player.Picture().Pixels.empty()) return -1;
        float grey = (float(player.Picture().Pixels[0]) * 219 / 255 + 16 - 30) / 8; // converts from limited range
        return int(std::lround(grey));
    }
};

TEST_F(VideoTest, ShowsEachFrameAtItsTime) {
    player.Prepare();
    EXPECT_FALSE(player.IsPrepared());
    WaitFor(prepared);
    EXPECT_EQ(prepared, 1);
    EXPECT_EQ(Shown(), 0);
    EXPECT_EQ(player.Texture()->Width(), 64);
    EXPECT_NEAR(player.Length(), 0.8f, 0.05f);
    EXPECT_FALSE(player.IsPlaying());
    player.Play();
    Step(8);
    EXPECT_NEAR(player.Time(), 0.32f, 0.05f);
    EXPECT_NEAR(Shown(), 8, 1);
    player.Pause();
    Step(5);
    EXPECT_NEAR(Shown(), 8, 1);
    player.Play();
    Step(30);
    EXPECT_EQ(ended, 1);
    EXPECT_EQ(Shown(), 19);
    EXPECT_FALSE(player.IsPlaying());
    player.Play(); // replay
    Step(3);
    EXPECT_LT(Shown(), 6);
}

TEST_F(VideoTest, LoopsAndSeeks) {
    player.loop = true;
    player.Play();
    WaitFor(prepared);
    Step(50);
    EXPECT_EQ(ended, 2);
    EXPECT_TRUE(player.IsPlaying());
    player.Pause();
    player.Seek(0.52f);
    Step(10);
    EXPECT_EQ(Shown(), 13);
    player.Stop();
    Step(10);
    EXPECT_EQ(Shown(), 0);
}

// The scaler writes blocks, which end behind a row of this width.
TEST_F(VideoTest, PicturesOfAnyWidthAreWhole) {
    const std::string narrow = testing::TempDir() + std::to_string(getpid()) + "narrow.mp4";
    WriteFilm(narrow, 1, 36);
    const std::atomic<bool> isGivenUp = false;
    VideoFile file(narrow, isGivenUp);
    VideoPicture picture;
    double time = 0;
    ASSERT_TRUE(file.Next(picture, time));
    ASSERT_EQ(picture.Pixels.size(), 36u * 48 * 4);
    for (size_t row = 0; row < 48; ++row) {
        EXPECT_LT(picture.Pixels[row * 36 * 4], 60) << row;
        EXPECT_GT(picture.Pixels[(row * 36 + 35) * 4], 200) << row;
    }
}

TEST_F(VideoTest, AMissingOrBrokenFileIsLoggedOnce) {
    std::string broken = testing::TempDir() + std::to_string(getpid()) + "broken.mp4";
    std::ofstream(broken) << "this is no film";
    for (const std::string& url :
         {testing::TempDir() + std::to_string(getpid()) + "nothing.mp4", broken, std::string("../../etc/passwd")}) {
        int told = 0;
        failed = 0;
        common::SimLog::Init({}, {}, [&](std::string_view) { ++told; }, {});
        player.url = url;
        player.Prepare();
        player.Play();
        WaitFor(failed);
        Step(5);
        EXPECT_EQ(failed, 1) << url;
        EXPECT_EQ(told, 1) << url;
        EXPECT_FALSE(player.IsPrepared() || player.IsPlaying());
        EXPECT_EQ(player.Texture(), BlackTexture());
        common::SimLog::Reset();
    }
}

} // namespace
} // namespace engine
