#pragma once

#include <cstddef>
#include <memory>

// The base of whatever may die under others' hands: nodes, fields, brains. A Handle notices its end.
class Mortal
{
protected:
	Mortal() = default;
	Mortal(const Mortal &) {} // a copy has a life of its own
	Mortal &operator=(const Mortal &) { return *this; }
	~Mortal() { EndLife(); }

	// From now on every handle answers null, also those that are taken later. For what is dead before it is deleted.
	void EndLife()
	{
		m_bAlive = false;
		if (m_pAlive)
			*m_pAlive = false;
	}

private:
	template <class Object>
	friend class Handle;

	const std::shared_ptr<bool> &ShareLife() const
	{
		if (!m_pAlive)
			m_pAlive = std::make_shared<bool>(m_bAlive);
		return m_pAlive;
	}

	bool m_bAlive = true;
	mutable std::shared_ptr<bool> m_pAlive; // what handles look at; made for the first of them
};

// Remembers a Mortal from frame to frame. A header needs only a forward declaration to hold one and to ask it.
//
//     if (Node *target = m_pTarget.Get()) // ask again after whatever may delete
template <class Object>
class Handle
{
public:
	Handle() = default;
	Handle(std::nullptr_t) {}
	Handle(Object *object) : m_pObject(object)
	{
		if (object)
			m_pAlive = static_cast<const Mortal *>(object)->ShareLife();
	}

	Object *Get() const { return m_pAlive && *m_pAlive ? m_pObject : nullptr; }
	explicit operator bool() const { return Get() != nullptr; }

private:
	Object *m_pObject = nullptr;
	std::shared_ptr<bool> m_pAlive;
};
