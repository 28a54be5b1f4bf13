#pragma once

#include "engine/foundation/KRTime.h"
#include "engine/script/Commander.h"

// The world object ("env"): it owns the loaded level and is what scripts build nodes with.
class Environment : public CommandHandler, public ScriptWorld
{
public:
	Environment();
	~Environment() override;

	virtual void Refresh(const KRAbsoluteTime &now) = 0; // once a frame, unless the game is paused

	// For scripts
	CommandHandler *GetFocusHandler() override;
	CommandHandler *GetCameraHandler() override { return nullptr; }
	void BeginNode(const char *) override {}
	Node *FinishNode(const char *) override { return nullptr; }
	void MoveToScene(Node &, const char *) override {}

	uint32_t GetCommandHandlerType() const override { return FourCC("Envi"); }
	int32_t HandleCommand(const char *, Variable **, int32_t, Variable *) override { return 1; } // knows no word
};

extern Environment *gEnvironment;
