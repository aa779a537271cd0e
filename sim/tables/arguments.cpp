#include "sim/tables/arguments.h"

#include <charconv>
#include <string>

#include "common/errors.h"
#include "common/text.h"
#include "lockstep/math/conversions.h"

namespace sim {

using common::Trim;

namespace {

// Calls f for each item between commas, including empty items. Blank text has no items.
template <class F>
void ForEachPiece(std::string_view data, F&& f) {
    data = Trim(data);
    if (data.empty()) return;
    for (size_t comma; (comma = data.find(',')) != data.npos; data.remove_prefix(comma + 1)) f(data.substr(0, comma));
    f(data);
}

template <class T>
bool TryParse(std::string_view piece, T* value) {
    piece = Trim(piece);
    if (piece.starts_with('+')) piece.remove_prefix(1);
    if constexpr (std::is_same_v<T, float>) {
        return !piece.empty() && common::ReadReal(piece, value) == piece.size();
    } else {
        auto [end, error] = std::from_chars(piece.data(), piece.data() + piece.size(), *value);
        return error == std::errc() && end == piece.data() + piece.size();
    }
}

} // namespace

int32_t ToInt(const ArgumentValue& value) {
    if (const auto* number = std::get_if<FixedNum>(&value)) return number->ToInt();
    throw common::InvalidCastError("Expected a number, found a vector");
}

namespace CombatUtils {

std::vector<int32_t> ParseIntArguments(std::string_view data, const std::vector<int32_t>& defaultValue) {
    std::vector<int32_t> list;
    ParseIntArguments(data, &list);
    return list.empty() ? defaultValue : list;
}

void ParseIntArguments(std::string_view data, std::vector<int32_t>* list) {
    ForEachPiece(data, [&](std::string_view piece) { list->push_back(lockstep::ParseFixedNum(piece).ToInt()); });
}

std::vector<ArgumentValue> ParseArguments(std::string_view data) {
    std::vector<ArgumentValue> values;
    data = Trim(data);
    size_t p = 0;
    auto take = [&](char end) {
        size_t stop = std::min(data.find(end, p), data.size());
        std::string_view item = data.substr(p, stop - p);
        p = stop + 1;
        return item;
    };
    while (p < data.size()) {
        if (data[p] != '(') {
            values.push_back(lockstep::ParseFixedNum(take(',')));
            continue;
        }
        ++p;
        FixedNum part[3];
        size_t count = 0;
        ForEachPiece(take(')'), [&](std::string_view piece) {
            FixedNum number = lockstep::ParseFixedNum(piece);
            if (count < 3) part[count] = number;
            ++count;
        });
        if (count == 2) values.push_back(FixedVector2{part[0], part[1]});
        if (count == 3) values.push_back(FixedVector3{part[0], part[1], part[2]});
        if (p < data.size() && data[p] == ',') ++p; // the comma ends the group; it isn't followed by an empty item
    }
    return values;
}

void ParseAssetGuidArguments(std::string_view data, std::span<AssetId> ids) {
    size_t i = 0;
    ForEachPiece(data, [&](std::string_view piece) {
        int64_t value = 0;
        if (i < ids.size()) ids[i++] = {TryParse(piece, &value) ? uint64_t(value) : 0};
    });
}

template <class T>
void ParseArguments(std::string_view data, std::vector<T>* list) {
    ForEachPiece(data, [&](std::string_view piece) {
        T value{};
        if constexpr (std::is_same_v<T, std::string>) {
            value = piece;
        } else if (!TryParse(piece, &value)) {
            throw common::FormatError("Not a number: '" + std::string(piece) + "'");
        }
        list->push_back(value);
    });
}
template void ParseArguments(std::string_view, std::vector<int32_t>*);
template void ParseArguments(std::string_view, std::vector<int64_t>*);
template void ParseArguments(std::string_view, std::vector<float>*);
template void ParseArguments(std::string_view, std::vector<std::string>*);

std::string IntArgumentsToString(std::span<const int32_t> list) {
    std::string text;
    for (int32_t value : list) {
        if (!text.empty()) text += ',';
        text += std::to_string(value);
    }
    return text;
}

std::string ArgumentsToString(std::span<const ArgumentValue> list) {
    std::string text;
    for (const ArgumentValue& value : list) {
        if (!text.empty()) text += ',';
        text += std::visit([](const auto& v) { return ToText(v); }, value);
    }
    return text;
}

} // namespace CombatUtils
} // namespace sim
