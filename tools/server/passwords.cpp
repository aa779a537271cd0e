#include "tools/server/passwords.h"

#include <algorithm>
#include <cstdint>
#include <functional>
#include <iterator>
#include <string>

namespace tools {
namespace {

// No rule below finds these.
constexpr std::string_view Usual[] = {
    // Words
    "access", "andrew", "ashley", "baseball", "basketball", "batman", "butterfly", "changeme", "charlie", "chocolate",
    "computer", "cookie", "daniel", "dragon", "family", "flower", "football", "freedom", "friends", "hello123",
    "hunter", "iloveyou", "iloveyou1", "internet", "jessica", "jordan", "jordan23", "joshua", "killer", "letmein",
    "liverpool", "loveme", "master", "michael", "monkey", "nicole", "password", "password1", "password12",
    "password123", "passw0rd", "p@ssw0rd", "pepper", "player1", "princess", "purple", "secret", "shadow", "soccer",
    "summer", "sunshine", "superman", "test123", "trustno1", "welcome", "welcome1", "whatever", "estrella", "mariposa",
    "tequiero", "teamomucho", "marina", "natasha", "пароль", "привет", "любовь",
    // Keys that lie side by side
    "qwerty", "qwerty1", "qwerty12", "qwerty123", "qwertyui", "qwertyuiop", "qwertz", "azerty", "asdfgh", "asdfghjkl",
    "zxcvbn", "zxcvbnm", "qazwsx", "1qaz2wsx", "zaq12wsx", "1q2w3e", "1q2w3e4r", "1q2w3e4r5t", "q1w2e3r4", "qwer1234",
    "123qwe", "йцукен", "147258369", "789456123", "159753",
    // Rows in pieces
    "abc123", "123abc", "abcd1234", "a1b2c3", "a12345", "a123456", "123456a", "aa123456", "112233", "123321", "123654",
    "102030"};

bool IsInARow(std::string_view text, int step) { // behind 9 comes 0
    const auto follows = [step](char last, char next) {
        return next - last == step || (last == '9' && next == '0' && step == 1) ||
               (last == '0' && next == '9' && step == -1);
    };
    return std::ranges::adjacent_find(text, std::not_fn(follows)) == text.end();
}
bool IsOverAndOver(std::string_view text) { // "aaaaaa", "121212", "abcabc"
    constexpr size_t Longest = 3;
    for (size_t size = 1; size <= Longest && size * 2 <= text.size(); ++size)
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
std::string CoreOf(const std::string& small) {
    auto isOuter = [](char letter) { return uint8_t(letter) < 128 && !(letter >= 'a' && letter <= 'z'); };
    const auto begin = std::ranges::find_if_not(small, isOuter);
    const auto end = std::find_if_not(small.rbegin(), std::make_reverse_iterator(begin), isOuter).base();
    return begin == end ? small : std::string(begin, end);
}

} // namespace

bool IsEasyToGuess(std::string_view password, std::string_view name) {
    const std::string small = InSmall(password);
    const std::string core = CoreOf(small);
    constexpr size_t FewMore = 4; // letters
    const bool isHisName = core == CoreOf(InSmall(name)) && small.size() <= core.size() + FewMore;
    return isHisName || std::ranges::count(Usual, small) > 0 || IsInARow(small, 1) || IsInARow(small, -1) ||
           IsOverAndOver(small) || small == InSmall(name);
}

} // namespace tools
