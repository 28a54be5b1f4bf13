#pragma once

class LinkedList;

// An object that carries its own links, and so is in one list at most. It leaves the list when it is deleted.
class LinkedItem
{
public:
	LinkedItem() = default;
	LinkedItem(const LinkedItem &) = delete;
	LinkedItem &operator=(const LinkedItem &) = delete;
	virtual ~LinkedItem();

	LinkedItem *GetNext() const { return m_pNext; }

private:
	friend class LinkedList;

	void Unlink();

	LinkedItem *m_pPrevious = nullptr;
	LinkedItem *m_pNext = nullptr;
	LinkedList *m_pList = nullptr;
};

// Owns its items: they are deleted with it.
class LinkedList
{
public:
	LinkedList() = default;
	LinkedList(const LinkedList &) = delete;
	LinkedList &operator=(const LinkedList &) = delete;
	virtual ~LinkedList();

	void AddToTail(LinkedItem *item); // takes it out of the list it is in
	LinkedItem *GetFirst() const { return m_pHead; }

private:
	friend class LinkedItem;

	LinkedItem *m_pHead = nullptr;
	LinkedItem *m_pTail = nullptr;
};
