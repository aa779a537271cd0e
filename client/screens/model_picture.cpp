#include <map>

#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/render/pipeline.h"
#include "engine/ui/image.h"

namespace client {

// A model drawn as a still picture, for screens where nothing moves it.
struct ModelPicture : engine::RawImage {
    std::string model;
    float yaw = 200; // degrees; 180 looks at the player

    void OnEnable() override {
        engine::Pipeline* pipeline = engine::Pipeline::Main;
        if (Texture || model.empty() || !pipeline) return;
        constexpr int width = 768, height = 1024;
        Texture = pipeline->DrawModel(model, engine::Pipeline::Portrait::Whole, width, height, yaw);
    }
};
COMPONENT(ModelPicture, engine::RawImage, model, yaw)

} // namespace client
