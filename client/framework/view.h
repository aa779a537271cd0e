#pragma once
#include <cstdint>
#include <memory>
#include <string>

#include "common/enum_names.h"
#include "engine/scene/object.h"

namespace client {

enum class Priority : uint8_t { HUD = 0, NORMAL = 1, LAUNCH = 10, RUNTIMEINFO = 100 }; // a higher one lies above
enum class ViewStyle : uint8_t {
    NORMAL,
    BLURBG, // hides what lies below it under the same root
    FULL    // so does this
};

// A screen that UIManager opens, stacks and closes.
class IView {
  public:
    virtual ~IView() = default;
    virtual engine::Object* UIObj() const = 0; // its object; before it is opened, null or a template
    virtual std::string AssetPath() const = 0; // of its template
    virtual client::Priority Priority() const = 0;
    virtual client::ViewStyle ViewStyle() const = 0;
    virtual void OnEnter(engine::Object& uiObj) = 0; // keeps its object
    virtual void OnPause() = 0;                      // another one was opened
    virtual void OnResume() = 0;                     // it is opened, or another one was closed
    virtual void OnExit() = 0;
    virtual void OnUpdate() = 0; // each frame while it is open
};

class UICsView : public IView, public std::enable_shared_from_this<UICsView> { // made by std::make_shared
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
