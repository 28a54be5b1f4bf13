#pragma once

#include "engine/scene/BoneNode.h"
#include "engine/scene/TriggerBy.h"

// The level designer's tripwire ("trigger"): an unseen volume that runs commands when a mover enters, while he stays
// and when he leaves. It arms itself at its first refresh, or when its checkpoint begins.
class TriggerNode : public BoneNode
{
public:
	enum Shape : int32_t
	{
		SHAPE_CYLINDER = 0,
		SHAPE_BOX = 1,
		SHAPE_NONE = 2 // as any other number: it fires once each time it is enabled
	};
	// What a level says of a trigger. Lengths are measured from the node.
	struct Settings
	{
		uint32_t dwFilter = TRIGGER_BY_ANY_MOVER;
		int32_t nShape = SHAPE_NONE;
		float fRadius = 0, fBottom = 0, fTop = 0;
		KRVECTOR3 vHalfSize;
		float fChance = 100;       // percent
		float fDelay = 0;          // seconds
		float fInterval = 1;       // seconds between tests, and between the commands for staying
		int32_t nCount = -1;       // entries left; negative for no limit
		uint32_t dwCheckpoint = 0; // armed only during this one; 0 for always
	};
	// A whole command line, or a word that is sent to the mover.
	struct Command
	{
		std::string sText;
		bool bWholeLine = true;
	};

	TriggerNode();
	~TriggerNode() override; // gives its volume back

	virtual void Enable();  // nothing while it is spent, armed or switched off
	virtual void Disable(); // forgets who is inside, without commands
	virtual void SetTriggerCount(int32_t count);
	void SetActive(bool active); // while switched off, nothing else can enable it
	bool IsEnabled() const { return m_bEnabled; }
	bool IsSwitchedOff() const { return m_nSlot == SLOT_SWITCHED_OFF; }
	bool IsCheckpointCurrent() const;

	virtual void EnterEvent(Node *mover); // null for nobody; nothing for one who is inside already
	void InEvent(Node &mover);

	Node *Duplicate(const char *name, const KRVECTOR3 *offset, Node *target) override;
	bool NeedRefresh() const override { return HasVolume() || BoneNode::NeedRefresh(); }
	int32_t Refresh(KRAbsoluteTime now) override;
	std::optional<TRIANGLE_COLLISION_DATA> SphereIntersectsNode(const Sweep &sweep) override;
	void Stretch(KRVECTOR3 change) override; // only plain triggers

	uint32_t SaveScenario(KRFile *file, const char *className = nullptr) override;
	void ListChunks(Chunks &chunks) override;
	void ListSnapshot(Record &record) override;
	uint32_t GetCommandHandlerType() const override { return FourCC("Trig"); }
	int32_t HandleCommand(const char *word, Variable **arguments, int32_t count, Variable *result) override;

	Settings m_Settings; // read when it is enabled
	Command m_Enter, m_Remain, m_Exit;
	std::string m_sTag; // where they were written, for messages

protected:
	virtual bool IsHeld() const; // with the world: nothing happens before a map's start has been saved
	static constexpr uint32_t PLAIN_COLOR = 0xFFFF0080;

	bool HasVolume() const { return m_nSlot >= 0; }
	bool Admit(Node *mover); // notes his entry; false when he is inside already, or the trigger is spent
	void CountEntry();
	virtual void LeaveEvent(Node *mover); // null when he is gone altogether

	uint32_t m_dwDisplayColor = PLAIN_COLOR; // in the editor, 0xRRGGBBAA
	float m_fReleaseTime = 1;                // seconds; for derived classes
	bool m_bEnabled = false;
	bool m_bEnablePending = true;

private:
	static constexpr int32_t SLOT_NONE = -1, SLOT_SWITCHED_OFF = -2;

	void RegisterVolume();
	void WatchThoseInside();

	int32_t m_nSlot = SLOT_NONE; // in the proximity manager
	// In the order of entry. By name, for a restart brings the same people back as other nodes.
	std::vector<std::string> m_Inside;
	KRAbsoluteTime m_tLastEvent;
	bool m_bNewCount = false; // since the last entry began
};
