#pragma once

#include "engine/foundation/KRMath.h"

// Between the stored form of glTF, in metres with Y up, and the game's. A figure that faces +Z there faces -Y here.
namespace GltfAxes
{

inline KRVECTOR3 DirectionToGame(KRVECTOR3 v)
{
	return {v.x, -v.z, v.y};
}

inline KRVECTOR3 DirectionToFile(KRVECTOR3 v)
{
	return {v.x, v.z, -v.y};
}

inline KRVECTOR3 PointToGame(KRVECTOR3 v)
{
	return DirectionToGame(v) * UNITS_PER_METRE;
}

inline KRVECTOR3 PointToFile(KRVECTOR3 v)
{
	return DirectionToFile(v / UNITS_PER_METRE);
}

inline KRQUATERNION RotationToGame(KRQUATERNION q)
{
	return {q.x, -q.z, q.y, q.w};
}

inline KRQUATERNION RotationToFile(KRQUATERNION q)
{
	return {q.x, q.z, -q.y, q.w};
}

// The sixteen numbers of a stored matrix lie in the order of ours.
inline KRMATRIX MatrixToGame(const KRMATRIX &m)
{
	return MatrixFromRows(DirectionToGame(m.GetRow(0)), DirectionToGame(-m.GetRow(2)), DirectionToGame(m.GetRow(1)),
	                      PointToGame(m.GetPos()));
}

inline KRMATRIX MatrixToFile(const KRMATRIX &m)
{
	return MatrixFromRows(DirectionToFile(m.GetRow(0)), DirectionToFile(m.GetRow(2)), DirectionToFile(-m.GetRow(1)),
	                      PointToFile(m.GetPos()));
}

} // namespace GltfAxes
