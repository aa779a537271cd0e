#include "engine/render/shader.h"

#include <deque>
#include <map>

#include "engine/render/shader_text.h"

namespace engine {
namespace {

struct Library {
    std::deque<ProgramText> Programs;
    std::deque<Shader> Shaders; // a deque, since materials keep pointers
    bool IsFilled = false;

    int Program(std::string_view name) {
        for (size_t i = 0; i < Programs.size(); ++i)
            if (Programs[i].Name == name) return int(i);
        Programs.push_back({std::string(name), "", ""});
        return int(Programs.size()) - 1;
    }
    Shader* Find(std::string_view name) {
        for (Shader& shader : Shaders)
            if (shader.Name == name) return &shader;
        return nullptr;
    }
};
Library& Raw() {
    static Library library;
    return library;
}
Library& Filled() {
    Library& library = Raw();
    if (!library.IsFilled) {
        library.IsFilled = true;
        AddOwnShaders();
    }
    return library;
}

} // namespace

ShaderPass::ShaderPass(std::string_view tag, std::string_view program, PassState state,
                       std::initializer_list<Variant> variants)
    : Tag(PassTag(tag)), Program(FindProgram(program)), State(state) {
    for (const Variant& variant : variants) Variants.emplace_back(variant.When, FindProgram(variant.Program));
}
int ShaderPass::ProgramFor(KeywordBits keywords) const {
    for (auto [when, program] : Variants)
        if (keywords & when) return program;
    return Program;
}

PassTags Shader::AllTags() const {
    PassTags tags = 0;
    for (const ShaderPass& pass : Passes) tags |= pass.Tag;
    return tags;
}
const ShaderPass* Shader::Pass(PassTags tag) const {
    for (const ShaderPass& pass : Passes)
        if (pass.Tag == tag) return &pass;
    return nullptr;
}

const Shader* FindShader(std::string_view name) { return Filled().Find(name); }
const Shader& AddShader(Shader shader) {
    Library& library = Filled();
    if (Shader* old = library.Find(shader.Name)) return *old = std::move(shader);
    return library.Shaders.emplace_back(std::move(shader));
}

int FindProgram(std::string_view name) { return Filled().Program(name); }
int AddProgram(std::string_view name, std::string_view fragment, std::string_view defines) {
    int program = FindProgram(name);
    ProgramText& text = Raw().Programs[size_t(program)];
    text.Fragment = fragment;
    text.Defines = defines;
    ++text.Version;
    return program;
}
const ProgramText& GetProgram(int program) { return Filled().Programs.at(size_t(program)); }
int ProgramCount() { return int(Filled().Programs.size()); }

} // namespace engine
