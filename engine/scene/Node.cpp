#include "engine/scene/Node.h"

#include "engine/app/BaseApp.h"

Node::~Node()
{
	if (gBaseApp && gBaseApp->GetInputFocus() == this)
		gBaseApp->SetInputFocus(nullptr);
}
