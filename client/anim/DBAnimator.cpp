/*
 * Makes an empty animator of the kind that a type id names.
 */
#include "client/anim/DBAnimator.h"

#include "client/anim/AimAnimator.h"
#include "client/anim/BlendAnimator.h"
#include "client/anim/BlendSpaceAnimator.h"
#include "client/anim/KeyframeAnimator.h"
#include "client/anim/LeanAnimator.h"
#include "client/anim/ReferenceAnimator.h"
#include "client/anim/SliderAnimator.h"
#include "client/anim/SwitchAnimator.h"

namespace {

// Compares the id with each kind in turn and stops at the first match, so no two kinds may share a
// TypeId. Without a match the pointer stays null.
template <class... Kinds>
std::unique_ptr<DBAnimator> CreateOneOf(uint32_t typeId) {
    std::unique_ptr<DBAnimator> made;
    ((typeId == Kinds::TypeId && (made = std::make_unique<Kinds>())) || ...);
    return made;
}

}  // namespace

// CrossFadeAnimator is missing: it only lives inside others.
std::unique_ptr<DBAnimator> CreateDBAnimator(uint32_t typeId) {
    // A new kind has to be listed here to be created by its id.
    return CreateOneOf<KeyframeAnimator, BlendSpaceAnimator, ReferenceAnimator, AimAnimator, BlendAnimator,
                       SliderAnimator, SwitchAnimator, LeanAnimator>(typeId);
}
