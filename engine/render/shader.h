#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "engine/render/property.h"

// A shader is a list of passes, each with a program and render state. To add one:
//     AddShader({.Name = "Shield", .Passes = {{"ToonRender", "shield", {.Mix = Blend::Over}}},
//                .Properties = {Property("_InteractDirs")}, .RenderQueue = 3200});
//     AddProgram("shield", "uniform vec4 _InteractDirs[4]; void main() { oColor = ...; }");
namespace engine {

enum class Compare : uint8_t { Less, Equal, Greater, Always };
enum class Cull : uint8_t { Back, Front, None };
enum class Blend : uint8_t { None, Over }; // Over: premultiplied alpha; alpha 0 is additive
struct PassState {
    Compare Depth = Compare::Less;
    bool DepthWrite = true;
    bool ColorWrite = true;
    Blend Mix = Blend::None;
    Cull Sides = Cull::Back;
    bool operator==(const PassState&) const = default;
};

struct ShaderPass {
    struct Variant { // replaces the pass's program while the keyword is enabled
        KeywordBits When;
        std::string_view Program;
    };
    ShaderPass(std::string_view tag, std::string_view program, PassState state = {},
               std::initializer_list<Variant> variants = {});
    PassTags Tag;
    int Program;
    PassState State;
    std::vector<std::pair<KeywordBits, int>> Variants;
    int ProgramFor(KeywordBits keywords) const;
};
struct Shader {
    std::string Name;
    std::vector<ShaderPass> Passes;
    std::vector<PropertyId> Properties;
    int RenderQueue = 2000;
    KeywordBits KeywordMask = 0; // enabled by default in new materials

    PassTags AllTags() const;
    const ShaderPass* Pass(PassTags tag) const;
};
const Shader* FindShader(std::string_view name); // null: no shader of that name
const Shader& AddShader(Shader shader);          // replaces an existing shader of that name

// Adds a program, which is compiled on first use. Fragment code can use the functions in light_shaders.cpp (Toon,
// Lighted, Air) and the global values.
int AddProgram(std::string_view name, std::string_view fragment, std::string_view defines = "");
int FindProgram(std::string_view name); // returns its number, reserving one if it doesn't exist yet
struct ProgramText {
    std::string Name, Fragment, Defines;
    int Version = 0; // incremented when the program is replaced
};
const ProgramText& GetProgram(int program);
int ProgramCount();

} // namespace engine
