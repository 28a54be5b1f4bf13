#pragma once

#include <cstdint>

template <class T>
class KRLinkList;

// A place in a list. It stays where it is until it is removed.
template <class T>
class KRLinkItem
{
public:
	T *GetObject() const { return m_pObject; }
	KRLinkItem *GetNext() const { return m_pNext; }
	KRLinkItem *GetPrevious() const { return m_pPrevious; }

private:
	friend class KRLinkList<T>;

	KRLinkItem *m_pNext = nullptr;
	KRLinkItem *m_pPrevious = nullptr;
	T *m_pObject = nullptr;
	float m_fKey = 0;
};

// A walk over a list that goes on whatever is removed or added on the way:
//
//	for (KRLinkListIterator<Node> walk(&nodes, nodes.GetFirstItem()); walk.GetObject(); walk.GetNext())
template <class T>
class KRLinkListIterator
{
public:
	KRLinkListIterator() = default;
	KRLinkListIterator(KRLinkList<T> *list, KRLinkItem<T> *start) { Attach(list, start); }
	KRLinkListIterator(const KRLinkListIterator &) = delete;
	KRLinkListIterator &operator=(const KRLinkListIterator &) = delete;
	~KRLinkListIterator() { Attach(nullptr, nullptr); }

	void Attach(KRLinkList<T> *list, KRLinkItem<T> *start); // leaves its old list; null for none
	// Null behind the last object, and where the current one was removed: GetNext then goes on with its successor.
	T *GetObject() const { return m_pCurrent ? m_pCurrent->GetObject() : nullptr; }
	KRLinkItem<T> *GetItem() const { return m_pCurrent; }
	void GetNext() { StandOn(m_pNext); }
	void Remove(); // the current item from the list

private:
	friend class KRLinkList<T>;

	void StandOn(KRLinkItem<T> *item)
	{
		m_pCurrent = item;
		m_pNext = item ? item->GetNext() : nullptr;
	}

	KRLinkList<T> *m_pList = nullptr; // cleared when the list dies
	KRLinkItem<T> *m_pCurrent = nullptr;
	KRLinkItem<T> *m_pNext = nullptr;
	KRLinkListIterator *m_pNextIterator = nullptr; // on the same list
};

// Visits the objects of a list, or of many lists in turn, until it has what it looks for.
template <class T>
class KRLinkListFunctor
{
public:
	virtual ~KRLinkListFunctor() = default;

	virtual int32_t Action(T *) { return 3; }       // 1 goes on; anything else stops (2 where something was found)
	int32_t GetResult() const { return m_nResult; } // of the last Action, 0 when there was none

private:
	friend class KRLinkList<T>;

	int32_t m_nResult = 0;
};

// The engine's list of objects that belong to somebody else. Lists that own their objects derive from it and delete
// them in Clear and in Remove of an item, which everything else goes through.
template <class T>
class KRLinkList
{
public:
	KRLinkList() = default;
	KRLinkList(const KRLinkList &) = delete;
	KRLinkList &operator=(const KRLinkList &) = delete;
	virtual ~KRLinkList();

	// False for a null object, which no list takes.
	bool Append(T *object) { return Insert(object, m_pTail, 0); }
	bool Prepend(T *object) { return Insert(object, nullptr, 0); }
	// Smaller keys first, equal keys in the order of their coming. A list is sorted when all came in this way.
	bool AddSorted(T *object, float key);

	virtual bool Remove(KRLinkItem<T> *item); // of this list; false for null
	virtual bool Remove(T *object);           // its first place; false when it is not here
	virtual bool Clear();                     // always true

	KRLinkItem<T> *GetFirstItem() const { return m_pHead; }
	uint32_t GetNumItems() const { return m_nItems; }
	T *GetObjectAtIndex(uint32_t index) const; // null past the end
	void OperateOnAll(KRLinkListFunctor<T> &functor);

private:
	friend class KRLinkListIterator<T>;

	bool Insert(T *object, KRLinkItem<T> *previous, float key);

	KRLinkItem<T> *m_pHead = nullptr;
	KRLinkItem<T> *m_pTail = nullptr;
	KRLinkItem<T> *m_pCursor = nullptr; // the last one that came in: the next one's key is often near
	uint32_t m_nItems = 0;
	KRLinkListIterator<T> *m_pIterators = nullptr; // those on this list
};

template <class T>
void KRLinkListIterator<T>::Attach(KRLinkList<T> *list, KRLinkItem<T> *start)
{
	if (m_pList)
	{
		KRLinkListIterator **link = &m_pList->m_pIterators;
		while (*link != this)
			link = &(*link)->m_pNextIterator;
		*link = m_pNextIterator;
	}
	m_pList = list;
	if (m_pList)
	{
		m_pNextIterator = m_pList->m_pIterators;
		m_pList->m_pIterators = this;
	}
	StandOn(list ? start : nullptr);
}

template <class T>
void KRLinkListIterator<T>::Remove()
{
	if (m_pCurrent)
		m_pList->Remove(m_pCurrent);
}

template <class T>
KRLinkList<T>::~KRLinkList()
{
	KRLinkList::Clear();
	for (KRLinkListIterator<T> *iterator = m_pIterators; iterator; iterator = iterator->m_pNextIterator)
		iterator->m_pList = nullptr;
}

template <class T>
bool KRLinkList<T>::AddSorted(T *object, float key)
{
	KRLinkItem<T> *previous = m_pCursor;
	while (previous && previous->m_fKey > key)
		previous = previous->m_pPrevious;
	for (KRLinkItem<T> *next = previous ? previous->m_pNext : m_pHead; next && next->m_fKey <= key;
	     next = next->m_pNext)
		previous = next;
	return Insert(object, previous, key);
}

template <class T>
bool KRLinkList<T>::Insert(T *object, KRLinkItem<T> *previous, float key)
{
	if (!object)
		return false;

	KRLinkItem<T> *item = new KRLinkItem<T>;
	item->m_pObject = object;
	item->m_fKey = key;
	item->m_pPrevious = previous;
	item->m_pNext = previous ? previous->m_pNext : m_pHead;
	(item->m_pPrevious ? item->m_pPrevious->m_pNext : m_pHead) = item;
	(item->m_pNext ? item->m_pNext->m_pPrevious : m_pTail) = item;
	m_pCursor = item;
	++m_nItems;
	return true;
}

template <class T>
bool KRLinkList<T>::Remove(KRLinkItem<T> *item)
{
	if (!item)
		return false;

	for (KRLinkListIterator<T> *iterator = m_pIterators; iterator; iterator = iterator->m_pNextIterator)
	{
		if (iterator->m_pCurrent == item || iterator->m_pNext == item)
			iterator->m_pNext = item->m_pNext;
		if (iterator->m_pCurrent == item)
			iterator->m_pCurrent = nullptr;
	}
	(item->m_pPrevious ? item->m_pPrevious->m_pNext : m_pHead) = item->m_pNext;
	(item->m_pNext ? item->m_pNext->m_pPrevious : m_pTail) = item->m_pPrevious;
	if (m_pCursor == item)
		m_pCursor = item->m_pNext ? item->m_pNext : item->m_pPrevious;
	--m_nItems;
	delete item;
	return true;
}

template <class T>
bool KRLinkList<T>::Remove(T *object)
{
	KRLinkItem<T> *item = m_pHead;
	while (item && item->m_pObject != object)
		item = item->m_pNext;
	return Remove(item);
}

template <class T>
bool KRLinkList<T>::Clear()
{
	for (KRLinkListIterator<T> *iterator = m_pIterators; iterator; iterator = iterator->m_pNextIterator)
		iterator->StandOn(nullptr);
	while (KRLinkItem<T> *item = m_pHead)
	{
		m_pHead = item->m_pNext;
		delete item;
	}
	m_pTail = m_pCursor = nullptr;
	m_nItems = 0;
	return true;
}

template <class T>
T *KRLinkList<T>::GetObjectAtIndex(uint32_t index) const
{
	const KRLinkItem<T> *item = m_pHead;
	while (item && index--)
		item = item->m_pNext;
	return item ? item->m_pObject : nullptr;
}

template <class T>
void KRLinkList<T>::OperateOnAll(KRLinkListFunctor<T> &functor)
{
	functor.m_nResult = 0;
	for (KRLinkListIterator<T> walk(this, m_pHead); walk.GetObject(); walk.GetNext())
	{
		functor.m_nResult = functor.Action(walk.GetObject());
		if (functor.m_nResult != 1)
			return;
	}
}
