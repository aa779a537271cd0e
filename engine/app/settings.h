#pragma once
#include <string>
#include <string_view>

// What the player's device remembers from one start to the next: small texts and numbers by key.
//     float volume = Settings::GetFloat("UISet_Music", 1);
//     Settings::SetText("Current-Language-Key_5", "en");
// A change can be read at once and is written in the background; a program that is killed at any moment leaves the old
// values or the new ones, never a part. For the main thread. Nothing secret: see credentials.h.
namespace engine::Settings {

bool Has(std::string_view key);
// A value of another type is converted where that makes sense ("3" is the number 3), else it counts as missing.
std::string GetText(std::string_view key, std::string_view otherwise = "");
int GetInt(std::string_view key, int otherwise = 0);
float GetFloat(std::string_view key, float otherwise = 0);
void SetText(std::string_view key, std::string_view value);
void SetInt(std::string_view key, int value);
void SetFloat(std::string_view key, float value);
void Remove(std::string_view key);
void Clear();

void Save(); // waits until all is written: when the program goes to the background, and at its end
// Where they are kept: settings.json in Device::DataFolder() unless a test says otherwise. Drops what was read before.
void Open(std::string file);

} // namespace engine::Settings
