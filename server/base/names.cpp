#include "server/base/names.h"

#include <unicode/normalizer2.h>
#include <unicode/uchar.h>
#include <unicode/utf8.h>

namespace server {
namespace {

constexpr int32_t MaxCharacters = 16;
constexpr UChar32 EmptyPattern = 0x2800; // BRAILLE PATTERN BLANK, which is invisible

// Calls the predicate for each character. False if it returns false for one, or if the text isn't valid UTF-8.
template <class Predicate>
bool CodePoints(std::string_view text, const Predicate& isWanted) {
    for (int32_t at = 0; at < int32_t(text.size());) {
        UChar32 letter = 0;
        U8_NEXT(text.data(), at, int32_t(text.size()), letter);
        if (letter < 0 || !isWanted(letter)) return false;
    }
    return true;
}

bool IsValidCharacter(UChar32 letter) {
    if (letter < 128)
        return letter >= 32 && letter != 127 && std::string_view("*|<").find(char(letter)) == std::string_view::npos;
    constexpr uint32_t Bad =
        U_GC_CC_MASK | U_GC_CN_MASK | U_GC_CO_MASK | U_GC_CS_MASK | U_GC_ZS_MASK | U_GC_ZL_MASK | U_GC_ZP_MASK;
    return (U_GET_GC_MASK(letter) & Bad) == 0 && letter != EmptyPattern &&
           !u_hasBinaryProperty(letter, UCHAR_BIDI_CONTROL);
}

} // namespace

bool IsUtf8(std::string_view text) {
    return CodePoints(text, [](UChar32) { return true; });
}

std::string WithoutControls(std::string text) {
    for (size_t i = 0; i < text.size(); ++i) {
        const std::string_view next = std::string_view(text).substr(i, 2);
        if (next == "\\\\")
            ++i;
        else if (next == "\\u") // JsonWriter escapes only control characters like this
            text.replace(i, 6, "?");
        else if (next[0] == '\xc2' && (text[i + 1] & 0xe0) == 0x80) // U+0080 to U+009F
            text.replace(i, 2, "?");
        else if (uint8_t(next[0]) < 32 || next[0] == 127)
            text[i] = '?';
    }
    return text;
}

std::string NormalizeName(std::string_view name) {
    constexpr UChar32 ZeroWidth[] = {0x200B, 0xFEFF}; // zero-width space, byte order mark
    std::string tidy;
    for (int32_t from = 0, at = 0; at < int32_t(name.size()); from = at) {
        UChar32 letter = 0;
        U8_NEXT(name.data(), at, int32_t(name.size()), letter);
        if (letter == ZeroWidth[0] || letter == ZeroWidth[1]) continue;
        if (!u_isUWhiteSpace(letter))
            tidy += name.substr(size_t(from), size_t(at - from));
        else if (!tidy.empty() && tidy.back() != ' ')
            tidy += ' ';
    }
    if (tidy.ends_with(' ')) tidy.pop_back();
    return tidy;
}

bool IsValidName(std::string_view name) {
    int32_t letters = 0;
    bool isSeen = false;
    auto isGood = [&](UChar32 letter) {
        isSeen |= letter != ' ' && !u_hasBinaryProperty(letter, UCHAR_DEFAULT_IGNORABLE_CODE_POINT);
        return ++letters <= MaxCharacters && IsValidCharacter(letter);
    };
    return CodePoints(name, isGood) && isSeen;
}

std::string FoldedName(std::string_view name) {
    constexpr size_t MaxBytes = 256; // bytes; normalizing longer texts could be slow, as it sorts the combining marks
    if (name.size() > MaxBytes) return std::string(name);
    std::string look;
    icu::StringByteSink<std::string> sink(&look);
    UErrorCode error = U_ZERO_ERROR;
    icu::Normalizer2::getNFKCCasefoldInstance(error)->normalizeUTF8(0, NormalizeName(name), sink, nullptr, error);
    return look;
}

std::string GuestName(int32_t user) { return "Player" + std::to_string(user); }

} // namespace server
