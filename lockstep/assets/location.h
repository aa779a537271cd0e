#pragma once
#include <string>
#include <string_view>

// Finds positions in the file that an asset was loaded from, such as "FILE:LINE: Rows[3].Speed", for errors in checks
// that run after loading. Reads the file again.
namespace lockstep {

class SimAsset;

// field: a path such as Rows[3].Speed. If the file leaves the field out, the position of its record. Without a file,
// the asset's path.
std::string LocationOf(const SimAsset& asset, std::string_view field = {});
// The position of the first occurrence of a text in the asset.
std::string LocationOfText(const SimAsset& asset, std::string_view text);

} // namespace lockstep
