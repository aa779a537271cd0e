#include "tools/server/people/passwords.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <functional>
#include <iterator>
#include <string>

namespace tools {
namespace {

// With a little around them these are long enough, and still no secret.
constexpr std::string_view Usual[] = {
    // Words
    "baseball", "basketball", "butterfly", "changeme", "chocolate", "computer", "football", "freedom", "friends",
    "iloveyou", "internet", "letmein", "passw0rd", "password", "p@ssw0rd", "princess", "sunshine", "welcome",
    "whatever", "estrella", "mariposa", "tequiero", "teamomucho",
    // Keys that lie side by side
    "qwertyui", "qwertyuiop", "qwertzuiop", "azertyuiop", "asdfghjkl", "zxcvbnm", "йцукенг", "йцукенгшщз", "1qaz2wsx",
    "zaq12wsx", "1qaz2wsx3edc", "qazwsxedc", "qazwsxedcrfv", "1q2w3e", "1q2w3e4r", "1q2w3e4r5t", "q1w2e3r4",
    "q1w2e3r4t5", "q1w2e3r4t5y6",
    // Rows in pieces
    "a1b2c3", "a1b2c3d4", "1a2b3c", "1a2b3c4d", "1a2b3c4d5e", "123qweasdzxc"};

constexpr size_t Enough = 10; // signs of a single word, with the digits around it

bool IsLetter(char letter) { return (letter >= 'a' && letter <= 'z') || uint8_t(letter) >= 128; }
bool IsDigit(char letter) { return letter >= '0' && letter <= '9'; }

// In signs. Digits that go on as they began are quickly tried: "12345" is one.
size_t LengthOf(std::string_view text) {
    size_t length = 0;
    for (size_t i = 0; i < text.size(); ++i) {
        const bool goesOn = i > 0 && IsDigit(text[i]) && IsDigit(text[i - 1]) && std::abs(text[i] - text[i - 1]) <= 1;
        const bool isSameLetter = (uint8_t(text[i]) & 0xC0) == 0x80; // its next byte
        length += !goesOn && !isSameLetter;
    }
    return length;
}

bool IsInARow(std::string_view text, int step) { // behind 9 comes 0
    const auto follows = [step](char last, char next) {
        return next - last == step || (last == '9' && next == '0' && step == 1) ||
               (last == '0' && next == '9' && step == -1);
    };
    return std::ranges::adjacent_find(text, std::not_fn(follows)) == text.end();
}
bool IsOverAndOver(std::string_view text) { // "aaaaaa", "121212", "blueblue"
    for (size_t size = 1; size * 2 <= text.size() && LengthOf(text.substr(0, size)) < Enough; ++size)
        if (text.substr(size) == text.substr(0, text.size() - size)) return true;
    return false;
}
std::string InSmall(std::string_view text) {
    std::string small(text);
    for (char& letter : small)
        if (letter >= 'A' && letter <= 'Z') letter = char(letter + 'a' - 'A');
    return small;
}

// Without the digits and signs around it: they are quickly tried.
std::string_view CoreOf(std::string_view small) {
    const auto begin = std::ranges::find_if(small, IsLetter);
    const auto end = std::find_if(small.rbegin(), std::make_reverse_iterator(begin), IsLetter).base();
    return begin == end ? small : std::string_view(begin, end);
}

} // namespace

bool IsEasyToGuess(std::string_view password, std::string_view name) {
    const std::string small = InSmall(password), his = InSmall(name);
    const std::string_view core = CoreOf(small);
    const bool isOneWord = std::ranges::all_of(core, IsLetter) || std::ranges::none_of(core, IsLetter);
    if (isOneWord && LengthOf(small) < Enough) return true;
    constexpr size_t FewMore = 4;
    const bool isKnown = core == CoreOf(his) || std::ranges::count(Usual, core, CoreOf) > 0 || IsInARow(core, 1) ||
                         IsInARow(core, -1) || IsOverAndOver(core);
    return isKnown && LengthOf(small) <= LengthOf(core) + FewMore;
}

} // namespace tools
