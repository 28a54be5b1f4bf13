#pragma once

class HalvecsViewPort;
class RadialMenu;

// The menus are made as children of the view, and are still to be given their Init.

RadialMenu *
MakeContextMenu(HalvecsViewPort &view);            // the orders for what is under the reticle; null when there are none
RadialMenu *MakeWeaponMenu(HalvecsViewPort &view); // null without a character
