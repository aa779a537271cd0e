#pragma once
#include "engine/audio/sound_clip.h"

namespace engine {

// A recording, from the bytes of its file: WAV, Ogg, MP3 and what else is usual. DataError when it is none.
SoundRef ReadSoundFile(std::string name, std::string bytes, std::string group = "");

} // namespace engine
