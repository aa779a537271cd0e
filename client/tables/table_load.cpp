#include "client/tables/table_load.h"

namespace client {

std::vector<std::string> SplitText(std::string_view text) {
    std::vector<std::string> pieces;
    for (size_t comma; (comma = text.find(',')) != text.npos; text.remove_prefix(comma + 1))
        pieces.emplace_back(text.substr(0, comma));
    pieces.emplace_back(text);
    return pieces;
}

} // namespace client
