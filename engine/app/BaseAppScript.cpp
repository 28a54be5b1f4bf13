/*
 * Gives scripts their access to the application object. HandleCommand looks a word up in a table
 * and runs the small function beside it, which mostly passes the arguments on to a manager or a
 * setter. GetConsoleVariable does the same for names, but ties the script's variable to the field
 * itself, so a later read sees what MainLoop, Render and TakeStatistics have written since. Words
 * that use the constants, the language or the environment need those objects to exist.
 */
#include "engine/app/BaseApp.h"

#include "engine/files/KRFile.h"
#include "engine/foundation/Complaint.h"
#include "engine/foundation/Numbers.h"
#include "engine/render/KRRenderer.h"
#include "engine/scene/cameras/ViewPortField.h"
#include "engine/scene/level/Environment.h"
#include "engine/script/Commander.h"
#include "engine/script/TimeManager.h"
#include "engine/script/Variable.h"
#include "engine/script/Words.h"
#include "engine/settings/KRConstants.h"
#include "engine/settings/KRLanguageStrings.h"
#include "platform/wii/MouseDevice.h"
#include "platform/wii/VeltraneEngine.h"

#include <string_view>

namespace
{
constexpr ArgumentCount ONE = Exactly(1, REFUSE);

// The setter is a template argument, so each lens word gets a plain function of the form that the
// table takes. Without a focus view the word does nothing.
template <void (ViewPortField::*SET)(float)>
void SetLens(BaseApp &app, Arguments in)
{
	if (ViewPortField *view = app.GetFocusView())
		(view->*SET)(in.Number(0));
}

// The first number is an alpha that the screen does not have.
void ChooseClearColor(BaseApp &app, Arguments in)
{
	// The cast keeps the low eight bits: 255 stays, 256 becomes 0 and 300 becomes 44. The
	// arguments (0, 10, 20, 30) give the opaque color 10, 20, 30.
	const auto channel = [&](int32_t index) { return static_cast<uint8_t>(in.Integer(index)); };
	app.SetClearColor(255, channel(1), channel(2), channel(3));
}

void SetAllFloating(BaseApp &, Arguments in)
{
	// The script's own argument is passed on unread, as a list of one, to the handlers of type
	// "Bone".
	Variable *floating = in.Get(0);
	gCommander->BroadcastCommand(FourCC("Bone"), "floa", &floating, 1);
}
} // namespace

int32_t BaseApp::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	// The lambdas stand inside a member function and may therefore use private members such as
	// m_pConstants. "pause" without an argument flips the state, with one it sets it. "refresh"
	// runs the world at the turn clock, not at game time, and "turn" sets that clock's step in
	// seconds. "setperiod" takes seconds too and passes on milliseconds: 0.04 becomes 40.
	// "clearcolor" and "clearflags" begin alike, so both are marked Whole to keep them apart.
	static constexpr Word<BaseApp> WORDS[] = {
	    // The program
	    {"quit", ANY, [](auto &app, Arguments) { app.Quit(); }},
	    {"pause", ANY, [](auto &app, Arguments in) { app.SetPauseFlag(in.Boolean(0, !app.IsPaused())); }},
	    {"closemessage", ANY, [](auto &app, Arguments) { app.SetPopupMessage(nullptr); }},
	    {"constants", AtLeast(1),
	     [](auto &app, Arguments in) { app.m_pConstants->LoadRSRCFile(in.Text(0).c_str(), "txt"); }},
	    {"language", AtLeast(1),
	     [](auto &app, Arguments in) { app.m_pLanguageStrings->SetLanguage(in.Text(0).c_str()); }},
	    {"framerate", ANY, [](auto &app, Arguments) { app.WriteFrameRate(); }},

	    // The world and its clock
	    {"focus", ONE, [](auto &app, Arguments in) { app.SetInputFocus(FindHandler<Node>(in.Text(0).c_str())); }},
	    {"invert", ANY, [](auto &, Arguments) { gMouseDevice->SetInvert(!gMouseDevice->IsInverted()); }},
	    {"float", ONE, CALL<SetAllFloating>},
	    {"refresh", ANY,
	     [](auto &app, Arguments) { app.m_pEnvironment->Refresh(KRAbsoluteTime::FromSeconds(app.m_fTurnClock)); }},
	    {"turn", AtLeast(1), [](auto &app, Arguments in) { app.m_fTurnIncrement = in.Number(0); }},
	    {"setperiod", Exactly(1),
	     [](auto &, Arguments in) { gTimeManager->SetFixedStep(ToUInt32(in.Number(0) * 1000)); }},

	    // The picture
	    {"ambient", ONE, [](auto &, Arguments in) { gKRRenderer->SetAmbientScale(in.Number(0)); }},
	    {"brightness", ONE, [](auto &, Arguments in) { gVeltraneEngine->SetBrightness(in.Number(0)); }},
	    {Whole("clearcolor"), Exactly(4), CALL<ChooseClearColor>},
	    {"displaylists", ONE, [](auto &, Arguments in) { gKRRenderer->SetDisplayLists(in.Boolean(0)); }},
	    {"hires", ONE, NO_EFFECT}, // there is one mesh for each name
	    {"farclip", ONE, CALL<SetLens<&ViewPortField::SetFarClip>>},
	    {"nearclip", ONE, CALL<SetLens<&ViewPortField::SetNearClip>>},
	    {"fovx", ONE, CALL<SetLens<&ViewPortField::SetFOVX>>},
	    {"fovy", ONE, CALL<SetLens<&ViewPortField::SetFOVY>>},

	    // Answered, for scripts use them, but there is nothing here that they could change
	    {Whole("clearflags"), ANY, NO_EFFECT},
	    {"dere", ANY, NO_EFFECT},
	    {"fullscreen", ANY, NO_EFFECT},
	    {"gamma", ANY, NO_EFFECT},
	    {"help", ANY, NO_EFFECT},
	    {"trace", ANY, NO_EFFECT},
	    {"vidmode", ANY, NO_EFFECT},
	};
	// An empty result means that no word matched; it becomes NOT_HANDLED, so the caller can tell
	// this from a word that ran.
	return RunWord(WORDS, *this, word, {arguments, count, result}).value_or(NOT_HANDLED);
}

void BaseApp::WriteFrameRate() const
{
	// Opened for appending: each call adds one line, such as 60.000000, and keeps the earlier
	// ones.
	KRFile file("frame.txt", "a");
	file.Format("%f\n", static_cast<double>(m_fFramesPerSecond));
	if (!file.Close())
		Complain("frame.txt", "the frame rate was not written");
}

int32_t BaseApp::GetConsoleVariable(const char *name, Variable *variable)
{
	// The name must not be null. It is compared whole and with case, so "FPS" does not find "fps".
	const std::string_view wanted = name;
	if (wanted == "focus")
	{
		// The focus is passed as the object pointer itself, not as the address of a member, so it
		// does not fit the table below.
		variable->PointAt("input focus", Variable::Object, m_pInputFocus);
		return 0;
	}

	// Static, because the variable goes on pointing at them after this method has returned.
	static float noMemoryFigure = 0; // nobody counts memory on this machine
	static uint32_t noFileFigure = 0;
	// Built anew for each call, since it holds addresses inside this object and pointers asked
	// from the renderer. "renderer" is a known name with nothing behind it: it answers 0 and
	// points at null.
	const struct
	{
		const char *name;
		Variable::Kind kind;
		void *field;
	} variables[] = {
	    {"fps", Variable::Float, &m_fFramesPerSecond},
	    {"spr", Variable::Float, &m_fRenderSeconds},
	    {"spref", Variable::Float, &m_fRefreshSeconds},
	    {"MB", Variable::Float, &noMemoryFigure},
	    {"DLMM", Variable::UInt32, const_cast<uint32_t *>(gKRRenderer->GetDisplayListBytes())},
	    {"DLMH", Variable::UInt32, const_cast<uint32_t *>(gKRRenderer->GetDisplayListPeak())},
	    {"MEM1", Variable::Float, &noMemoryFigure},
	    {"MEM2", Variable::Float, &noMemoryFigure},
	    {"LOW1", Variable::Float, &noMemoryFigure},
	    {"LOW2", Variable::Float, &noMemoryFigure},
	    {"FSBLOCKS", Variable::UInt32, &noFileFigure},
	    {"INODE", Variable::UInt32, &noFileFigure},
	    {"rps", Variable::Float, &m_fPassesPerSecond},
	    {"renderer", Variable::Text, nullptr},
	};
	for (const auto &candidate : variables)
		if (wanted == candidate.name)
		{
			// The name is a literal and outlives the table, so the variable may keep it.
			variable->PointAt(candidate.name, candidate.kind, candidate.field);
			return 0;
		}
	return 1;
}
