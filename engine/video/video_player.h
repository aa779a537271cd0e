#pragma once
#include <memory>
#include <string>

#include "engine/reflect/kind.h"
#include "engine/scene/component.h"
#include "engine/scene/ui_event.h"

// Shows a video as a picture of the interface: every RawImage whose texture has the player's name.
//     "VideoPlayer": {"url": "Videos/Welcome.mp4", "texture": "Welcome", "loop": true},  "RawImage": {"texture":
//     "Welcome"}
// A worker decodes ahead; the picture changes with the frame's time. A missing or broken file is logged once: it never
// becomes prepared, onFailed is raised, and the picture stays the dark stand-in.
namespace engine {

struct VideoPicture { // RGBA, the top row first
    int Width = 0, Height = 0;
    std::vector<uint8_t> Pixels;
};

class VideoPlayer : public Component {
  public:
    std::string url;     // a content file, a file or a web address
    std::string texture; // the picture's name; empty: made up
    bool loop = false;
    bool playOnAwake = false;
    float volume = 1;
    UIEvent<> onPrepared, onEnd, onFailed; // onEnd at the end of each round

    VideoPlayer();
    ~VideoPlayer() override;

    void Prepare(); // opens url anew and shows its first picture; onPrepared follows
    void Play();    // prepares first when that is still to do
    void Pause();
    void Stop(); // back to the beginning
    void Seek(float seconds);
    bool IsPrepared() const;
    bool IsPlaying() const;
    float Time() const;   // seconds
    float Length() const; // 0: unknown
    const std::string& TextureName();
    const VideoPicture& Shown() const; // what is shown now

    void OnEnable() override;
    void OnFrame() override;
    void OnDisable() override; // pauses
    void OnDestroy() override;

  private:
    struct Decoder;
    std::unique_ptr<Decoder> m_decoder;
};

} // namespace engine
