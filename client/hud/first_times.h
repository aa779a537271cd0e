#pragma once

namespace client {

class UINewbieControl;

// What a challenge explains when it is first needed, over the button that helps: to drink.
class FirstTimes {
  public:
    void Update(UINewbieControl& lessons); // in each frame

  private:
    bool m_hasHealed = false;
};

} // namespace client
