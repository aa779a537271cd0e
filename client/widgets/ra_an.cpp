#include "client/widgets/ra_an.h"

#include "client/framework/engine_object_extend.h"
#include "engine/reflect/register.h"

namespace client {

COMPONENT(RAAn, engine::Component, raAnList, defaultType, OnChangePlayEnd)

void RAAn::OnAwake() {
    m_lastType = RAAnType::Default;
    m_animation = &GetOrAddComponent<engine::Animation>(Owner());
    m_animation->RemoveAllClips();
    for (const RAAnData& own : raAnList)
        if (!m_animation->State(ToText(own.type)))
            m_animation->AddClip(engine::CopyOf(engine::FindClip(own.clip.Path)), ToText(own.type));
    for (RAAnType type : ResourceAssetConfig::AllRAAnTypes()) {
        const ClipAsset* shared =
            m_animation->State(ToText(type)) ? nullptr : ResourceAssetConfig::GetRAAnAssetRef(type);
        if (shared) m_animation->AddClip(engine::CopyOf(engine::FindClip(shared->Path)), ToText(type));
    }
}

void RAAn::Play(RAAnType type, bool isForce) {
    if (!m_animation || !m_animation->State(ToText(type))) return;
    if (m_animation->IsPlaying() && !isForce && type == m_lastType) return;
    m_lastType = type;
    m_animation->Rewind();
    m_animation->Play(ToText(type));
}
void RAAn::Play(engine::Object& target, RAAnType type, bool isForce) {
    GetOrAddComponent<RAAn>(target).Play(type, isForce);
}
void RAAn::Restore(engine::Object& target) {
    if (RAAn* an = target.Get<RAAn>()) an->Play(an->defaultType, true);
}
void RAAn::OnChangePlayEnd() {
    if (defaultType != RAAnType::Change) Play(defaultType, true);
}

} // namespace client
