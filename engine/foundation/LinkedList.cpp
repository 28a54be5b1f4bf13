/*
 * Keeps a doubly linked list whose neighbours, head and tail are mended when an item leaves.
 */
#include "engine/foundation/LinkedList.h"

LinkedItem::~LinkedItem()
{
	Unlink();
}

void LinkedItem::Unlink()
{
	if (!m_pList)
		return;
	(m_pPrevious ? m_pPrevious->m_pNext : m_pList->m_pHead) = m_pNext;
	(m_pNext ? m_pNext->m_pPrevious : m_pList->m_pTail) = m_pPrevious;
	m_pPrevious = m_pNext = nullptr;
	m_pList = nullptr;
}

LinkedList::~LinkedList()
{
	while (m_pHead)
		delete m_pHead; // which unlinks it
}

void LinkedList::AddToTail(LinkedItem *item)
{
	// This comes before m_pTail is read, since the item may be this list's tail.
	item->Unlink();
	item->m_pList = this;
	item->m_pPrevious = m_pTail;
	(m_pTail ? m_pTail->m_pNext : m_pHead) = item;
	m_pTail = item;
}
