#pragma once
#include "engine/scene/object.h"

namespace engine {
struct RawImage;
}
namespace client {

class RenderTextureInst;

// Shows the image of a model's own camera (its child "Camera").
class RawItem : public engine::Component {
  public:
    void Init();
    void SetCamera(engine::Object* target);
    // Uses the first active RawItem in the tree of `obj`. Returns the RawItem's object, or null.
    static engine::Object* SetCamera(engine::Object* obj, engine::Object* target);

  private:
    engine::Ref<engine::RawImage> m_image;
    engine::Ref<RenderTextureInst> m_inst;
    bool m_isInit = false;
};

} // namespace client
