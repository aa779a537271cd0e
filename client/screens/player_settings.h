#pragma once
#include <cstdint>

// The player's settings, stored on the device. Each setter also applies its value, except SetOpenHandled: vibration
// changes with the next InitData, which also runs when the settings screen opens.
//     if (PlayerSettings::OpenHandled()) ...
namespace client::PlayerSettings {

void InitData(); // applies what is stored

// Volumes (0 to 1) and switches. "Mic" is the player's own voice, "Ear" the voices of others.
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
void SetOpenMic(bool isOn); // asks first if the player hasn't agreed to be heard; so does SetOnJoinOpenMic
void SetOpenEar(bool isOn);
bool OnJoinOpenMic(); // initial states in a newly joined voice channel
bool OnJoinOpenEar();
void SetOnJoinOpenMic(bool isOn);
void SetOnJoinOpenEar(bool isOn);

bool OpenHandled(); // vibration
void SetOpenHandled(bool isOn);
bool Is30Frame();
void SetIs30Frame(bool isOn);
int32_t VisualsType(); // picture quality: 0 automatic, 1 (lowest) to 4 (highest)
void SetVisualsType(int32_t type);

bool BlockFriend(); // refuses friend requests
bool BlockTeam();   // refuses invitations into teams
void SetBlockFriend(bool isOn);
void SetBlockTeam(bool isOn);

// Only on servers that allow testing. The other switch for testers is LoggerManager::OpenTest.
bool OpenBot();
void SetOpenBot(bool isOn);
void SetOpenTest(bool isOn);

} // namespace client::PlayerSettings
