#include "engine/reflect/color.h"

#include <charconv>
#include <map>
#include <string>
#include <utility>

#include "common/errors.h"
#include "common/log.h"

namespace engine {

static std::map<std::string, Color, std::less<>>& Palette() {
    static std::map<std::string, Color, std::less<>> palette;
    return palette;
}

void Color::AddToPalette(std::string_view name, Color color) { Palette().insert_or_assign(std::string(name), color); }

static void (*LoadPalette)();
bool Color::SetPaletteSource(void (*load)()) {
    LoadPalette = load;
    return true;
}

// False unless the whole text is one number.
static bool ReadNumber(std::string_view text, int base, uint32_t* number) {
    auto [end, problem] = std::from_chars(text.data(), text.data() + text.size(), *number, base);
    return problem == std::errc() && end == text.data() + text.size();
}

Color Color::Parse(std::string_view text) {
    if (text.empty()) return {};
    if (text[0] == '#') {
        uint32_t bits = 0;
        if ((text.size() != 7 && text.size() != 9) || !ReadNumber(text.substr(1), 16, &bits))
            throw common::DataError("expected \"#RRGGBB\", \"#RRGGBBAA\" or a colour's name");
        if (text.size() == 7) bits = bits << 8 | 255;
        return {uint8_t(bits >> 24), uint8_t(bits >> 16), uint8_t(bits >> 8), uint8_t(bits)};
    }
    if (auto load = std::exchange(LoadPalette, nullptr)) {
        try {
            load();
        } catch (const common::DataError& error) {
            common::SimLog::Error("The colour palette can't be loaded: {0}", error.what());
        }
    }
    size_t slash = text.find('/');
    auto found = Palette().find(text.substr(0, slash));
    uint32_t percent = 100;
    bool isWhole = slash == text.npos || (ReadNumber(text.substr(slash + 1), 10, &percent) && percent <= 100);
    if (found == Palette().end() || !isWhole) throw common::DataError("no colour named " + std::string(text));
    Color color = found->second;
    if (slash != text.npos) color.A = uint8_t(percent * 255 / 100);
    return color;
}

} // namespace engine
