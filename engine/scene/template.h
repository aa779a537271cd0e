#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "engine/reflect/kind.h"
#include "engine/scene/object.h"

// Object trees written as text:
//     { "Name": "Bar", "Position": [0, 20, 0],
//       "Image": {"sprite": "UI/Panel", "color": "#203040"},             // a component and its fields
//       "UIInfoBar": {"killText": "#Top/Kills", "onClose": "#.Hide"},    // "#" names an object or component in here
//       "Children": [{"Name": "Top", "Children": [{"Template": "UI/Kit|Label", "Name": "Kills"}]}] }
// "Template" starts from another one ("File|Name" is one of several in a file); what follows then changes the
// components and children that it has, by class and name, and adds the others. "Set" changes what lies deeper, by name.
// "Repeat" writes a list's items out: {"Repeat": 22, "Each": {"Template": "UI/Kit|Row", "Name": "Row{n}"}} stands for
// Row1 to Row22, and {"Repeat": [4, 9], "Each": "#Row{n}"} for the references to six of them.
// A reference without "#" names another template, to be instantiated by code.
namespace engine {

// Read once and kept. DataError("FILE:LINE: Children[0].Image.sprite: what") for a wrong one.
const Object& Template(std::string_view path);
std::vector<std::string> TemplatesIn(std::string_view path); // those that it is directly made of
void ForgetTemplates(); // the files have changed: the next ones are read anew. Those that somebody has stay valid
Object& ReadTemplate(std::string text, std::string_view file); // owned by the caller

// A data asset: any record with a RECORD line (and engine/reflect/register.h included), read by the same rules.
//     auto config = ReadData<BirthConfig>("DB/BirthConfig");
// If the file names its "Class", another one is an InvalidCastError.
void ReadData(std::string_view path, const Kind& kind, std::string_view className, void* value);
template <class T>
T ReadData(std::string_view path) {
    T value;
    ReadData(path, KindOf<T>, T::TypeName, &value);
    return value;
}

} // namespace engine
