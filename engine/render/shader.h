#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "engine/render/property.h"

// A shader is a list of passes: for each, the program and the state that it is drawn with. A new one:
//     AddShader({.Name = "Shield", .Passes = {{"ToonRender", "shield", {.Mix = Blend::Over}}},
//                .Properties = {Property("_InteractDirs")}, .RenderQueue = 3200});
//     AddProgram("shield", "uniform vec4 _InteractDirs[4]; void main() { oColor = ...; }");
namespace engine {

enum class Compare : uint8_t { Less, Equal, Greater, Always };
enum class Cull : uint8_t { Back, Front, None };
enum class Blend : uint8_t { None, Over }; // Over: colour times alpha already; alpha 0 adds light
struct PassState {
    Compare Depth = Compare::Less;
    bool DepthWrite = true;
    bool ColorWrite = true;
    Blend Mix = Blend::None;
    Cull Sides = Cull::Back;
    bool operator==(const PassState&) const = default;
};

struct ShaderPass {
    struct Variant { // a program that takes the other's place while a keyword is on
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
    KeywordBits KeywordMask = 0; // on in a new material

    PassTags AllTags() const;
    const ShaderPass* Pass(PassTags tag) const;
};
const Shader* FindShader(std::string_view name); // null: none of that name
const Shader& AddShader(Shader shader);          // replaces one of that name

// Programs are compiled when they are first used. A fragment program can use everything that
// shader_text.cpp declares: Toon, Lighted, Air, the global values.
int AddProgram(std::string_view name, std::string_view fragment, std::string_view defines = "");
int FindProgram(std::string_view name); // its number; one that is not there yet gets it now
struct ProgramText {
    std::string Name, Fragment, Defines;
    int Version = 0; // grows when it is replaced
};
const ProgramText& GetProgram(int program);
int ProgramCount();

} // namespace engine
