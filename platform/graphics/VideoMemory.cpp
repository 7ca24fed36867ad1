/*
 * Keeps the list of living objects and the count of free bytes in step as objects enter and leave.
 */
#include "platform/graphics/VideoMemory.h"

namespace platform {

void VideoMemory::Drop() {
    while (!objects.empty())
        objects.back()->Leave();
}

void VideoObject::Enter(VideoMemory& into, GLuint newName, size_t size) {
    memory = &into;
    name = newName;
    taken = size;
    index = into.objects.size();
    into.objects.push_back(this);
    into.free -= taken;
}

void VideoObject::Leave() {
    if (!memory) return;
    memory->whenLeft(*this);
    DeleteName();
    name = 0;
    memory->free += taken;
    // The last object fills the gap and learns its new index; this also holds when it is the
    // leaving one.
    memory->objects[index] = memory->objects.back();
    memory->objects[index]->index = index;
    memory->objects.pop_back();
    memory = nullptr;
}

}  // namespace platform
