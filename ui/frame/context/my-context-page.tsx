/*
 * Shows the signed-in user's context texts and pictures as two tabs, and keeps unsaved edits from
 * getting lost on the way. The texts live in an editor outside React's state: the page subscribes
 * to it, passes it the category and tab that the URL names, and renders what it reports. A map
 * keyed by user holds the editors, so that a remounted page finds its edits again. Leaving for
 * another path is held back while there are edits and goes on once they are saved or discarded.
 */
import { useBlocker } from '@tanstack/react-router'
import { RefreshCw } from 'lucide-react'
import { useCallback, useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { onFirstUse } from '#ui/kit/on-first-use.ts'
import { Button, PageHead, Tab, TabList, TabPanel, Tabs } from '#ui/kit/parts/index.ts'
import { askAtEnd, orRestart } from '#ui/kit/session/question-at-end.ts'
import { accountKey, useSession } from '#ui/kit/session/session-context.ts'
import { BrandImageManager } from '#ui/packaging/brand-images/brand-image-manager.tsx'
import { CategoryEditor } from './category-editor.tsx'
import { AddCategory, GiveUpEdits, LeaveWithEdits } from './dialogs.tsx'
import {
  type ContextEditor,
  type ContextTarget,
  createContextEditor,
  isDirty,
  type Tab as TabName,
  targetCategory,
} from './editor.ts'
import './context.css'

/** "我的资料": what the AI features know about the business, and its pictures. */
export function MyContextPage({ target }: { target: ContextTarget }) {
  const session = useSession()
  const owner = accountKey(session)
  // The key remounts the page when the account changes. Without it the editor, which is created
  // once per mount, would stay that of the previous account.
  return <ContextPage key={owner} owner={owner} userId={session.user?.id ?? ''} target={target} />
}

/**
 * Each user's last editor while it has unsaved edits. They outlive the component: changing the project remounts the
 * page in the middle of an edit, and the cloud may end the session.
 */
const opened = new Map<string, { owner: string; editor: ContextEditor }>()

/** Also while another user is signed in, or none. */
const guardEdits = onFirstUse(() =>
  askAtEnd(
    () => [...opened.values()].some(({ editor }) => isDirty(editor.read())),
    '请先保存“我的资料”里的修改',
    orRestart,
  ),
)

/**
 * Has three outcomes. Unsaved edits under the same owner bring back the very same editor, with its
 * document and pending requests. Unsaved edits under another owner key of the same user go into a
 * new editor, which merges them into the first document it loads. Without edits the new editor
 * starts empty.
 */
function openEditor(owner: string, userId: string): ContextEditor {
  const last = opened.get(userId)
  const state = last?.editor.read()
  const unsaved = state && isDirty(state) ? state : undefined
  if (last?.owner === owner && unsaved) return last.editor
  return createContextEditor({
    bridge: getDesktopBridge,
    stored: () => toast.success('已保存', { id: 'context-saved' }),
    unsaved: unsaved && {
      selectedId: unsaved.selectedId,
      values: unsaved.values,
      saved: unsaved.saved,
      others: unsaved.others,
    },
  })
}

/** Events for the onboarding tour. */
const announce = (event: 'context-saved' | 'context-navigation-cancelled', owner: string) =>
  document.dispatchEvent(new CustomEvent(`morvia:${event}`, { detail: { owner } }))

type ContextPageProps = { owner: string; userId: string; target: ContextTarget }

function ContextPage({ owner, userId, target }: ContextPageProps) {
  const [editor] = useState(() => openEditor(owner, userId))
  const signedIn = userId !== ''
  const state = useSyncExternalStore(editor.subscribe, editor.read)
  const dirty = isDirty(state)
  const wanted = targetCategory(target)
  // The category the URL named last. It starts equal to `wanted`, so the effect that calls
  // `choose` does nothing on mount and leaves the first category to `load`.
  const shown = useRef(wanted)
  const mounted = useRef(false)

  useEffect(() => {
    guardEdits()
    opened.set(userId, { owner, editor })
    mounted.current = true
    // An editor taken over with its document isn't loaded again. `signedIn` is a dependency, so
    // the load happens once somebody is signed in.
    if (signedIn && !editor.read().document) void editor.load(shown.current)
    return () => {
      mounted.current = false
      // With unsaved edits the editor stays in the map and is not closed, so the answer to a save
      // still under way reaches it. A clean one is dropped along with its pending answers.
      if (isDirty(editor.read())) return
      editor.close()
      opened.delete(userId)
    }
  }, [owner, userId, editor, signedIn])

  useEffect(() => {
    if (shown.current === wanted) return
    shown.current = wanted
    editor.choose(wanted)
  }, [editor, wanted])
  // The URL's tab opens without a question, and the edits stay as they are. Without a tab in the
  // URL it is "context".
  useEffect(() => editor.showTab(target.tab ?? 'context'), [editor, target.tab])

  const unsaved = useCallback(() => isDirty(editor.read()), [editor])
  // Only a change of path is held back. Another category or tab on the same path passes, and the
  // effects above hand it to the editor.
  const leaving = useBlocker({
    shouldBlockFn: useCallback(({ current, next }) => current.pathname !== next.pathname && unsaved(), [unsaved]),
    enableBeforeUnload: false,
    withResolver: true,
  })
  // Continues the blocked navigation as soon as there are no unsaved edits.
  useEffect(() => {
    if (!dirty) leaving.proceed?.()
  }, [dirty, leaving])

  const save = async () => {
    // The event waits for a later task and is skipped if the page is gone by then, as it can be
    // when the save has released a blocked navigation.
    if (await editor.save()) setTimeout(() => mounted.current && announce('context-saved', owner))
  }
  const stay = () => {
    leaving.reset?.()
    announce('context-navigation-cancelled', owner)
  }

  // The selected tab comes from the editor's state, so a click on another one shows no change
  // until a question about unsaved edits is agreed to.
  return (
    <Tabs
      className="context"
      value={state.tab}
      onValueChange={tab => editor.chooseTab(tab as TabName)}
      // Activation by focus would ask again when the question closes and the tab gets the focus back.
      activationMode="manual"
    >
      <PageHead
        title="我的资料"
        actions={
          state.tab === 'context' && (
            <Button
              variant="outline"
              size="sm"
              disabled={!signedIn || state.busy === 'saving'}
              busy={state.busy === 'reading'}
              onClick={editor.refresh}
            >
              <RefreshCw className="icon" />
              刷新
            </Button>
          )
        }
      >
        <TabList aria-label="资料类型" data-onboarding="context-tabs">
          <Tab value="context">上下文</Tab>
          <Tab value="images">图片资料</Tab>
        </TabList>
      </PageHead>
      <TabPanel value="context">
        <CategoryEditor state={state} editor={editor} signedIn={signedIn} onSave={save} />
      </TabPanel>
      <TabPanel value="images">
        <BrandImageManager />
      </TabPanel>
      <AddCategory state={state} editor={editor} />
      <GiveUpEdits state={state} editor={editor} />
      <LeaveWithEdits open={leaving.status === 'blocked' && dirty} state={state} editor={editor} onStay={stay} />
    </Tabs>
  )
}
