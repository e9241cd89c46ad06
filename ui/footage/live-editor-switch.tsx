/*
 * Shows one of two editing pages by the active draft's liveEditor value, and hands each page a
 * callback that patches that value to the other one.
 */
import { useWorkspaceStore } from '#ui/creation/workspace/creation-workspace.tsx'
import { usePicked } from '#ui/kit/store.ts'
import { LiveSingleEditPage } from './live-single-edit-page.tsx'
import { SmartRemixPage } from './remix/smart-remix-page.tsx'

/** The editor of filmed videos that the open project was last in. */
export function LiveEditorSwitch() {
  const { store, operations } = useWorkspaceStore()
  const editor = usePicked(store, ({ active }) => active?.draft.liveEditor)
  const choose = (liveEditor: 'single' | 'remix') => () => operations.patchDraft({ liveEditor })
  // Any value but 'remix', also no active project, leads to the single page.
  return editor === 'remix' ? (
    <SmartRemixPage onSingle={choose('single')} />
  ) : (
    <LiveSingleEditPage onRemix={choose('remix')} />
  )
}
