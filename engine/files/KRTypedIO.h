#pragma once

#include "engine/files/KRStoredEnums.h"
#include "engine/foundation/KRTypes.h"

#include <cstdint>
#include <string>

class KRFile;
enum KRFileType : uint32_t;
enum KRResourceType : uint32_t;

// How values lie in files: little-endian, without gaps, enumerations in their stored numbering.
// Each function moves a run of values and returns the number of bytes of the whole values that the file delivered or
// took. What a cut file does not deliver reads as 0, so a loader may read all its fields and then ask KRFile::WasCut.

uint32_t ReadBoolean(KRFile *file, bool *values, uint32_t count = 1); // one byte each
uint32_t ReadChar(KRFile *file, char *values, uint32_t count = 1);
uint32_t ReadUInt16(KRFile *file, uint16_t *values, uint32_t count = 1);
uint32_t ReadUInt32(KRFile *file, uint32_t *values, uint32_t count = 1);
uint32_t ReadSInt32(KRFile *file, int32_t *values, uint32_t count = 1);
uint32_t ReadFloat(KRFile *file, float *values, uint32_t count = 1);
uint32_t ReadKRVECTOR3(KRFile *file, KRVECTOR3 *values, uint32_t count = 1);
uint32_t ReadKRVECTOR4(KRFile *file, KRVECTOR4 *values, uint32_t count = 1);
uint32_t ReadKRQUATERNION(KRFile *file, KRQUATERNION *values, uint32_t count = 1);
uint32_t ReadKRMATRIX(KRFile *file, KRMATRIX *values, uint32_t count = 1);
uint32_t ReadKRFileType(KRFile *file, KRFileType *values, uint32_t count = 1);
uint32_t ReadKRResourceType(KRFile *file, KRResourceType *values, uint32_t count = 1);
uint32_t ReadKRFORMAT(KRFile *file, KRFORMAT *values, uint32_t count = 1);
uint32_t ReadKRPOOL(KRFile *file, KRPOOL *values, uint32_t count = 1);
uint32_t ReadKRPRIMITIVETYPE(KRFile *file, KRPRIMITIVETYPE *values, uint32_t count = 1);
uint32_t ReadKRTEXTUREADDRESS(KRFile *file, KRTEXTUREADDRESS *values, uint32_t count = 1);
uint32_t ReadKRTEXTUREFILTERTYPE(KRFile *file, KRTEXTUREFILTERTYPE *values, uint32_t count = 1);

uint32_t WriteBoolean(KRFile *file, const bool *values, uint32_t count = 1);
uint32_t WriteChar(KRFile *file, const char *values, uint32_t count = 1);
uint32_t WriteUInt16(KRFile *file, const uint16_t *values, uint32_t count = 1);
uint32_t WriteUInt32(KRFile *file, const uint32_t *values, uint32_t count = 1);
uint32_t WriteSInt32(KRFile *file, const int32_t *values, uint32_t count = 1);
uint32_t WriteFloat(KRFile *file, const float *values, uint32_t count = 1);
uint32_t WriteKRVECTOR3(KRFile *file, const KRVECTOR3 *values, uint32_t count = 1);
uint32_t WriteKRVECTOR4(KRFile *file, const KRVECTOR4 *values, uint32_t count = 1);
uint32_t WriteKRMATRIX(KRFile *file, const KRMATRIX *values, uint32_t count = 1);
uint32_t WriteKRFileType(KRFile *file, const KRFileType *values, uint32_t count = 1);
uint32_t WriteKRResourceType(KRFile *file, const KRResourceType *values, uint32_t count = 1);
uint32_t WriteKRFORMAT(KRFile *file, const KRFORMAT *values, uint32_t count = 1);
uint32_t WriteKRPOOL(KRFile *file, const KRPOOL *values, uint32_t count = 1);
uint32_t WriteKRPRIMITIVETYPE(KRFile *file, const KRPRIMITIVETYPE *values, uint32_t count = 1);
uint32_t WriteKRTEXTUREADDRESS(KRFile *file, const KRTEXTUREADDRESS *values, uint32_t count = 1);
uint32_t WriteKRTEXTUREFILTERTYPE(KRFile *file, const KRTEXTUREFILTERTYPE *values, uint32_t count = 1);

// A count that is followed by that many records. False, with a count of 0, when the rest of the file cannot hold them:
// a damaged count never costs more memory than the file has bytes.
[[nodiscard]] bool ReadCount(KRFile *file, uint32_t *count, uint32_t smallestRecord);

// One line on standard error that names the file, the place and the reason, once for each file. Returns false, for the
// loader to hand on.
bool RefuseFile(KRFile *file, const char *reason);

// Sizes take 8 bytes, of which the last four are zero.
uint32_t Readsize_t(KRFile *file, uint32_t *values, uint32_t count = 1);
uint32_t Writesize_t(KRFile *file, const uint32_t *values, uint32_t count = 1);

// Three forms of text. The length of a KRString counts its characters, that of a character string also the zero byte
// that is stored after them; a fixed-width field has no length and is filled up with zeros.
[[nodiscard]] bool ReadKRString(KRFile *file, std::string *text);
[[nodiscard]] bool WriteKRString(KRFile *file, const std::string &text);
// Texts are cut to the buffer size less one, for writers and readers alike; the file stands after the whole text.
uint32_t ReadCharString(KRFile *file, std::string *texts, uint32_t bufferSize, uint32_t count = 1);
uint32_t WriteCharString(KRFile *file, const std::string *texts, uint32_t bufferSize, uint32_t count = 1);
uint32_t ReadString(KRFile *file, std::string *text, uint32_t width);
uint32_t WriteString(KRFile *file, const char *text, uint32_t width); // null writes zeros

// Raw bytes: all of them, or 0.
uint32_t ReadBuffer(KRFile *file, void *buffer, uint32_t size);
uint32_t WriteBuffer(KRFile *file, const void *buffer, uint32_t size);

// Levels and saves are nested chunks: number, size of what follows, contents. Begin returns where the contents start,
// which End wants back; End returns the size.
uint32_t BeginBinaryChunk(KRFile *file, uint32_t number);
uint32_t EndBinaryChunk(KRFile *file, uint32_t start);

// Where a skinning bone stands in its mesh.
struct HardwareBoneInfo
{
	uint32_t bone = 0;
	KRMATRIX offset;
};
uint32_t ReadHardwareBoneInfo(KRFile *file, HardwareBoneInfo *values, uint32_t count = 1);

// The streams of a stored vertex buffer, by stream type; an element size of 0 means there is none of that type.
struct KRVertexBufferDesc
{
	struct Stream
	{
		uint32_t usage = 0, format = 0, elementSize = 0;
	};
	Stream streams[15];
};
uint32_t ReadKRVertexBufferDesc(KRFile *file, KRVertexBufferDesc *description);
