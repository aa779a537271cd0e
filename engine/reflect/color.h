#pragma once
#include <cstdint>
#include <string_view>

namespace engine {

struct Color { // 8 bits per channel
    uint8_t R = 255, G = 255, B = 255, A = 255;

    // "#RRGGBB", "#RRGGBBAA", or a name from the palette; "Gold/60" is 60 % opaque. Empty: white. Throws DataError
    // otherwise.
    static Color Parse(std::string_view text);
    static void AddToPalette(std::string_view name, Color color); // replaces an existing colour of that name
    static bool SetPaletteSource(void (*load)()); // loads the palette when a colour is first asked for by name

    Color operator*(Color o) const {
        return {uint8_t(R * o.R / 255), uint8_t(G * o.G / 255), uint8_t(B * o.B / 255), uint8_t(A * o.A / 255)};
    }
    Color Faded(float alpha) const { return {R, G, B, uint8_t(float(A) * alpha + 0.5f)}; }
    bool operator==(const Color&) const = default;
};

} // namespace engine
