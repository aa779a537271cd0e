#pragma once
#include <cstdint>

// What the player has chosen on the settings' screen, kept on his device. Whoever sets a value also applies it,
// but vibration: that counts when the settings are applied next, as each time their screen opens.
//     if (PlayerSettings::OpenHandled()) ...
namespace client::PlayerSettings {

void InitData(); // applies what is stored

// How loud, 0 to 1, and whether at all. "Mic" is the own voice, "Ear" those of the others.
float SoundVolume();
float MusicVolume();
float MicVolume();
float EarVolume();
void SetSoundVolume(float volume);
void SetMusicVolume(float volume);
void SetMicVolume(float volume);
void SetEarVolume(float volume);
bool OpenSound();
bool OpenMusic();
bool OpenMic();
bool OpenEar();
void SetOpenSound(bool isOn);
void SetOpenMusic(bool isOn);
void SetOpenMic(bool isOn);
void SetOpenEar(bool isOn);
bool OnJoinOpenMic(); // what they are when a voice channel is joined
bool OnJoinOpenEar();
void SetOnJoinOpenMic(bool isOn);
void SetOnJoinOpenEar(bool isOn);

bool OpenHandled(); // vibration
void SetOpenHandled(bool isOn);
bool Is30Frame();
void SetIs30Frame(bool isOn);
int32_t VisualsType(); // 0: as it goes, 1 to 4: from the plainest to the best picture
void SetVisualsType(int32_t type);

bool BlockFriend(); // nobody may ask for friendship, or into a team
bool BlockTeam();
void SetBlockFriend(bool isOn);
void SetBlockTeam(bool isOn);

// Only where the server lets one test. The other switch for testers is LoggerManager::OpenTest.
bool OpenBot();
void SetOpenBot(bool isOn);
void SetOpenTest(bool isOn);

} // namespace client::PlayerSettings
