#pragma once

#include "engine/foundation/KRTypes.h"

#include <array>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

class KRFile;

// Values that lie one behind the other in a file. They are listed once, and the list saves them, loads them, or fills
// them from a text such as "1,0.5,0":
//
//     void Score::ListFields(Record &record) { record(m_nPoints, m_vPlace, FixedText(m_sName, 64)); }
//
// A record takes numbers of every width, enumerations, flags (one byte), vectors, colours and matrices, arrays of all
// these, what has a ListFields of its own, and the stored forms below. From the first value on that is cut off or is no
// finite number, loading leaves the fields as they are and the record has failed.
class Record
{
public:
	static Record Saving(KRFile &file) { return Record(&file, false); }
	// Runs the head before it writes the first value, and never for a list that holds none.
	static Record Saving(KRFile &file, std::function<void()> head)
	{
		Record record = Saving(file);
		record.m_WriteHead = std::move(head);
		return record;
	}
	static Record Loading(KRFile &file) { return Record(&file, true); }
	static Record FromText(std::string_view values); // parted by commas; a text takes all that is left

	template <class... Fields>
	void operator()(Fields &&...fields)
	{
		(Take(fields), ...);
	}

	// For blocks in the console's own byte order
	template <class... Fields>
	void BigEndian(Fields &&...fields)
	{
		const bool before = m_bBigEndian;
		m_bBigEndian = true;
		(Take(fields), ...);
		m_bBigEndian = before;
	}

	void Bytes(void *bytes, uint32_t size) { TakeBytes(bytes, size); } // as they lie in memory: for long arrays
	// Whether the rest of the file can hold so many elements: a damaged count must not cost memory.
	bool HasRoomFor(uint32_t count, uint32_t smallestElement) const;

	bool IsLoading() const { return m_bLoading; }
	bool HasFailed() const { return m_bFailed; }
	void Fail() { m_bFailed = true; } // for a value that cannot be
	bool HasTextLeft() const { return !m_Text.empty(); }
	KRFile *GetFile() const { return m_pFile; } // null when the values come from a text

private:
	friend struct FixedText;
	friend struct KRStringText;
	friend struct CharString;
	friend struct Padding;
	template <class Element>
	friend struct Counted;

	Record(KRFile *file, bool loading) : m_pFile(file), m_bLoading(loading) {}

	template <class Field>
	void Take(Field &field)
	{
		if constexpr (std::is_integral_v<Field> || std::is_enum_v<Field>)
		{
			auto bits = static_cast<int64_t>(field);
			if (TakeInteger(bits, sizeof(Field)))
				field = static_cast<Field>(bits);
		}
		else if constexpr (requires { field.ListFields(*this); })
			field.ListFields(*this);
		else if constexpr (requires { field.GetValue(); }) // a time: 64 bits of milliseconds
		{
			int64_t milliseconds = field.GetValue();
			Take(milliseconds);
			field = Field(milliseconds);
		}
		else
		{
			static_assert(
			    !requires { field.resize(0); }, "say how it is stored: FixedText, Counted, ...");
			for (auto &element : field)
				Take(element);
		}
	}
	void Take(float &value);
	void Take(KRVECTOR2 &v) { (*this)(v.x, v.y); }
	void Take(KRVECTOR3 &v) { (*this)(v.x, v.y, v.z); }
	void Take(KRVECTOR4 &v) { (*this)(v.x, v.y, v.z, v.w); }
	void Take(KRQUATERNION &q) { (*this)(q.x, q.y, q.z, q.w); }
	void Take(KRPLANE &plane) { (*this)(plane.a, plane.b, plane.c, plane.d); }
	void Take(KRCOLORVALUE &colour) { (*this)(colour.r, colour.g, colour.b, colour.a); }
	void Take(KRMATRIX &matrix) { (*this)(matrix.m); }

	bool TakeInteger(int64_t &value, uint32_t size); // true when a value was loaded
	bool TakeBytes(void *bytes, uint32_t size);      // the same
	bool TakeCount(uint32_t &count, uint32_t smallestElement);
	bool TakeRestOfText(std::string &text); // true when the values come from a text
	std::string_view NextValue();

	KRFile *m_pFile;
	std::string_view m_Text; // what is left of it
	bool m_bLoading;
	bool m_bBigEndian = false;
	bool m_bFailed = false;
	std::function<void()> m_WriteHead;
};

// Of what has a ListFields; false for a failure.
template <class Object>
bool SaveFields(KRFile &file, Object &object)
{
	Record record = Record::Saving(file);
	object.ListFields(record);
	return !record.HasFailed();
}

template <class Object>
bool LoadFields(KRFile &file, Object &object)
{
	Record record = Record::Loading(file);
	object.ListFields(record);
	return !record.HasFailed();
}

// The number that heads a resource's record. There has only ever been one.
struct Version
{
	void ListFields(Record &record) { record(number); }

	float number = 1;
};

// A text in a field of so many bytes, filled up with zeros. The last of them is always zero.
struct FixedText
{
	FixedText(std::string &field, uint32_t bytes) : text(field), width(bytes) {}
	void ListFields(Record &record);

	std::string &text;
	uint32_t width;
};

// A 32-bit length, then the characters.
struct KRStringText
{
	explicit KRStringText(std::string &field) : text(field) {}
	void ListFields(Record &record);

	std::string &text;
};

// A 32-bit length that counts the zero byte behind the characters.
struct CharString
{
	explicit CharString(std::string &field) : text(field) {}
	void ListFields(Record &record);

	std::string &text;
};

// Bytes that mean nothing: written as zeros.
struct Padding
{
	explicit Padding(uint32_t bytes) : size(bytes) {}
	void ListFields(Record &record);

	uint32_t size;
};

// A 32-bit count, then the elements. A count that the rest of the file cannot hold fails before it costs memory.
template <class Element>
struct Counted
{
	explicit Counted(std::vector<Element> &field, uint32_t smallestElement = 1)
	    : elements(field), smallest(smallestElement)
	{
	}

	void ListFields(Record &record)
	{
		auto count = static_cast<uint32_t>(elements.size());
		if (!record.TakeCount(count, smallest))
			return;
		elements.resize(count);
		for (Element &element : elements)
			record(element);
	}

	std::vector<Element> &elements;
	uint32_t smallest; // bytes
};

// A field that the file holds as another type: StoredAs<uint32_t>(m_bOn).
template <class Stored, class Field>
struct Converted
{
	void ListFields(Record &record)
	{
		auto stored = static_cast<Stored>(field);
		record(stored);
		if (record.IsLoading() && !record.HasFailed())
			field = static_cast<Field>(stored);
	}

	Field &field;
};

template <class Stored, class Field>
Converted<Stored, Field> StoredAs(Field &field)
{
	return {field};
}
