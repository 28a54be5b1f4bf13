/*
 * Defines single-bit constants, so that masks are joined with | and tested with &. A test against
 * a mask of several classes succeeds if the node has one of them; to demand all of them, the
 * result must be compared with the mask itself. The constants fall into two halves: the first is
 * written as plain literals, the second as literals shifted up by 32 bits. Both belong to one
 * numbering, so a mask must stay in a NodeClassMask all the way.
 */
#pragma once

#include <cstdint>

// One bit for each class of node. A node carries the bits of its class and of all its bases, so that a search can name
// many classes in one mask. The bits are stored nowhere.
using NodeClassMask = uint64_t;

// The values have gaps, 0x2 being the first, so a bit cannot be worked out from a constant's place
// in the list.
constexpr NodeClassMask NODECLASS_NODE = 0x1;
constexpr NodeClassMask NODECLASS_BONE = 0x4;
constexpr NodeClassMask NODECLASS_MESH = 0x8;
constexpr NodeClassMask NODECLASS_SKINNED_MESH = 0x10;
constexpr NodeClassMask NODECLASS_PORTAL = 0x20;
constexpr NodeClassMask NODECLASS_LIGHT = 0x40;
constexpr NodeClassMask NODECLASS_EMITTER = 0x80;
constexpr NodeClassMask NODECLASS_CAMERA = 0x100;
constexpr NodeClassMask NODECLASS_SFX = 0x200;
constexpr NodeClassMask NODECLASS_DOOR = 0x10000;
constexpr NodeClassMask NODECLASS_LADDER = 0x40000;
constexpr NodeClassMask NODECLASS_PATH = 0x80000;
constexpr NodeClassMask NODECLASS_SPAWNER = 0x100000; // a spawner carries this bit alone
constexpr NodeClassMask NODECLASS_TRIGGER = 0x200000;
constexpr NodeClassMask NODECLASS_WAYPOINT = 0x400000;
constexpr NodeClassMask NODECLASS_COVER = 0x800000;
constexpr NodeClassMask NODECLASS_DOORWAY = 0x1000000;
constexpr NodeClassMask NODECLASS_INFO = 0x2000000;
constexpr NodeClassMask NODECLASS_INTERSECTION = 0x4000000;
constexpr NodeClassMask NODECLASS_OBSTACLE_LINK = 0x8000000;
constexpr NodeClassMask NODECLASS_ROAD = 0x10000000;
constexpr NodeClassMask NODECLASS_TAKE_DOWN = 0x20000000;
constexpr NodeClassMask NODECLASS_TARGET = 0x40000000;

// The ull widens the literal before the shift, for shifting a 32-bit int by 32 is undefined.
// 0x1ull << 32 is 0x100000000, which a cast to uint32_t would turn into 0.
constexpr NodeClassMask NODECLASS_RIFLE = 0x1ull << 32;
constexpr NodeClassMask NODECLASS_CHARACTER = 0x2ull << 32;
constexpr NodeClassMask NODECLASS_GROUND_VEHICLE = 0x4ull << 32;
constexpr NodeClassMask NODECLASS_AIRCRAFT = 0x8ull << 32;
constexpr NodeClassMask NODECLASS_WEAPON = 0x10ull << 32;
constexpr NodeClassMask NODECLASS_AMMUNITION = 0x20ull << 32;
constexpr NodeClassMask NODECLASS_GUN = 0x40ull << 32;
constexpr NodeClassMask NODECLASS_GRENADE = 0x80ull << 32;
constexpr NodeClassMask NODECLASS_FRAG_GRENADE_AMMO = 0x100ull << 32;
constexpr NodeClassMask NODECLASS_PISTOL = 0x200ull << 32;
constexpr NodeClassMask NODECLASS_MELEE_WEAPON = 0x800ull << 32;
constexpr NodeClassMask NODECLASS_HELLFIRE = 0x2000ull << 32;
constexpr NodeClassMask NODECLASS_HELO = 0x4000ull << 32;
constexpr NodeClassMask NODECLASS_ROCKET = 0x8000ull << 32;
constexpr NodeClassMask NODECLASS_SMOKE_GRENADE_AMMO = 0x10000ull << 32;
constexpr NodeClassMask NODECLASS_GRENADE_AMMO = 0x40000ull << 32;
constexpr NodeClassMask NODECLASS_CHECKPOINT = 0x80000ull << 32;
constexpr NodeClassMask NODECLASS_SKINNED_PROP = 0x100000ull << 32;
constexpr NodeClassMask NODECLASS_ACTION = 0x200000ull << 32;
constexpr NodeClassMask NODECLASS_TREE = 0x400000ull << 32;
constexpr NodeClassMask NODECLASS_SAW_RIFLE = 0x800000ull << 32;
constexpr NodeClassMask NODECLASS_ORDER_ICON = 0x1000000ull << 32;
constexpr NodeClassMask NODECLASS_SPRITE = 0x10000000ull << 32;
// Bit 29 of the upper half is bit 61 of the mask, which leaves bits 62 and 63 above it.
constexpr NodeClassMask NODECLASS_SOUND = 0x20000000ull << 32;
