/*
 * Mounts the conversation list alone on a page, with three fixed conversations and no requests, to
 * try out how it behaves when rows move. A "news" event on the window reorders the rows, and each
 * opened conversation's name is added to the output below the list. That output shows which row a
 * press really reached while the order was changing.
 */
import { useEffect, useState } from 'react'
import { createRoot } from 'react-dom/client'
import '#ui/kit/look/tokens.css'
import '#ui/kit/look/base.css'
import '#ui/kit/look/shapes.css'
import '../../inbox.css'
import type { Conversation } from '#common/console/conversations.ts'
import { ConversationList } from '../conversation-list.tsx'
import { noFilter } from '../conversations.ts'

/**
 * The name doubles as the id, so each name must be unique.
 */
const first: Conversation[] = ['林知夏', '陈老师', '周予安'].map(name => ({
  id: name,
  name,
  version: 1,
  updated_at: 0,
  data: {},
}))

/** Conversations with incoming messages: every "news" event moves the last one to the top. */
function Trial() {
  const [rows, setRows] = useState(first)
  const [opened, setOpened] = useState<string[]>([])
  // The listener is attached once, so it must use the updater form; reading `rows` from the
  // closure would reorder the first list again and again. From [A, B, C] one event makes [C, A,
  // B].
  useEffect(() => {
    const bring = () => setRows(rows => [...rows.slice(-1), ...rows.slice(0, -1)])
    addEventListener('news', bring)
    return () => removeEventListener('news', bring)
  }, [])
  // Stands in for the result of useConversations: one complete, idle list with nothing more to
  // load.
  const list = {
    rows,
    total: rows.length,
    size: 100,
    pages: [],
    counts: {},
    loading: false,
    refreshing: false,
    failure: '',
    moreFailed: '',
    hasMore: false,
    loadingMore: false,
    retry() {},
    more: async () => {},
  }
  return (
    <main className="inbox" style={{ height: 600 }}>
      <ConversationList
        list={list}
        filter={noFilter}
        onFilter={() => {}}
        selected=""
        seen=""
        onOpen={({ name }) => setOpened(opened => [...opened, name])}
        groupsShown
        onToggleGroups={() => {}}
      />
      <output>{opened.join()}</output>
    </main>
  )
}

const root = document.getElementById('root')
if (root) createRoot(root).render(<Trial />)
