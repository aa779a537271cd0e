#pragma once
#include <string>
#include <string_view>

// Where something stands in the file that an asset came from: "FILE:LINE: Rows[3].Speed". For the errors of checks that
// run after reading; the file is read again.
namespace lockstep {

class SimAsset;

// field: as it is written above; a field that the file leaves out stands where its record does. An asset that comes
// from no file is told by its path.
std::string PlaceOf(const SimAsset& asset, std::string_view field = {});
// The first text like that inside the asset.
std::string PlaceOfText(const SimAsset& asset, std::string_view text);

} // namespace lockstep
