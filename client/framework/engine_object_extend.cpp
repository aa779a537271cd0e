/*
 * Finds a child by name, asking each object's own Find before descending depth first; a null
 * object gives null.
 */
#include "client/framework/engine_object_extend.h"

namespace client {

Object* FindChild(const Object* object, std::string_view childName, bool recursively) {
    if (!object) return nullptr;
    if (Object* found = object->Find(childName)) return found;
    if (recursively)
        for (Object* child : object->Children())
            if (Object* found = FindChild(child, childName, true)) return found;
    return nullptr;
}

} // namespace client
