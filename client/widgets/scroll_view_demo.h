#pragma once
#include <string>
#include <vector>

#include "engine/scene/object.h"

namespace client {

class ScrollRectEx;
class ScrollRectDotsEx;

// A demo of the virtualized list: mixed templates, sizes from data, and pages with dots.
class ScrollViewDemo : public engine::Component {
  public:
    engine::Ref<ScrollRectEx> mixed, sized, pages, pagesDown;
    engine::Ref<ScrollRectDotsEx> dots, dotsDown;

    // Called by buttons.
    void AddMixed();
    void AddSized();
    void AddPage();

    void OnStart() override;

  private:
    static std::string RandomSize();
    std::vector<std::string> m_words{"XXL", "S", "L", "M", "XL", "S"};
    std::vector<std::pair<std::string, std::string>> m_rows{{"Row", "1"}, {"Row", "2"}};
    int32_t m_pages = 3;
};

} // namespace client
