/*
 * Loads materials by name into a table of fixed size and hands out slot numbers as handles, with a
 * count of users for each. LoadMaterial adds a user to a material that is there already; otherwise
 * it tries the binary form, then the text, and at last the checkerboard. Each handle it gives has
 * to go back through ReleaseMaterial, and the last one empties the slot. Scripts reach the table,
 * or one material in it, through HandleCommand.
 */
#include "engine/render/materials/MaterialManager.h"

#include "engine/files/Asset.h"
#include "engine/files/KRAssetManager.h"
#include "engine/files/KRBDI.h"
#include "engine/files/KRFile.h"
#include "engine/files/KRStdio.h"
#include "engine/files/KRTypedIO.h"
#include "engine/files/TextReader.h"
#include "engine/foundation/Complaint.h"
#include "engine/foundation/KRText.h"
#include "engine/render/fonts/XFontMaterial.h"
#include "engine/render/materials/NoTexMaterial.h"
#include "engine/render/materials/OneTexBumpMaterial.h"
#include "engine/render/materials/OneTexCubeMaterial.h"
#include "engine/render/materials/OneTexMaterial.h"
#include "engine/render/materials/ParticleMaterial.h"
#include "engine/render/materials/RenderUtilityMaterial.h"
#include "engine/render/materials/ScreenspaceMaterial.h"
#include "engine/render/materials/ShadowVolumeMaterial.h"
#include "engine/render/materials/TwoTexOverlayMaterial.h"
#include "engine/render/materials/VolumeLightMaterial.h"
#include "engine/render/textures/TextureManager.h"
#include "engine/script/Words.h"

#include <algorithm>
#include <cstring>

namespace
{

// Gives every class a maker of the same signature, so that the tables below can hold them as plain
// function pointers.
template <class Material>
std::unique_ptr<BaseMaterial> Make(const char *name)
{
	return std::make_unique<Material>(name);
}

using Maker = std::unique_ptr<BaseMaterial> (*)(const char *name);

// By the number that heads a binary record, from 1 on
constexpr Maker MAKERS[] = {Make<NotexMaterial>,
                            Make<OneTexMaterial>,
                            Make<OneTexBumpMaterial>,
                            Make<OneTexBumpGlossMaterial>,
                            Make<OneTexBumpGlossPerpixMaterial>,
                            Make<OneTexCubeMaterial>,
                            Make<TwoTexOverlayMaterial>,
                            Make<ParticleMaterial>,
                            Make<ScreenspaceMaterial>,
                            Make<ShadowVolumeMaterial>,
                            Make<VolumeLightMaterial>,
                            Make<XFontMaterial>,
                            Make<RenderUtilityMaterial>};

// By the class that a text file names. Null for those that this machine cannot draw.
Maker FindMaker(const std::string &className, TextReader &text)
{
	// A null maker ends the parsing, and LoadMaterial then turns to the checkerboard. Names have
	// to match in upper and lower case.
	constexpr struct
	{
		const char *name;
		Maker maker;
	} classes[] = {{"OneTex", Make<OneTexMaterial>},
	               // Of machines with bump mapping
	               {"OneTexBump", Make<OneTexMaterial>},
	               {"OneTexBumpGloss", Make<OneTexMaterial>},
	               {"OneTexBumpGlossPerpix", Make<OneTexMaterial>},
	               {"ParticleMaterial", Make<ParticleMaterial>},
	               {"VolumeLightMaterial", Make<VolumeLightMaterial>},
	               {"TwoTexOverlay", Make<TwoTexOverlayMaterial>},
	               {"TwoTexOverlayMaterial", Make<TwoTexOverlayMaterial>},
	               {"Notex", Make<NotexMaterial>},
	               {"OneTexCube", Make<OneTexCubeMaterial>},
	               {"WaterMaterial", nullptr},
	               {"ShadowVolumeMaterial", nullptr}};
	for (const auto &entry : classes)
		if (className == entry.name)
			return entry.maker;
	// A class that is not in the table is still drawn, as OneTexMaterial. Names that begin with
	// "Alpha" are expected here, and ParseAsciiMaterial gives those their alpha key.
	if (!className.starts_with("Alpha"))
		text.Reject(className);
	return Make<OneTexMaterial>;
}

// A level keeps the materials of its data index loaded.
const bool KEPT_BY_LEVELS = KRBDI::AddKeeper("mtb",
                                             [](const char *name) -> std::function<void()>
                                             {
	                                             // The keeper is registered during static
	                                             // initialization, when gMaterialManager is still
	                                             // null, so the manager is looked up only when a
	                                             // level asks. The returned function gives back the
	                                             // one use taken here, which is the checkerboard's if
	                                             // that stands in.
	                                             const int32_t material = gMaterialManager->LoadMaterial(name);
	                                             if (material < 0)
		                                             return nullptr;
	                                             return [material] { gMaterialManager->ReleaseMaterial(material); };
                                             });

} // namespace

MaterialManager *gMaterialManager = nullptr;

MaterialManager::MaterialManager(int32_t capacity) : m_aSlots(capacity)
{
	gMaterialManager = this;
	RegisterAs("mtl");
	// The texture manager has to exist before this one for the texture to be acquired, and still
	// exist in the destructor for it to be given back.
	if (gTextureManager)
		m_nSpecularLight = gTextureManager->AcquireTexture("speclight");
}

MaterialManager::~MaterialManager()
{
	if (gTextureManager)
		gTextureManager->ReleaseTexture(m_nSpecularLight);
	// Materials left in the slots are destroyed after this body, so their destructors cannot count
	// on gMaterialManager.
	gMaterialManager = nullptr;
}

// ---- Loading

int32_t MaterialManager::LoadMaterial(const char *name)
{
	const int32_t loaded = GetMaterialIndexByName(name);
	// A material that is not loaded has index -1, which is refused here, so no check is needed in
	// between.
	if (AddRefMaterialByIndex(loaded))
		return loaded;
	// Looked for before any file is opened, so a full table costs no loading. The table does not
	// grow, and the slot found stays valid until it is filled below.
	const auto slot = std::find_if(m_aSlots.begin(), m_aSlots.end(), [](const Slot &each) { return !each.material; });
	if (!name || slot == m_aSlots.end())
		return -1;

	// Some binary materials have a variant for machines without bump mapping, as this is one.
	std::unique_ptr<BaseMaterial> material;
	// For "rock" this tries rock_FF.mtb and then rock.mtb. The first one found decides: if it is
	// damaged, neither the other nor the text is tried.
	for (const std::string &binary : {std::string(name) + "_FF", std::string(name)})
	{
		KRURL locator;
		if (!gAssetManager->ResolveAsset("mtb", binary.c_str(), &locator))
			continue;
		KRFile file(&locator, "rb");
		// Both answers count, as a record with an unknown type number is read with success but
		// leaves no material.
		if (!ReadBinaryMaterial(&file, material) || !material)
		{
			Complain(binary + ".mtb", "the material is damaged, nothing in it is drawn");
			return -1;
		}
		break;
	}
	if (!material)
	{
		const Asset text("mtl", name);
		material = ParseAsciiMaterial(name, text.GetData(), text.GetSize());
	}
	if (!material)
	{
		Complain(std::string(name) + ".mtl",
		         "the material is missing or cannot be drawn here; the checkerboard stands in");
		return StringCompare(name, "checkerboard", true) == 0 ? -1 : LoadMaterial("checkerboard");
	}

	// The slot is filled only after everything has succeeded; a failed load leaves it free.
	slot->material = std::move(material);
	slot->users = 1;
	return int32_t(slot - m_aSlots.begin());
}

std::unique_ptr<BaseMaterial> MaterialManager::ParseAsciiMaterial(const char *name, const char *text,
                                                                  uint32_t size) const
{
	if (!text || size == 0)
		return nullptr;

	// "Material 1", then the class in a line of its own
	TextReader reader(std::string(name) + ".mtl", std::string(text, size));
	reader.NextLine();
	reader.Word();
	reader.FindNumber();
	// The class may also follow the number directly; the next line is fetched only if nothing is
	// left on this one.
	if (reader.AtEnd())
		reader.NextLine();
	const std::string className(reader.Word());
	const Maker maker = className.empty() ? nullptr : FindMaker(className, reader);
	if (!maker)
		return nullptr;

	std::unique_ptr<BaseMaterial> material = maker(name);
	material->ParseFile(reader);
	// Comes after the parsing, so that an "alphakey 0" in the text cannot turn it off again.
	if (className.starts_with("Alpha"))
		material->SetFlag(KRMATERIAL_ALPHAKEY, true);
	return material;
}

int32_t MaterialManager::ReadBinaryMaterial(KRFile *file, std::unique_ptr<BaseMaterial> &material) const
{
	material = nullptr;
	uint32_t type;
	if (!file || ReadUInt32(file, &type) != sizeof(type))
		return 0;
	// Not a reading error, so the answer is 1, with the material left null.
	if (type == 0 || type > std::size(MAKERS))
		return 1;
	// Type 1 takes the first maker. The name is null because Read fills it in from the file.
	std::unique_ptr<BaseMaterial> read = MAKERS[type - 1](nullptr);
	if (!read->Read(file))
		return 0;
	// Handed over only when complete, so the caller's pointer stays null after a damaged record.
	material = std::move(read);
	return 1;
}

// ---- The table

void MaterialManager::ReleaseMaterial(int32_t handle)
{
	// The lookup comes first and guards the count: -1 from a failed load, a number past the table
	// or an empty slot changes nothing.
	if (GetMaterialByIndex(handle) && --m_aSlots[handle].users == 0)
		m_aSlots[handle].material = nullptr;
}

BaseMaterial *MaterialManager::SetMaterial(int32_t handle) const
{
	// Looks the material up without adding a user. A hidden one gives null, just like an empty
	// slot.
	BaseMaterial *material = GetMaterialByIndex(handle);
	return material && material->HasFlag(KRMATERIAL_VISIBLE) ? material : nullptr;
}

BaseMaterial *MaterialManager::GetMaterialByIndex(int32_t handle) const
{
	return handle >= 0 && handle < int32_t(m_aSlots.size()) ? m_aSlots[handle].material.get() : nullptr;
}

BaseMaterial *MaterialManager::AddRefMaterialByIndex(int32_t handle)
{
	BaseMaterial *material = GetMaterialByIndex(handle);
	if (material)
		++m_aSlots[handle].users;
	return material;
}

int32_t MaterialManager::GetMaterialIndexByName(const char *name) const
{
	// Binary materials are found by the name stored in their file, which need not be the one they
	// were asked for by.
	for (const Slot &slot : m_aSlots)
		if (slot.material && StringCompare(slot.material->GetName().c_str(), name, true) == 0)
			return int32_t(&slot - m_aSlots.data());
	return -1;
}

TextureMap *MaterialManager::GetLightmap()
{
	return m_Lightmap.GetTexture() > 0 ? &m_Lightmap : nullptr; // 0 is "missingtexture"
}

void MaterialManager::Cleanup()
{
	// Materials go here however many users they have. Handles from before must not be used again,
	// as their slots may be filled with other materials later.
	for (Slot &slot : m_aSlots)
		slot = {};
}

// ---- Scripts

int32_t MaterialManager::HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result)
{
	// "rock.visible" speaks to the material "rock".
	static constexpr Word<BaseMaterial> MATERIAL_WORDS[] = {
	    {"visible", ANY,
	     [](auto &material, Arguments in)
	     { material.SetFlag(KRMATERIAL_VISIBLE, in.Boolean(0, !material.HasFlag(KRMATERIAL_VISIBLE))); }},
	};
	// A word with a dot does not reach the table below and counts as handled even if no such
	// material is loaded. Without an argument, "visible" turns the flag over, as its default is
	// the opposite of the present state.
	if (const char *dot = std::strchr(word, '.'))
	{
		if (BaseMaterial *material = GetMaterialByIndex(GetMaterialIndexByName(std::string(word, dot).c_str())))
			RunWord(MATERIAL_WORDS, *material, dot + 1, {arguments, count, result});
		return HANDLED;
	}

	static constexpr Word<MaterialManager> WORDS[] = {
	    {Whole("dump"), ANY, [](auto &materials, Arguments) { materials.Dump(); }},
	    // Scripts set these for machines whose materials can do more.
	    {Whole("bumpmatmod"), ANY, NO_EFFECT},
	    {Whole("default"), ANY, NO_EFFECT},
	    {Whole("help"), ANY, NO_EFFECT},
	    {Whole("litdefault"), ANY, NO_EFFECT},
	    {Whole("list"), ANY, NO_EFFECT},
	    {Whole("setindexedcolor"), ANY, NO_EFFECT},
	    {Whole("snap"), ANY, NO_EFFECT},
	    {Whole("waterfogcolor"), ANY, NO_EFFECT},
	    {Whole("waterfogparams"), ANY, NO_EFFECT},
	};
	// A word that is not in the table gives no value and becomes NOT_HANDLED. Those without effect
	// are listed so that they count as known.
	return RunWord(WORDS, *this, word, {arguments, count, result}).value_or(NOT_HANDLED);
}

void MaterialManager::Dump() const
{
	KRFile *file = KRfopen("materialmanager.txt", "w");
	if (!file)
		return;
	KRfprintf(file, "# id  : Users : dwNumTextures : name       \n");
	// Free slots are passed over, so the numbers can have gaps; each is the handle itself. The
	// column for textures holds nothing but tabs.
	for (const Slot &slot : m_aSlots)
		if (slot.material)
			KRfprintf(file, "%3d : %4d : \t\t\t%s\n", int(&slot - m_aSlots.data()), slot.users,
			          slot.material->GetName().c_str());
	// Buffered text may reach the file only on closing, so this is where a failed write shows.
	if (KRfclose(file) != 0)
		Complain("materialmanager.txt", "could not be written");
}
