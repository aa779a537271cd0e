#pragma once
#include <optional>
#include <string>
#include <vector>

#include "common/json.h"

// Extensions of JSON for content files.
namespace common {

// Named constants: replaces texts like "$3 s" by the values in the file's member "Names": {"3 s": 90}.
void ExpandNames(JsonDocument& document);

// A text, or a list converted to one: [[31001, 60], [33001, 2]] is "31001,60,33001,2". DataError for other kinds.
std::string TextOf(const JsonValue& json);

// Reads numbers from a list, which may be nested, [[1, 100], [3, 10]], or from the older text format, "1,100,3,10".
class NumberList {
  public:
    explicit NumberList(const JsonValue& json); // DataError for other formats
    std::vector<const JsonValue*> Items;

  private:
    void Add(const JsonValue& list);
    std::optional<JsonDocument> m_read; // owns the items, if they were parsed from a text
};

} // namespace common
