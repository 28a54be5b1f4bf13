#pragma once

// Tells the node factory of the engine's own classes. The application does it at its start, and so does a tool that
// builds levels.
void RegisterEngineNodeClasses();
