#pragma once

#include <cstdint>
#include <vector>

// A growing array of pointers to objects that belong to somebody else. New slots are null.
template <class T>
class KRArray
{
public:
	explicit KRArray(uint32_t count = 0) : m_Elements(count) {}
	KRArray(const KRArray &) = delete;
	KRArray &operator=(const KRArray &) = delete;
	virtual ~KRArray() = default;

	uint32_t GetCount() const { return static_cast<uint32_t>(m_Elements.size()); }
	T *&operator[](uint32_t index) { return m_Elements[index]; }
	T *operator[](uint32_t index) const { return m_Elements[index]; }

	virtual T **Resize(uint32_t count) // the slots, null when there are none
	{
		m_Elements.resize(count);
		return count ? m_Elements.data() : nullptr;
	}
	T *Grow(uint32_t count) // the object in the last slot, null when there is none
	{
		Resize(GetCount() + count);
		return m_Elements.empty() ? nullptr : m_Elements.back();
	}
	void Clear() { Resize(0); }
	void Clone(const KRArray &other) { m_Elements = other.m_Elements; } // the same objects

private:
	std::vector<T *> m_Elements;
};

// The same, owning its objects: each new slot gets one, and what is cut off is deleted.
template <class T>
class KRManagedArray : public KRArray<T>
{
public:
	KRManagedArray() = default;
	~KRManagedArray() override { KRManagedArray::Resize(0); }

	T **Resize(uint32_t count) override
	{
		const uint32_t old = this->GetCount();
		for (uint32_t i = count; i < old; ++i)
			delete (*this)[i];
		T **slots = KRArray<T>::Resize(count);
		for (uint32_t i = old; i < count; ++i)
			slots[i] = new T;
		return slots;
	}
	void Clone(const KRArray<T> &other) = delete; // nobody could say whose the objects are
};

// A growing array of plain values. New ones are 0.
template <class T>
class KRIntergralArray
{
public:
	uint32_t GetCount() const { return static_cast<uint32_t>(m_Values.size()); }
	T &operator[](uint32_t index) { return m_Values[index]; }
	const T &operator[](uint32_t index) const { return m_Values[index]; }

	T *Resize(uint32_t count) // the values, null when there are none
	{
		m_Values.resize(count);
		return count ? m_Values.data() : nullptr;
	}
	T *Grow(uint32_t count) { return Resize(GetCount() + count); }
	void Clear() { Resize(0); }

private:
	std::vector<T> m_Values;
};

// Visits the elements of a collection that walks itself.
template <class T>
class KRArrayFunctor
{
public:
	virtual ~KRArrayFunctor() = default;
	virtual uint32_t Action(T *) { return 3; } // 1 asks for the next element
};
