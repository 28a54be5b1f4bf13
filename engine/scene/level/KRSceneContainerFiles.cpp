#include "engine/scene/level/KRSceneContainer.h"

#include "engine/collision/OBBTree.h"
#include "engine/files/Chunks.h"
#include "engine/files/KRAssetManager.h"
#include "engine/files/KRResourceFile.h"
#include "engine/files/KRTypedIO.h"
#include "engine/foundation/Complaint.h"
#include "engine/foundation/KRText.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRZone.h"
#include "engine/scene/level/PortalNode.h"
#include "engine/scene/level/WalkingSpace.h"
#include "engine/scene/lights/LightManager.h"
#include "engine/scene/lights/LightNode.h"

namespace
{
constexpr float SCENE_VERSION = 1;

constexpr uint32_t CHUNK_MATRIX = 0x20002;
constexpr uint32_t CHUNK_ZONE_AMBIENT = 0x20003;
constexpr uint32_t CHUNK_NODE_AMBIENT = 0x20006;
constexpr uint32_t CHUNK_OBSTACLE_SPACES = 0x20007;

constexpr float LEAST_AMBIENT = 0.1f; // no scene of a scenario is quite black

const bool gSceneMaker = KRResourceFile::AddMaker(KRRESOURCE_SCENECONTAINER, KRResourceFile::Make<KRSceneContainer>);

bool IsBlack(KRVECTOR4 colour)
{
	return colour.x == 0 && colour.y == 0 && colour.z == 0;
}

KRVECTOR4 Brightened(KRVECTOR4 stored)
{
	const auto channel = [](float value) { return (1 - LEAST_AMBIENT) * value + LEAST_AMBIENT; };
	return {channel(stored.x), channel(stored.y), channel(stored.z), stored.w};
}

KRVECTOR4 BeforeBrightening(KRVECTOR4 colour)
{
	const auto channel = [](float value) { return (value - LEAST_AMBIENT) / (1 - LEAST_AMBIENT); };
	return {channel(colour.x), channel(colour.y), channel(colour.z), colour.w};
}

// What play has brought is no part of the level: a spawner would bring its soldier once more, beside the stored one.
bool CameWithPlay(const Node &node)
{
	constexpr NodeClassMask SPAWNED =
	    NODECLASS_CHARACTER | NODECLASS_GROUND_VEHICLE | NODECLASS_AIRCRAFT | NODECLASS_AMMUNITION;
	if (node.IsNodeOfType(NODECLASS_LIGHT))
		return std::string_view(node.GetName()).starts_with(LightManager::EFFECT_LIGHT_PREFIX);
	if (node.IsNodeOfType(NODECLASS_SOUND))
		return !node.IsRegistered(); // as an effect's are
	const bool isHeld = node.IsNodeOfType(NODECLASS_WEAPON) && node.GetOriginatingNode();
	return (node.GetClassMask() & SPAWNED && !gEditor) || isHeld ||
	       (node.GetCarrier() && CameWithPlay(*node.GetCarrier()));
}

bool WriteCount(KRFile *file, size_t count)
{
	const auto stored = static_cast<uint32_t>(count);
	return WriteUInt32(file, &stored);
}
} // namespace

// ---- The static part

bool KRSceneContainer::ReadAsset(const char *name)
{
	KRResourceFile *file = gAssetManager->OpenFile("scc", name, "rb");
	if (!file)
		return Complain(std::string(name) + ".scc", "there is no such scene");
	Read(file);
	gAssetManager->CloseFile(file);
	return true;
}

bool KRSceneContainer::Read(KRResourceFile *file)
{
	float version = 0;
	std::string terrain;
	ReadFloat(file, &version);
	const bool whole = ReadZones(file) && ReadPortals(file) && ReadString(file, &terrain, STORED_NAME_SIZE);
	if (!whole || file->WasCut())
	{
		LoadTerrain(GetResourceName()); // what the writer names there
		return RefuseFile(file, "the scene is damaged from here on");
	}
	LoadTerrain(terrain);
	return true;
}

bool KRSceneContainer::ReadZones(KRResourceFile *file)
{
	uint32_t count = 0;
	bool whole = ReadUInt32(file, &count);
	for (uint32_t i = 0; i < count && whole; ++i)
	{
		auto zone = std::make_unique<KRZone>();
		whole = zone->Read(file);
		if (whole || !zone->GetRenderables().empty())
			AddZone(std::move(zone));
	}
	return whole;
}

bool KRSceneContainer::ReadPortals(KRResourceFile *file)
{
	uint32_t count = 0;
	bool whole = ReadUInt32(file, &count);
	for (uint32_t i = 0; i < count && whole; ++i)
	{
		std::string name;
		ReadString(file, &name, STORED_NAME_SIZE);
		PortalNode &portal = AddPortal(name.c_str(), {}, {});
		whole = portal.ReadStatic(file);
		if (!whole)
			delete &portal;
	}
	return whole;
}

void KRSceneContainer::LoadTerrain(const std::string &name)
{
	for (const std::string &asset : {name + "_low", name})
		if (gAssetManager->AssetExists("obb", asset.c_str()))
		{
			auto tree = std::make_unique<OBBTree>();
			if (tree->LoadOBBTree(asset.c_str()))
				AddTerrain(std::move(tree));
			return;
		}
}

bool KRSceneContainer::Write(KRResourceFile *file)
{
	bool written = WriteFloat(file, &SCENE_VERSION) && WriteCount(file, m_Zones.size());
	for (const auto &zone : m_Zones)
		written = written && zone->Write(file);
	written = written && WriteCount(file, m_Portals.size());
	for (const PortalNode *portal : m_Portals)
		written = written && WriteString(file, portal->GetStoredName().c_str(), STORED_NAME_SIZE) &&
		          portal->WriteStatic(file);
	written = written && WriteString(file, GetResourceName().c_str(), STORED_NAME_SIZE);
	written = written && WriteCount(file, m_ObstacleSpaces.size());
	for (const WalkingSpace *space : m_ObstacleSpaces)
		written = written && WriteString(file, space->GetName(), STORED_NAME_SIZE);
	return written;
}

// ---- Its section of the scenario

void KRSceneContainer::ListChunks(Chunks &chunks)
{
	KRMATRIX matrix = m_Matrix;
	if (chunks(CHUNK_MATRIX, matrix))
		SetMatrix(matrix, false);

	KRVECTOR4 zone = m_vStoredZoneAmbient;
	if (Brightened(zone) != m_Look.vZoneAmbient)
		zone = BeforeBrightening(m_Look.vZoneAmbient);
	if (chunks.SavedIf(!IsBlack(m_Look.vZoneAmbient), CHUNK_ZONE_AMBIENT, zone))
	{
		m_vStoredZoneAmbient = zone;
		m_Look.vZoneAmbient = Brightened(zone);
	}

	KRVECTOR4 node = m_Look.vNodeAmbient;
	if (chunks.SavedIf(!IsBlack(node), CHUNK_NODE_AMBIENT, node))
		m_Look.vNodeAmbient = IsBlack(node) ? Brightened({}) : node;

	std::vector<uint32_t> spaces = m_PendingSpaces;
	for (const WalkingSpace *space : m_ObstacleSpaces)
		spaces.push_back(static_cast<uint32_t>(space->GetID()));
	if (chunks.SavedIf(!spaces.empty(), CHUNK_OBSTACLE_SPACES, Counted(spaces, sizeof(uint32_t))) &&
	    m_PendingSpaces.empty())
		m_PendingSpaces = spaces;
}

void KRSceneContainer::LoadScenario(KRFile &section)
{
	for (ChunkReader chunk(section); chunk.Next() && chunk.IsWhole();)
	{
		const uint32_t number = chunk.GetNumber();
		if (number == CHUNK_NODE_FROM_SCRIPT || number == CHUNK_NODE_FROM_CLASS)
			LoadNode(chunk.GetFile(), number == CHUNK_NODE_FROM_SCRIPT);
		else
		{
			Chunks chunks = Chunks::Loading(chunk.GetFile(), number);
			ListChunks(chunks);
		}
	}
}

void KRSceneContainer::LoadNode(KRFile &record, bool fromScript)
{
	std::string name, origin;
	Record head = Record::Loading(record);
	head(FixedText(name, STORED_NAME_SIZE), FixedText(origin, STORED_NAME_SIZE));
	Node *node = nullptr;
	if (!head.HasFailed())
		node = fromScript ? gCommander->LoadNode(origin.c_str(), name.c_str())
		                  : CreateNodeOfClass(origin.c_str(), name.c_str());
	if (!node)
	{
		Complain(std::string(record.GetFileName()) + ", \"" + origin + '"', "cannot make the node \"" + name + '"');
		return;
	}

	node->SetScene(this);
	if (fromScript && node->IsNodeOfType(NODECLASS_BONE))
		static_cast<BoneNode *>(node)->SetFloating(true);
	node->LoadScenarioChunks(record);
}

Node *KRSceneContainer::CreateNodeOfClass(const char *className, const char *name)
{
	const std::string_view kind = className;
	if (kind == "directional" || kind == "point" || kind == "spot")
		return gEnvironment->AddLight(className, name, this);
	if (kind != "portal")
		return gEnvironment->AddNode(className, name, this);

	// Portals have come with the static part.
	for (PortalNode *portal : m_Portals)
		if (!StringCompare(portal->GetName(), name, true) ||
		    !StringCompare(portal->GetStoredName().c_str(), name, true))
			return portal;
	return nullptr;
}

bool KRSceneContainer::IsListed(const KRStringList *names) const
{
	return !names || names->Exists(GetResourceName().c_str(), true);
}

void KRSceneContainer::SaveScenario(KRFile &file, const KRStringList *names)
{
	if (!IsListed(names))
		return;
	const ChunkWriter section(file, CHUNK_SCENE);
	WriteString(&file, GetResourceName().c_str(), STORED_NAME_SIZE);
	Chunks chunks = Chunks::Saving(file);
	ListChunks(chunks);
	ForEachNode(
	    [&file](Node &node)
	    {
		    // An owner makes its own again.
		    if (!node.OwnedByOtherNode() && !node.IsDeletionPending() && !CameWithPlay(node))
			    node.SaveScenario(&file);
	    });
}
