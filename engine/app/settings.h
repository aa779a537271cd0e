#pragma once
#include <string>
#include <string_view>

// The player's settings on this device: short texts and numbers by key.
//     float volume = Settings::GetFloat("UISet_Music", 1);
//     Settings::SetText("Current-Language-Key_5", "en");
// Changes are visible at once and written in the background. Writes are atomic: if the program is killed, the file has
// either the old or the new values. Main thread only. For secrets use credentials.h.
namespace engine::Settings {

bool Has(std::string_view key);
// A value of another type is converted if possible ("3" is the number 3), otherwise it counts as missing.
std::string GetText(std::string_view key, std::string_view otherwise = "");
int GetInt(std::string_view key, int otherwise = 0);
float GetFloat(std::string_view key, float otherwise = 0);
void SetText(std::string_view key, std::string_view value);
void SetInt(std::string_view key, int value);
void SetFloat(std::string_view key, float value);
void Remove(std::string_view key);
void Clear();

void Save(); // blocks until everything is written: for when the program goes to the background or ends
// Sets the file (default: settings.json in Device::DataFolder()) and discards the cached values.
void Open(std::string file);

} // namespace engine::Settings
