#include "engine/app/settings.h"

#include <charconv>
#include <limits>
#include <map>
#include <utility>

#include "common/errors.h"
#include "common/json.h"
#include "common/log.h"
#include "common/safe_file.h"
#include "common/text.h"
#include "engine/app/device.h"

namespace engine {
namespace {

using Texts = std::map<std::string, std::string, std::less<>>; // numbers in their text form

struct Store {
    std::string File;
    Texts Values, Saved; // Saved: the file's content, including pending writes
    bool IsRead = false;
    common::SafeFile Writer;

    void Read() {
        if (!std::exchange(IsRead, true)) Values = ReadFile();
    }
    Texts ReadFile();
    // Another instance of the game may have written the file, so only values changed by this one are merged into it.
    Texts& GetSaved() {
        if (Writer.IsIdle()) Saved = ReadFile();
        return Saved;
    }
    void Write();
    const std::string* Find(std::string_view key) {
        Read();
        auto it = Values.find(key);
        return it == Values.end() ? nullptr : &it->second;
    }
    void Set(std::string_view key, std::string value) {
        Read();
        auto [it, isNew] = Values.try_emplace(std::string(key));
        if (!isNew && it->second == value) return;
        it->second = std::move(value);
        GetSaved()[it->first] = it->second;
        Write();
    }
};
Store& TheStore() {
    static Store store;
    return store;
}

Texts Store::ReadFile() {
    if (File.empty()) File = Device::DataFolder() + "/settings.json";
    Texts values;
    std::string text = common::SafeFile::Read(File);
    if (text.empty()) return values;
    try {
        auto document = common::JsonDocument::Parse(std::move(text), File);
        for (const common::JsonValue& value : document.Root().AsObject()) values.emplace(value.Name(), value.AsText());
    } catch (const common::DataError& error) { // not a valid file: kept as a backup
        common::SimLog::Error("The settings are reset: {0}", error.what());
        common::SafeFile::MarkDamaged(File);
        values.clear();
    }
    return values;
}

void Store::Write() {
    common::JsonWriter out;
    out.Object();
    for (const auto& [key, value] : Saved) out.Name(key).Value(value);
    out.End();
    Writer.Write(File, out.Text());
}

template <class T>
T Number(std::string_view key, T otherwise) {
    const std::string* text = TheStore().Find(key);
    if (!text) return otherwise;
    double value = 0;
    bool isNumber = !text->empty() && common::ReadReal(*text, &value) == text->size();
    bool isWithin = value >= double(std::numeric_limits<T>::lowest()) && value <= double(std::numeric_limits<T>::max());
    return isNumber && isWithin ? T(value) : otherwise;
}
template <class T>
std::string NumberText(T value) {
    char text[40];
    return {text, std::to_chars(text, std::end(text), value).ptr};
}

} // namespace

bool Settings::Has(std::string_view key) { return TheStore().Find(key) != nullptr; }
std::string Settings::GetText(std::string_view key, std::string_view otherwise) {
    const std::string* text = TheStore().Find(key);
    return text ? *text : std::string(otherwise);
}
int Settings::GetInt(std::string_view key, int otherwise) { return Number(key, otherwise); }
float Settings::GetFloat(std::string_view key, float otherwise) { return Number(key, otherwise); }
void Settings::SetText(std::string_view key, std::string_view value) { TheStore().Set(key, std::string(value)); }
void Settings::SetInt(std::string_view key, int value) { TheStore().Set(key, NumberText(value)); }
void Settings::SetFloat(std::string_view key, float value) { TheStore().Set(key, NumberText(value)); }

void Settings::Remove(std::string_view key) {
    Store& store = TheStore();
    store.Read();
    auto it = store.Values.find(key);
    if (it == store.Values.end()) return;
    store.GetSaved().erase(it->first);
    store.Values.erase(it);
    store.Write();
}
void Settings::Clear() {
    TheStore().Read();
    TheStore().Values.clear();
    TheStore().Saved.clear();
    TheStore().Write();
}
void Settings::Save() { TheStore().Writer.Wait(); }

void Settings::Open(std::string file) {
    Store& store = TheStore();
    store.Writer.Wait();
    store.File = std::move(file);
    store.Values.clear();
    store.IsRead = false;
}

} // namespace engine
