#include "client/framework/screen_host.h"

namespace client {

ScreenHost& Screens() {
    static ScreenHost host;
    return host;
}

} // namespace client
