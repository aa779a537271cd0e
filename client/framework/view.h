#pragma once
#include <cstdint>
#include <memory>
#include <string>

#include "common/enum_names.h"
#include "engine/scene/object.h"

namespace client {

enum class Priority : uint8_t { HUD = 0, NORMAL = 1, LAUNCH = 10, RUNTIMEINFO = 100 }; // higher ones are drawn on top
enum class ViewStyle : uint8_t {
    NORMAL,
    BLURBG, // hides the views below it under the same root
    FULL    // hides the views below it under the same root
};

// A screen that UIManager opens, stacks and closes.
class IView {
  public:
    virtual ~IView() = default;
    virtual engine::Object* UIObj() const = 0; // its scene object; before it is opened, null or a template
    virtual std::string AssetPath() const = 0; // of its prefab
    virtual client::Priority Priority() const = 0;
    virtual client::ViewStyle ViewStyle() const = 0;
    virtual void OnEnter(engine::Object& uiObj) = 0; // must store the object for UIObj
    virtual void OnPause() = 0;                      // another view was opened on top
    virtual void OnResume() = 0;                     // it was opened, or the view on top was closed
    virtual void OnExit() = 0;
    virtual void OnUpdate() = 0; // each frame while it is open
};

class UICsView : public IView, public std::enable_shared_from_this<UICsView> { // create it with std::make_shared
  public:
    engine::Object* UIObj() const override { return MuiObj.Get(); }
    void OnEnter(engine::Object& uiObj) override { MuiObj = &uiObj; }
    void OnPause() override {}
    void OnResume() override {}
    void OnExit() override {}
    void OnUpdate() override {}
    virtual UICsView& Open(const std::string& rootName);
    virtual void Close();

  protected:
    engine::Ref<engine::Object> MuiObj;
};

} // namespace client
