#include "game/screens/story/MissionPrologue.h"

#include "engine/audio/KRAudioManager.h"
#include "engine/files/Asset.h"
#include "engine/files/TextReader.h"
#include "engine/settings/KRLanguageStrings.h"
#include "engine/ui/MovieField.h"
#include "game/flow/HalvecsApp.h"
#include "game/screens/BaseField.h"
#include "game/screens/Widgets.h"

namespace
{
constexpr size_t MOST_PHASES = 5;
constexpr float MOVIE_VOLUME = 0.8f;
} // namespace

MissionPrologue::MissionPrologue(Field *parent, const char *name) : StoryScreen(parent, name) {}

MissionPrologue::~MissionPrologue()
{
	if (BaseField *backdrop = gHalvecsApp->GetBaseField())
		backdrop->StopMovie();
}

void MissionPrologue::Init(const std::string &crawlKey, const std::string &movie, bool epilogue)
{
	const std::string ending = epilogue ? "_epilogue" : "";
	m_bEscapeLoads = !epilogue;
	BaseField &backdrop = *gHalvecsApp->GetBaseField();
	backdrop.PlayGuiMovie((movie + ending).c_str());
	backdrop.GetMovie()->SetVolume(MOVIE_VOLUME);
	if (!crawlKey.empty())
		Queue("basefield.setcrawl(" + crawlKey + ending + ")");

	LoadNewsData(movie + ending);
	// On the banner, which lies over this screen
	for (float top = 124; const std::string &line : {m_News.location, m_News.reporter})
	{
		AddText(*this, Translate(line.c_str()), {97, top, 700, 40}, 18, TEXT_LEFT);
		top += 40;
	}
	SetFieldDepth(BaseField::TEXT_DEPTH);
	SetFieldIdle(1, true);
}

void MissionPrologue::LoadNewsData(const std::string &name)
{
	m_News = {};
	Asset asset("nws", name);
	if (!asset)
		asset = Asset("nws", "default");
	for (TextReader text(asset); text.NextLine();)
	{
		if (text.TakeWord("reporter"))
			m_News.reporter = text.Word();
		else if (text.TakeWord("location"))
			m_News.location = text.Word();
		else if (text.Take("[phase") && m_News.phases.size() < MOST_PHASES)
			m_News.phases.push_back(ReadPhase(text));
	}
}

NewsReport::Phase MissionPrologue::ReadPhase(TextReader &text)
{
	NewsReport::Phase phase;
	while (text.NextInSection())
	{
		const std::string_view key = text.Word();
		if (key.starts_with("photo"))
		{
			if (const auto index = static_cast<size_t>(text.Integer()); index < phase.photos.size())
				phase.photos[index] = text.Word();
		}
		else if (key.starts_with("graph"))
		{
			text.Integer();
			phase.graphic = text.Word();
		}
		else if (key.starts_with("audio"))
		{
			const CHARACTER_VOICE_ID voice = gAudioManager->GetCharacterVoiceID(std::string(text.Word()).c_str());
			phase.narration = gAudioManager->GetVoiceID(std::string(text.Word()).c_str(), voice);
		}
	}
	return phase;
}

int32_t MissionPrologue::FieldIdle()
{
	if (const MovieField *movie = gHalvecsApp->GetBaseField()->GetMovie(); !movie || movie->IsOver())
		Advance();
	return 0;
}

int32_t MissionPrologue::FieldMenu(int32_t action, int32_t value)
{
	return IsAccept(action) ? StoryScreen::FieldMenu(action, value) : Field::FieldMenu(action, value);
}
