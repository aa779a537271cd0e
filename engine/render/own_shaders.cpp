#include "common/format.h"
#include "engine/render/ground_mark.h"
#include "engine/render/particles.h"
#include "engine/render/shader.h"
#include "engine/render/shader_text.h"

namespace engine {

static std::string Constants(const common::EnumNameList& names) { // makes an enumeration available to GLSL
    std::string text;
    for (int64_t value : names.Values)
        text += common::Format("const int {0} = {1};\n", common::EnumToText(names, value), value);
    return text;
}

void AddOwnShaders() {
    AddProgram("lit", LitText);
    AddProgram("lit, cut", LitText, "#define CUT\n");
    AddProgram("lit, scanned", LitText, "#define SCAN\n");
    // Separate, since `discard` disables early depth tests.
    AddProgram("lit, dissolving", LitText, "#define DISSOLVE\n");
    AddProgram("lit, drifting", LitText, "#define DISSOLVE\n#define DRIFT\n");
    AddProgram("lit, sparse", LitText, "#define SPARSE\n"); // dithered transparency, which needs no sorting or blending
    AddProgram("lit, mirrored", LitText, "#define MIRRORED\n");
    AddProgram("outline", OutlineText, "#define OUTLINE\n");
    AddProgram("outline, cut", OutlineText, "#define OUTLINE\n#define CUT\n");
    AddProgram("occlusion", OcclusionText);
    AddProgram("depth", DepthText);
    AddProgram("light", LightText);
    AddProgram("facing", ParticleText, "#define FACING\n" + Constants(EnumNames(ParticleShape())));
    AddProgram("ribbon", RibbonText, "#define RIBBON\n");
    AddProgram("mark", std::string(MarkShapesText) + MarkText, "#define MARK\n" + Constants(EnumNames(MarkShape())));
    AddProgram("ground", GroundText);
    AddProgram("water", WaterText);
    AddProgram("sky", SkyText, "#define FULL\n");
    AddProgram("picture", PictureText, "#define FULL\n");

    const PassState strokes{.Depth = Compare::Greater, .DepthWrite = false}, shell{.Sides = Cull::Front},
        onlyDepth{.ColorWrite = false}, glow{.DepthWrite = false, .Mix = Blend::Over},
        flat{.DepthWrite = false, .Mix = Blend::Over, .Sides = Cull::None},
        mirrored{.DepthWrite = false, .Mix = Blend::Over, .Sides = Cull::Front};
    const std::vector<PropertyId> surface{BaseColor,    BlinkColor,   BlinkIntensity, GlowColor,
                                          OutlineColor, DissolveClip, Sway,           Property("_EnableGlow")};
    AddShader({.Name = "Lit",
               .Passes = {{"ToonRender",
                           "lit",
                           {},
                           {{Keyword("ENABLE_DISLOVE_VERTEX"), "lit, drifting"},
                            {Keywords::Dissolve, "lit, dissolving"},
                            {Keywords::Cut, "lit, cut"},
                            {Keyword("ENABLE_SCAN"), "lit, scanned"}}},
                          {"ToonShadow", "depth"},
                          {"ToonOutline", "outline", shell, {{Keywords::Cut, "outline, cut"}}},
                          {"ToonOcclusion", "occlusion", strokes},
                          {"ToonDepth", "depth", onlyDepth},
                          {"ToonMirror", "lit, mirrored", mirrored}},
               .Properties = surface,
               .KeywordMask = Keywords::Outline});
    AddShader({.Name = "Grass", .Passes = {{"ToonRender", "lit, sparse"}}, .Properties = surface, .RenderQueue = 2050});
    AddShader({.Name = "Light",
               .Passes = {{"ToonRender", "light", glow}},
               .Properties = {BaseColor, Paint},
               .RenderQueue = 3410});
    AddShader({.Name = "Particle",
               .Passes = {{"ToonRender", "facing", flat}},
               .Properties = {BaseColor, Paint},
               .RenderQueue = 3410});
    AddShader({.Name = "Line",
               .Passes = {{"ToonRender", "ribbon", flat}},
               .Properties = {BaseColor, Paint},
               .RenderQueue = 3400});
    AddShader(
        {.Name = "Mark", .Passes = {{"ToonRender", "mark", flat}}, .Properties = {BaseColor}, .RenderQueue = 3000});
    AddShader(
        {.Name = "Picture",
         .Passes = {{"ToonRender", "picture", {.Depth = Compare::Always, .DepthWrite = false, .Sides = Cull::None}}},
         .Properties = {Property("_MainTex")}});
    AddShader({.Name = "Ground", .Passes = {{"ToonRender", "ground"}}, .Properties = {}, .RenderQueue = 2100});
    AddShader({.Name = "Water", .Passes = {{"ToonRender", "water"}}, .Properties = {}, .RenderQueue = 2200});
}

} // namespace engine
