import type { ArticleBlock } from '#common/articles/blocks.ts'
import { deepEqual } from '#common/deep-equal.ts'
import { createBodyReader } from './reading.ts'
import { selectedSteps, selectSteps } from './selection.ts'
import { revealCaret } from './without-theme.ts'

type EditorSnapshot = { blocks: ArticleBlock[]; start: number; end: number }

const MOST_ENTRIES = 100

/** Blocks that nobody touched are the same objects in both, so this costs nothing for them. */
const sameBlocks = (a: readonly ArticleBlock[], b: readonly ArticleBlock[]) =>
  a.length === b.length && a.every((block, at) => block === b[at] || deepEqual(block, b[at]))

/** What the user can take back: the body and its selection, before and after each change. */
export function createEditorHistory(body: HTMLElement) {
  const reader = createBodyReader(body)
  const snapshot = (): EditorSnapshot => ({ blocks: reader.read(), ...selectedSteps(body) })
  let entries = [snapshot()]
  let index = 0
  /** The body breaks a rule of articles, so no entry has what it shows. */
  let astray = false

  function go(to: number): ArticleBlock[] {
    astray = false
    index = Math.max(0, Math.min(to, entries.length - 1))
    const { blocks, start, end } = entries[index] as EditorSnapshot
    reader.show(blocks)
    body.focus({ preventScroll: true })
    selectSteps(body, start, end)
    revealCaret(body.ownerDocument)
    return blocks
  }

  /** Puts other blocks into the body; nothing before them can come back. */
  function reset(blocks?: readonly ArticleBlock[]) {
    if (blocks) reader.show(blocks)
    entries = [snapshot()]
    index = 0
    astray = false
  }

  /** Right behind a change; returns the blocks as they are now. */
  function commit(): ArticleBlock[] {
    astray = true
    const now = snapshot()
    astray = false
    if (!sameBlocks(now.blocks, entries[index]?.blocks ?? [])) {
      entries = [...entries.slice(0, index + 1), now].slice(-MOST_ENTRIES)
      index = entries.length - 1
    }
    return now.blocks
  }

  return {
    reset,
    commit,

    /** Another version of the same article: the user can go back to theirs, but never to an empty page. */
    replace(blocks?: readonly ArticleBlock[]) {
      if (entries[index]?.blocks.length === 0) return reset(blocks)
      if (blocks) reader.show(blocks)
      commit()
    },

    /** Right before a change: undoing it comes back to exactly this content and selection. */
    before() {
      entries[index] = snapshot()
    },

    undo: () => go(astray ? index : index - 1),
    redo: () => go(index + 1),
  }
}

export type EditorHistory = ReturnType<typeof createEditorHistory>
