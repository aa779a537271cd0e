#pragma once
#include "engine/audio/sound_clip.h"

namespace engine {

// Decodes a sound file: WAV, Ogg, MP3 and other common formats. Throws DataError if that fails.
SoundRef ReadSoundFile(std::string name, std::string bytes, std::string group = "");

} // namespace engine
