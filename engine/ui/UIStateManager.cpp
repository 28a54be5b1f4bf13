#include "engine/ui/UIStateManager.h"

#include "engine/app/BaseApp.h"
#include "engine/files/Asset.h"
#include "engine/foundation/Complaint.h"
#include "engine/script/Commander.h"
#include "engine/script/Words.h"
#include "engine/ui/ButtonField.h"
#include "engine/ui/CheckBox.h"
#include "engine/ui/DynCRowComponent.h"
#include "engine/ui/EditTextField.h"
#include "engine/ui/FieldManager.h"
#include "engine/ui/ImageField.h"
#include "engine/ui/MenuField.h"
#include "engine/ui/PopUpField.h"
#include "engine/ui/RadioButton.h"
#include "engine/ui/ScrollBar.h"
#include "engine/ui/TextField.h"

#include <algorithm>
#include <cctype>
#include <cstring>
#include <tinyxml.h>

namespace
{
constexpr int MAX_NESTING = 16;

// TinyXML calls itself for every element inside another, without an end. Returns the row where elements lie too deep,
// 0 for none. It reads comments, quotes and end marks as TinyXML does, or a file could hide its depth in them.
int FindTooDeepRow(const char *text)
{
	int row = 1, depth = 0;
	const auto skipPast = [&](const char *from, const char *mark)
	{
		const char *end = strstr(from, mark);
		end = end ? end + strlen(mark) : from + strlen(from);
		row += static_cast<int>(std::count(from, end, '\n'));
		return end;
	};
	while (*text)
	{
		if (!strncmp(text, "<!--", 4))
			text = skipPast(text, "-->");
		else if (!strncmp(text, "<![CDATA[", 9))
			text = skipPast(text, "]]>");
		else if (!strncmp(text, "</", 2))
		{
			--depth;
			text = skipPast(text, ">");
		}
		else if (*text == '<' && (isalpha(static_cast<unsigned char>(text[1])) || text[1] == '_' || text[1] & 0x80))
		{
			if (++depth > MAX_NESTING)
				return row;
			while (*text && *text != '>')
			{
				if (*text == '"' || *text == '\'')
					text = skipPast(text + 1, *text == '"' ? "\"" : "'");
				else
				{
					depth -= !strncmp(text, "/>", 2);
					row += *text++ == '\n';
				}
			}
		}
		else
			row += *text++ == '\n';
	}
	return 0;
}
} // namespace

UIStateManager *GetUIStateManager()
{
	static UIStateManager manager;
	return &manager;
}

UIStateManager::UIStateManager()
{
	SetName("uimngr");
	RegisterCreatableField(UIFieldRegister<ButtonField>::Create, "ButtonField");
	RegisterCreatableField(UIFieldRegister<CheckBox>::Create, "CheckBox");
	RegisterCreatableField(UIFieldRegister<EditTextField>::Create, "EditTextField");
	RegisterCreatableField(UIFieldRegister<Field>::Create, "Field");
	RegisterCreatableField(UIFieldRegister<ImageField>::Create, "ImageField");
	RegisterCreatableField(UIFieldRegister<MenuField>::Create, "MenuField");
	RegisterCreatableField(UIFieldRegister<PopUpField>::Create, "PopUpField");
	RegisterCreatableField(UIFieldRegister<RadioButton>::Create, "RadioButton");
	RegisterCreatableField(UIFieldRegister<ScrollBar>::Create, "ScrollBar");
	RegisterCreatableField(UIFieldRegister<TextField>::Create, "TextField");
	RegisterCreatableField(UIFieldRegister<DynCRowComponentText>::Create, "DynCRowComponentText");
	RegisterCreatableField(UIFieldRegister<DynCRowComponentBrowser>::Create, "DynCRowComponentBrowser");
}

Field *UIStateManager::CreateField(const char *className) const
{
	const auto found = m_Classes.find(className);
	return found == m_Classes.end() ? nullptr : found->second();
}

bool UIStateManager::RunUIState(const char *file, int32_t returnMode)
{
	CloseUIState();
	m_sFile = file;
	m_nReturnMode = returnMode;
	const Asset text("xml", file);
	if (!text)
		return Refuse(0, "is missing");
	return Read(text.GetData()) && EnterState(*FindState(m_sStart));
}

bool UIStateManager::Refuse(int row, const std::string &fault) const
{
	return Complain(m_sFile + ".xml", "line " + std::to_string(row) + ": " + fault);
}

bool UIStateManager::Read(const char *text)
{
	m_States.clear();
	m_Transitions.clear();
	m_sStart.clear();
	m_sParent = "rootfield";
	if (const int row = FindTooDeepRow(text))
		return Refuse(row, "elements lie too deep in each other");
	TiXmlDocument document;
	document.Parse(text);
	if (document.Error())
	{
		// Where the text ends too early there is no row but the last one.
		const int lastRow = 1 + static_cast<int>(std::count(text, text + strlen(text), '\n'));
		return Refuse(document.ErrorRow() ? document.ErrorRow() : lastRow, document.ErrorDesc());
	}
	const TiXmlElement *root = document.RootElement();
	if (!root || root->ValueStr() != "ui")
		return Refuse(root ? root->Row() : 1, "a state file begins with <ui>");
	if (!ReadAttributes(*root, {{"start", &m_sStart}, {"parent", &m_sParent}}))
		return false;

	for (const TiXmlElement *element = root->FirstChildElement(); element; element = element->NextSiblingElement())
	{
		const bool good = element->ValueStr() == "state" ? ReadState(*element) : ReadTransition(*element, "");
		if (!good)
			return false;
	}
	return FindState(m_sStart) ? CheckTargets() : Refuse(root->Row(), "there is no start page \"" + m_sStart + "\"");
}

bool UIStateManager::ReadAttributes(const TiXmlElement &element,
                                    const std::map<std::string, std::string *> &attributes) const
{
	for (const TiXmlAttribute *attribute = element.FirstAttribute(); attribute; attribute = attribute->Next())
	{
		const auto known = attributes.find(attribute->Name());
		if (known == attributes.end())
			return Refuse(attribute->Row(), "<" + element.ValueStr() + "> has no \"" + attribute->Name() + "\"");
		*known->second = attribute->Value();
	}
	return true;
}

bool UIStateManager::ReadState(const TiXmlElement &element)
{
	State state;
	state.row = element.Row();
	if (!ReadAttributes(element, {{"name", &state.name}, {"class", &state.className}, {"layout", &state.layout}}))
		return false;
	if (state.name.empty() || FindState(state.name))
		return Refuse(state.row, "a page needs a name of its own");
	if (!m_Classes.count(state.className))
		return Refuse(state.row, "there is no class \"" + state.className + "\"");
	for (const TiXmlElement *child = element.FirstChildElement(); child; child = child->NextSiblingElement())
		if (!ReadTransition(*child, state.name))
			return false;
	m_States.push_back(std::move(state));
	return true;
}

bool UIStateManager::ReadTransition(const TiXmlElement &element, const std::string &page)
{
	if (element.ValueStr() != "on")
		return Refuse(element.Row(), "<" + element.ValueStr() + "> does not belong here");
	Transition transition = {page, "", "", element.Row()};
	if (!ReadAttributes(element, {{"event", &transition.event}, {"goto", &transition.target}}))
		return false;
	if (transition.event.empty() || transition.target.empty())
		return Refuse(element.Row(), "<on> needs an event and a page to go to");
	m_Transitions.push_back(std::move(transition));
	return true;
}

bool UIStateManager::CheckTargets()
{
	for (const Transition &transition : m_Transitions)
		if (!FindState(transition.target))
			return Refuse(transition.row, "there is no page \"" + transition.target + "\"");
	return true;
}

UIStateManager::State *UIStateManager::FindState(const std::string &name)
{
	const auto found =
	    std::find_if(m_States.begin(), m_States.end(), [&](const State &state) { return state.name == name; });
	return found == m_States.end() ? nullptr : &*found;
}

const UIStateManager::Transition *UIStateManager::FindTransition(const std::string &page, const char *event) const
{
	for (const Transition &transition : m_Transitions)
		if (transition.page == page && transition.event == event)
			return &transition;
	return nullptr;
}

bool UIStateManager::EnterState(State &state)
{
	auto *parent = FindHandler<Field>(m_sParent);
	if (!parent)
		return Refuse(1, "there is no field \"" + m_sParent + "\" to put pages on");
	Field *page = CreateField(state.className.c_str());
	page->SetFieldParent(parent);
	page->SetFieldName(state.name.c_str());
	page->ResizeField(0, 0, 1, 1);
	m_pCurrent = &state;
	state.field = Handle<Field>(page);

	m_bEntering = true;
	if (!state.layout.empty() && !gCommander->RunRSRCFile("txt", state.layout.c_str()))
		Refuse(state.row, "there is no layout \"" + state.layout + "\"");
	const int32_t shown = page->Init();
	m_bEntering = false;
	if (shown)
		return true;
	CloseUIState();
	return Refuse(state.row, "the page cannot be shown");
}

void UIStateManager::CloseUIState()
{
	if (m_pCurrent && m_pCurrent->field.Get())
		m_pCurrent->field.Get()->DeleteLater();
	m_pCurrent = nullptr;
}

void UIStateManager::ReturnToApplication()
{
	CloseUIState();
	gBaseApp->RequestMode(m_nReturnMode);
}

void UIStateManager::Signal(const char *event)
{
	if (!m_pCurrent)
		return;
	if (m_bEntering) // two layouts that call for each other would never end
	{
		Refuse(m_pCurrent->row, "a layout cannot leave its own page");
		return;
	}
	const Transition *transition = FindTransition(m_pCurrent->name, event);
	if (!transition && m_pCurrent->name == m_sStart && !strcmp(event, "back"))
		return ReturnToApplication();
	if (!transition)
		transition = FindTransition("", event);
	if (!transition)
	{
		Refuse(m_pCurrent->row, std::string("nothing follows on \"") + event + "\"");
		return;
	}
	const Field *selected = gFieldManager->GetSelectedField(m_pCurrent->field.Get());
	m_pCurrent->widget = selected ? selected->GetFieldName() : "";
	CloseUIState();
	State &next = *FindState(transition->target);
	if (!EnterState(next))
		return ReturnToApplication(); // rather than to leave the player without a page
	Field *widget = next.field.Get()->GetChildByName(next.widget.c_str());
	if (widget && widget->IsSelectable() && !strcmp(event, "back"))
		gFieldManager->SelectField(widget);
}

int32_t UIStateManager::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	static constexpr Word<UIStateManager> WORDS[] = {
	    {"signal", Exactly(1, REFUSE), [](auto &states, Arguments in) { states.Signal(in.Text(0).c_str()); }},
	    {"mode", Exactly(1, REFUSE), [](auto &, Arguments in) { gBaseApp->RequestMode(in.Integer(0)); }},
	};
	return RunWord(WORDS, *this, word, {arguments, count, result}).value_or(NOT_HANDLED);
}
