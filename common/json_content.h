#pragma once
#include <string>

#include "common/json.h"

// What content files may write beyond plain JSON.
namespace common {

// A file may name numbers and texts that say little by themselves, "Names": {"3 s": 90}, and then means them by "$3 s".
void UseNames(JsonDocument& document);

// A text, or the list that stands for one: [[31001, 60], [33001, 2]] is "31001,60,33001,2". DataError for others.
std::string TextOf(const JsonValue& json);

} // namespace common
