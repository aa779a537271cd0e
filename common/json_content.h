#pragma once
#include <optional>
#include <string>
#include <vector>

#include "common/json.h"

// What content files may write beyond plain JSON.
namespace common {

// A file may name numbers and texts that say little by themselves, "Names": {"3 s": 90}, and then means them by "$3 s".
void UseNames(JsonDocument& document);

// A text, or the list that stands for one: [[31001, 60], [33001, 2]] is "31001,60,33001,2". DataError for others.
std::string TextOf(const JsonValue& json);

// The other way round: the numbers of a list, which may stand in groups, [[1, 100], [3, 10]], or in the older form of a
// text, "1,100,3,10".
class NumberList {
  public:
    explicit NumberList(const JsonValue& json); // DataError: it is neither
    std::vector<const JsonValue*> Items;

  private:
    void Add(const JsonValue& list);
    std::optional<JsonDocument> m_read; // out of the text
};

} // namespace common
