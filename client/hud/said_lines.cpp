#include <algorithm>

#include "client/framework/engine_object_extend.h"
#include "client/hud/ui_map.h"
#include "engine/reflect/register.h"
#include "engine/ui/group.h"
#include "engine/ui/stack.h"
#include "sim/tables/birth_config.h"

namespace client {

// The battle's message lines. The code behind each message activates its line; only the first active line is visible.
// All are hidden while the big map is open.
class SaidLines : public engine::Component {
  public:
    Ref<engine::Group> lines;
    float lessonsHeight = 136; // units by which the lines move down in challenges, whose step bar is above them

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

// A line that only groups others is always active: its children decide.
static bool HasActiveContent(const Object& line) {
    return line.IsActive() && (line.Children().empty() ||
                               std::ranges::any_of(line.Children(), [](Object* part) { return part->IsActive(); }));
}

void SaidLines::OnFrame() {
    lines->alpha = UIMap::IsOpen() ? 0 : 1;
    bool isFirst = true;
    for (Object* line : lines->Owner().Children()) {
        // Lines activated later in this frame show in the next one.
        const bool isShown = isFirst && HasActiveContent(*line);
        GetOrAddComponent<engine::Group>(*line).alpha = isShown;
        GetOrAddComponent<engine::LayoutItem>(*line).ignore = !isShown;
        isFirst &= !isShown;
    }
}

} // namespace client
