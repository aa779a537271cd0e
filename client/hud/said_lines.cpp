#include <algorithm>

#include "client/framework/engine_object_extend.h"
#include "client/hud/ui_map.h"
#include "engine/reflect/register.h"
#include "engine/ui/group.h"
#include "engine/ui/stack.h"
#include "sim/tables/birth_config.h"

namespace client {

// What is said to the player. Each line is switched on and off by whoever says it; of those that are on only the first
// one shows. Who looks at the whole map sees none.
class SaidLines : public engine::Component {
  public:
    Ref<engine::Group> lines;
    float lessonsHeight = 136; // a challenge's steps have the place above them

    void OnAwake() override { m_place = Owner().Rect->Position; }
    void OnEnable() override {
        const bool hasLessons = sim::BirthConfig::GameModel1 == sim::GameModel::Challenge;
        Owner().Rect->Position = m_place - glm::vec2(0, hasLessons ? lessonsHeight : 0);
    }
    void OnFrame() override;

  private:
    glm::vec2 m_place{0};
};
COMPONENT(SaidLines, engine::Component, lines, lessonsHeight)

static bool SaysSomething(const Object& line) { // one that only holds others is always on
    return line.IsActive() && (line.Children().empty() ||
                               std::ranges::any_of(line.Children(), [](Object* part) { return part->IsActive(); }));
}

void SaidLines::OnFrame() {
    lines->alpha = UIMap::IsOpen() ? 0 : 1;
    bool isFirst = true;
    for (Object* line : lines->Owner().Children()) {
        const bool isShown = isFirst && SaysSomething(*line); // what comes on later in this frame waits for the next
        GetOrAddComponent<engine::Group>(*line).alpha = isShown;
        GetOrAddComponent<engine::LayoutItem>(*line).ignore = !isShown;
        isFirst &= !isShown;
    }
}

} // namespace client
