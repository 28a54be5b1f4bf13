/*
 * Writes a node into a scenario as one record of chunks and reads it back. ListChunks serves both
 * directions: SaveScenario runs it once with a saving Chunks, LoadScenarioChunks once for each
 * chunk it finds. The list functions offer their present values and, where the answer is true, put
 * the value back into the node. Snapshots go another way, through ListSnapshot.
 */
#include "engine/scene/Node.h"

#include "engine/files/Chunks.h"
#include "engine/files/SnapshotRecords.h"
#include "engine/foundation/KRMath.h"
#include "engine/scene/level/Environment.h"
#include "engine/scene/level/KRLevelContainer.h"
#include "engine/scene/level/KRSceneContainer.h"

#include <algorithm>

namespace
{
enum : uint32_t
{
	CHUNK_WORLD_MATRIX = 0x30001,
	CHUNK_BOUNDING_RADIUS,
	CHUNK_CASTS_SHADOW,
	CHUNK_MATRIX_IN_SCENE,
	CHUNK_CARRIER,
	CHUNK_COLOR
};

uint8_t ToByte(float channel)
{
	return ToInteger<uint8_t>(channel * 255);
}
} // namespace

uint32_t Node::SaveScenario(KRFile *file, const char *className)
{
	const bool fromScript = !m_sNodeFile.empty();
	std::string name = GetName();
	// The script file comes first, then the caller's class name, then the node's own. With all
	// three empty the node could not be created again, so nothing is written and the size is 0.
	std::string origin = fromScript ? m_sNodeFile : className ? className : m_sClassName;
	if (origin.empty())
		return 0;

	const uint32_t start = file->Tell();
	{
		// The inner block ends the writer's life before the size is taken below, so the record is
		// finished by then.
		const ChunkWriter record(*file, fromScript ? CHUNK_NODE_FROM_SCRIPT : CHUNK_NODE_FROM_CLASS);
		Record::Saving (*file)(FixedText(name, STORED_NAME_SIZE), FixedText(origin, STORED_NAME_SIZE));
		Chunks chunks = Chunks::Saving(*file);
		ListChunks(chunks);
	}
	return file->Tell() - start;
}

void Node::LoadScenarioChunks(KRFile &record)
{
	for (ChunkReader chunk(record); chunk.Next();)
	{
		Chunks chunks = Chunks::Loading(chunk.GetFile(), chunk.GetNumber());
		ListChunks(chunks);
	}
	// Runs once after the last chunk, and also when the record had none.
	FinishLoading();
}

void Node::ListChunks(Chunks &chunks)
{
	ListPlacement(chunks);
	float radius = m_fBSRadius; // every class knows its own better than the file does
	chunks(CHUNK_BOUNDING_RADIUS, radius);
	if (bool casts = HasFlag(NODE_CASTS_SHADOW); chunks(CHUNK_CASTS_SHADOW, casts))
		SetCastShadow(casts);
	ListColor(chunks);
	ListCarrier(chunks);
}

// Within a scene the matrix is the scene's own, so that the node moves with a scene that is put elsewhere.
void Node::ListPlacement(Chunks &chunks)
{
	// A node at x = 130 in an unturned scene at x = 100 is stored with 30; if the scene stands at
	// 500 on loading, the node comes to 530.
	KRMATRIX matrix = m_pScene ? m_World * m_pScene->GetInverseMatrix() : m_World;
	const bool inWorld = chunks.SavedIf(!m_pScene, CHUNK_WORLD_MATRIX, matrix);
	const bool inScene = chunks.SavedIf(m_pScene != nullptr, CHUNK_MATRIX_IN_SCENE, matrix);
	if ((inWorld || inScene) && !IsNodeOfType(NODECLASS_PORTAL)) // a portal stands where its scene's file says
		Place(inScene && m_pScene ? matrix * m_pScene->GetMatrix() : matrix);
}

void Node::ListColor(Chunks &chunks)
{
	const auto [red, green, blue, alpha] = m_MaterialColor;
	// One byte for each channel: 0.2 is stored as 51 and comes back as 51 / 255. Values between
	// such steps are not kept exactly.
	uint8_t bytes[] = {ToByte(red), ToByte(green), ToByte(blue), ToByte(alpha)};
	if (chunks({CHUNK_COLOR, "tint"}, bytes))
		m_MaterialColor = {bytes[0] / 255.0f, bytes[1] / 255.0f, bytes[2] / 255.0f, bytes[3] / 255.0f};
}

// The carrier must stand earlier in the scenario. A level description names it only, and the node stays where it is.
void Node::ListCarrier(Chunks &chunks)
{
	if (chunks.IsSaving() && !m_pCarrier)
		return;
	std::string name = m_pCarrier ? m_pCarrier->GetName() : "";
	KRVECTOR3 offset = m_AttachOffset.GetPos();
	bool hasOffset = false;
	const auto fields = [&](Record &record)
	{
		record(FixedText(name, STORED_NAME_SIZE));
		// Only a record with a file behind it holds the offset; otherwise the name is all there
		// is.
		if ((hasOffset = record.GetFile() != nullptr))
			record(offset);
	};
	if (!chunks.Custom({CHUNK_CARRIER, "carrier"}, fields))
		return;

	Node *carrier = gEnvironment->GetLevel().GetNode(name.c_str());
	// Without a stored offset it is worked out from where both stand now: a node at x = 12 on an
	// unturned carrier at 10 gets 2. The test for a null carrier must come before its matrix is
	// used.
	Attach(carrier, hasOffset || !carrier ? offset : TransformPoint(GetPos(), Inverse(carrier->m_World)));
}

void Node::SnapshotSave(bool withHeader)
{
	SaveSnapshot(GetName(), withHeader, [this](Record &record) { ListSnapshot(record); });
}

void Node::SnapshotRestart()
{
	LoadSnapshot([this](Record &record) { ListSnapshot(record); });
}
