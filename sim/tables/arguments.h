#pragma once
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "lockstep/frame/handles.h"
#include "lockstep/math/vector.h"

// Parses lists that content files write as text: "3001,2" or "(1,2),(3,4)". An empty item is 0. Throws FormatError and
// OverflowError.
namespace sim {

using lockstep::AssetId, lockstep::FixedNum, lockstep::FixedVector2, lockstep::FixedVector3;

using ArgumentValue = std::variant<FixedNum, FixedVector2, FixedVector3>;
// Returns the integer part. Throws InvalidCastError for a vector.
int32_t ToInt(const ArgumentValue& value);

namespace CombatUtils {

std::vector<int32_t> ParseIntArguments(std::string_view data, const std::vector<int32_t>& defaultValue = {});
void ParseIntArguments(std::string_view data, std::vector<int32_t>* list); // appends
// A group of two or three numbers in parentheses is a vector. Groups of any other size are ignored.
std::vector<ArgumentValue> ParseArguments(std::string_view data);
// Overwrites the first entries of ids with the items of the text. Items that aren't numbers become 0.
void ParseAssetGuidArguments(std::string_view data, std::span<AssetId> ids);
// Appends. Instantiated for float, int32_t, int64_t and std::string.
template <class T>
void ParseArguments(std::string_view data, std::vector<T>* list);

std::string IntArgumentsToString(std::span<const int32_t> list); // "1,2,3"
std::string ArgumentsToString(std::span<const ArgumentValue> list);

} // namespace CombatUtils
} // namespace sim
