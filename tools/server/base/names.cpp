#include "tools/server/base/names.h"

#include <unicode/uchar.h>
#include <unicode/uspoof.h>
#include <unicode/utf8.h>

#include <array>

namespace tools {
namespace {

constexpr int32_t MaxLetters = 16;
constexpr UChar32 EmptyPattern = 0x2800; // a letter of raised points without any

// Calls for each letter until one isn't wanted; false then, and where no letter stands.
template <class Wants>
bool AllLetters(std::string_view text, const Wants& wants) {
    for (int32_t at = 0; at < int32_t(text.size());) {
        UChar32 letter = 0;
        U8_NEXT(text.data(), at, int32_t(text.size()), letter);
        if (letter < 0 || !wants(letter)) return false;
    }
    return true;
}

bool IsGoodLetter(UChar32 letter) {
    if (letter < 128)
        return letter >= 32 && letter != 127 && std::string_view("*|<>").find(char(letter)) == std::string_view::npos;
    constexpr uint32_t Bad =
        U_GC_CC_MASK | U_GC_CN_MASK | U_GC_CO_MASK | U_GC_CS_MASK | U_GC_ZS_MASK | U_GC_ZL_MASK | U_GC_ZP_MASK;
    return (U_GET_GC_MASK(letter) & Bad) == 0 && letter != EmptyPattern &&
           !u_hasBinaryProperty(letter, UCHAR_BIDI_CONTROL);
}
bool IsSeen(UChar32 letter) {
    return letter != ' ' && !u_hasBinaryProperty(letter, UCHAR_DEFAULT_IGNORABLE_CODE_POINT);
}

} // namespace

bool IsUtf8(std::string_view text) {
    return AllLetters(text, [](UChar32) { return true; });
}

bool IsGoodName(std::string_view name) {
    int32_t letters = 0;
    bool isSeen = false;
    auto isGood = [&](UChar32 letter) {
        isSeen |= IsSeen(letter);
        return ++letters <= MaxLetters && IsGoodLetter(letter);
    };
    return !name.empty() && name.front() != ' ' && name.back() != ' ' && AllLetters(name, isGood) && isSeen;
}

std::string LookOf(std::string_view name) {
    constexpr size_t Longest = 256; // bytes: the marks of each letter are sorted
    if (name.size() > Longest) return std::string(name);
    static const auto checker = [] {
        UErrorCode error = U_ZERO_ERROR;
        return uspoof_open(&error);
    }();
    std::string seen;
    size_t from = 0;
    for (int32_t at = 0; at < int32_t(name.size()); from = size_t(at)) {
        UChar32 letter = 0;
        U8_NEXT(name.data(), at, int32_t(name.size()), letter);
        constexpr UChar32 CyrillicQ = 0x51A, Palochka = 0x4CF; // in the game's fonts
        if (letter == CyrillicQ || letter == Palochka)
            seen += letter == CyrillicQ ? 'Q' : 'I';
        else if (letter == ' ' || letter < 0 || IsSeen(letter))
            seen += name.substr(from, size_t(at) - from);
    }
    std::array<char, 1024> look; // a letter may look like a few others
    UErrorCode error = U_ZERO_ERROR;
    const int32_t size = uspoof_getSkeletonUTF8(checker, 0, seen.data(), int32_t(seen.size()), look.data(),
                                                int32_t(look.size()), &error);
    return U_SUCCESS(error) ? std::string(look.data(), size_t(size)) : seen;
}

std::string GuestName(int32_t user) { return "Player" + std::to_string(user); }
bool LooksLikeGuest(std::string_view look) {
    constexpr size_t FewestDigits = 6; // "Player7" is anybody's
    static const std::string word = LookOf("Player"), digits = LookOf("0123456789");
    return look.starts_with(word) && look.size() >= word.size() + FewestDigits &&
           look.find_first_not_of(digits, word.size()) == look.npos;
}

} // namespace tools
