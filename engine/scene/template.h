#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "engine/reflect/kind.h"
#include "engine/scene/object.h"

// Object trees written as JSON:
//     { "Name": "Bar", "Position": [0, 20, 0],
//       "Image": {"sprite": "UI/Panel", "color": "#203040"},             // a component and its fields
//       "UIInfoBar": {"killText": "#Top/Kills", "onClose": "#.Hide"},    // "#": an object or component below
//       "Children": [{"Name": "Top", "Children": [{"Template": "UI/Kit|Label", "Name": "Kills"}]}] }
// "Template" inherits from another template ("File|Name" is one of several in a file). The members that follow change
// inherited components (by class) and children (by name), or add new ones. "Set" changes deeper descendants by name.
// "Repeat" expands to several list items: {"Repeat": 22, "Each": {"Template": "UI/Kit|Row", "Name": "Row{n}"}} makes
// Row1 to Row22, and {"Repeat": [4, 9], "Each": "#Row{n}"} makes six references.
// A reference without "#" names another template, for code to instantiate.
namespace engine {

// Cached after the first call. Throws DataError("FILE:LINE: Children[0].Image.sprite: what") if the file is invalid.
const Object& Template(std::string_view path);
std::vector<std::string> TemplatesIn(std::string_view path); // the templates that it directly refers to
void ClearTemplates(); // clears the cache after files have changed. Templates already in use stay valid.
Object& ReadTemplate(std::string text, std::string_view file); // owned by the caller

// Reads a data asset into any record with a RECORD line (include engine/reflect/register.h). Its fields are written
// like those of a component.
//     auto config = ReadData<BirthConfig>("DB/BirthConfig");
// Throws InvalidCastError if the file's "Class" is another one.
void ReadData(std::string_view path, const Kind& kind, std::string_view className, void* value);
template <class T>
T ReadData(std::string_view path) {
    T value;
    ReadData(path, KindOf<T>, T::TypeName, &value);
    return value;
}

} // namespace engine
