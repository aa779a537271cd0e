#include "engine/render/globals.h"

#include <vector>

namespace engine {

struct GlobalValue {
    const char* Name;
    int Vectors; // size in vec4; 4: a matrix; more: an array
};
static const GlobalValue Values[] = {
    {"_ViewProjection", 4},
    {"_InverseVP", 4},
    {"Toon_ShadowMapVP", 4},
    {"_Eye", 1},
    {"_ViewRight", 1},
    {"_ViewUp", 1},
    {"_Time", 1},         // in seconds
    {"_OutlineWidth", 1}, // relative to the distance from the camera
    {"_InSight", 1},      // position and radius of VisibleList::Settings::SeeThrough
    // Light and colours of the map:
    {"_Sun", 1},
    {"_SunColor", 1},
    {"_ShadeColor", 1},
    {"_BounceColor", 1},
    {"_FogColor", 1},
    {"_FogRange", 1}, // start distance and density
    {"_SkyColor", 1},
    {"_Grass", 1},
    {"_GrassLight", 1},
    {"_Cobble", 1},
    {"_Dirt", 1},
    {"_Planks", 1},
    {"_Water", 1},
    {"_WaterDeep", 1},
    {"_Foam", 1},
    {"_GroundArea", 1}, // area covered by _GroundMask: lower corner, side length; w: height of the water
    // Set by the battle:
    {"_PlayerPositionWS", 1},
    {"_DUV_FogColor", 1},
    {"_DUV_FogParams", 1}, // density, falloff, height, start distance
    {"_DamageCirclePositionWS", 1},
    {"_DamageCircleColor", 1},
    {"_DamageCircleEdgeColor", 1},
    {"_DamageCircleGlowColor", 1},
    {"_DamageCircleOption", 1}, // width of the edge, width and exponent of the glow
    {"_BlindSpotColor", 1},
    {"_BlindSpotParam", 1},    // number of boxes, number of cylinders, maximum distance
    {"_GlobalKeywords", 1},    // 1: enabled; fog, blind spots, simplified surfaces
    {"_BlindSpotSample", 270}, // viewing distance in steps of a third of a degree
};

int GlobalPlace(PropertyId id) {
    static const std::vector<int> places = [] {
        std::vector<int> all;
        int at = 0;
        for (const GlobalValue& value : Values) {
            size_t place = size_t(Property(value.Name));
            if (all.size() <= place) all.resize(place + 1, -1);
            all[place] = at;
            at += value.Vectors;
        }
        return all;
    }();
    return size_t(id) < places.size() ? places[size_t(id)] : -1;
}

int GlobalSize() {
    int size = 0;
    for (const GlobalValue& value : Values) size += value.Vectors;
    return size;
}

std::string GlobalBlock() {
    std::string text = "layout(std140) uniform Globals {\n";
    for (const GlobalValue& value : Values) {
        text += value.Vectors == 4 ? "mat4 " : "vec4 ";
        text += value.Name;
        if (value.Vectors > 4) text += "[" + std::to_string(value.Vectors) + "]";
        text += ";\n";
    }
    return text + "};\n";
}

namespace GlobalIds {
const PropertyId ViewProjection = Property("_ViewProjection"), InverseViewProjection = Property("_InverseVP"),
                 ShadowViewProjection = Property("Toon_ShadowMapVP"), Eye = Property("_Eye"), Time = Property("_Time"),
                 OutlineWidth = Property("_OutlineWidth"), InSight = Property("_InSight"), Fog = Property("_FogColor"),
                 FogRange = Property("_FogRange"), DamageCircle = Property("_DamageCirclePositionWS"),
                 ShadowMap = Property("_ToonShadowMap"), Joints = Property("_Joints"),
                 ViewRight = Property("_ViewRight"), ViewUp = Property("_ViewUp"), Sun = Property("_Sun"),
                 SunColor = Property("_SunColor"), MainTexture = Property("_MainTex");
}

} // namespace engine
