#include "client/ui/UIManager.h"

void UIManager::Update() {}
