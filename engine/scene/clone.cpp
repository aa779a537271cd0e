// Cloning of object trees, also used to instantiate templates.
#include "engine/reflect/kind.h"
#include "engine/scene/lists.h"

namespace engine {

// Has access to the private members of objects and components while it builds them.
struct Factory {
    static Component& Add(Object& owner, const ClassInfo& type) {
        if (!type.Create)
            throw common::InvalidOperationError("a component class without its COMPONENT line, or an abstract one");
        Component* component = type.Create();
        component->m_class = &type;
        component->m_owner = &owner;
        owner.m_components.push_back(component);
        if (type.Notices & ChildrenNotice) owner.m_hearsChildren = true;
        return *component;
    }

    // Copies the tree without activating it. Components that hold references are added to `withRefs`.
    static Object& Copy(const Object& from, std::vector<Component*>& withRefs) {
        Object& to = *new Object(from.Name);
        to.Tag = from.Tag;
        to.Layer = from.Layer;
        to.Position = from.Position;
        to.Rotation = from.Rotation;
        to.Scale = from.Scale;
        if (from.Rect) to.Rect = std::make_unique<engine::Rect>(*from.Rect);
        to.m_active = from.m_active;
        AnyRef::SetCopy(from, &to);
        to.m_components.reserve(from.m_components.size());
        for (const Component* original : from.m_components)
            if (!original->m_destroyed) CopyComponent(*original, to, withRefs);
        to.m_children.reserve(from.m_children.size());
        for (const Object* child : from.m_children) {
            Object& copy = Copy(*child, withRefs);
            copy.m_parent = &to;
            to.m_children.push_back(&copy);
        }
        return to;
    }

    static void CopyComponent(const Component& original, Object& to, std::vector<Component*>& withRefs) {
        const ClassInfo& type = original.Class();
        const FieldList& fields = type.Fields();
        Component& copy = Add(to, type);
        copy.m_enabled = original.m_enabled;
        for (const Member* field : fields.All)
            field->Type->CopyValue(reinterpret_cast<std::byte*>(&copy) + field->Offset,
                                   reinterpret_cast<const std::byte*>(&original) + field->Offset);
        AnyRef::SetCopy(original, &copy);
        if (!fields.Refs.empty()) withRefs.push_back(&copy);
    }

    static void ClearCopies(const Object& from) {
        AnyRef::SetCopy(from, nullptr);
        for (const Component* component : from.m_components) AnyRef::SetCopy(*component, nullptr);
        for (const Object* child : from.m_children) ClearCopies(*child);
    }
};

Component& Object::Add(const ClassInfo& type) {
    Component& component = Factory::Add(*this, type);
    component.Switch();
    return component;
}

Object& CopyTree(const Object& original) {
    std::vector<Component*> withRefs;
    Object& copy = Factory::Copy(original, withRefs);
    for (Component* component : withRefs)
        for (const Member* field : component->Class().Fields().Refs)
            RefsToCopies(*field->Type, reinterpret_cast<std::byte*>(component) + field->Offset);
    Factory::ClearCopies(original);
    return copy;
}

Object& Instantiate(const Object& original, Object* parent, Keep keep) {
    Object& copy = CopyTree(original);
    copy.SetParent(parent, keep);
    return copy;
}

Object& Instantiate(const Object& original, glm::vec3 position, glm::quat rotation, Object* parent) {
    Object& copy = CopyTree(original);
    copy.Position = position;
    copy.Rotation = rotation;
    copy.SetParent(parent, Keep::World);
    return copy;
}

} // namespace engine
