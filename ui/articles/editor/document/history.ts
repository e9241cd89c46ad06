import type { ArticleBlock } from '#common/articles/blocks.ts'
import { deepEqual } from '#common/deep-equal.ts'
import type { KeyPress } from '#ui/kit/presses/held-keys.ts'
import { createBodyReader } from './reading.ts'
import { selectedSteps, selectSteps } from './selection.ts'
import { revealCaret } from './without-theme.ts'

type EditorSnapshot = { blocks: ArticleBlock[]; start: number; end: number }

const MOST_ENTRIES = 100

/** Unchanged blocks are identical objects in both lists, so comparing them is cheap. */
export const sameBlocks = (a: readonly ArticleBlock[], b: readonly ArticleBlock[]) =>
  a.length === b.length && a.every((block, at) => block === b[at] || deepEqual(block, b[at]))

/** The undo history: snapshots of blocks and selection, before and after each change. */
export function createEditorHistory(body: HTMLElement) {
  const reader = createBodyReader(body)
  const snapshot = (): EditorSnapshot => ({ blocks: reader.read(), ...selectedSteps(body) })
  let entries = [snapshot()]
  let index = 0
  /** The body is invalid and differs from every entry: "undo" then returns to the newest one. */
  let isInvalid = false
  /** The key press that made the newest entry. */
  let madeBy: KeyPress | undefined

  function go(to: number): ArticleBlock[] {
    isInvalid = false
    madeBy = undefined
    index = Math.max(0, Math.min(to, entries.length - 1))
    const { blocks, start, end } = entries[index] as EditorSnapshot
    reader.show(blocks)
    body.focus({ preventScroll: true })
    selectSteps(body, start, end)
    revealCaret(body.ownerDocument)
    return blocks
  }

  /** Shows other blocks and clears the history. `isShown`: the body shows them already. */
  function reset(blocks: readonly ArticleBlock[], isShown = false) {
    reader[isShown ? 'remember' : 'show'](blocks)
    entries = [snapshot()]
    index = 0
    isInvalid = false
    madeBy = undefined
  }

  /** Records the state after a change and returns its blocks. Changes by the same key press share an entry. */
  function commit(press?: KeyPress): ArticleBlock[] {
    isInvalid = true
    const now = snapshot()
    isInvalid = false
    if (!sameBlocks(now.blocks, entries[index]?.blocks ?? [])) {
      const kept = press && press === madeBy ? index : index + 1
      entries = [...entries.slice(0, kept), now].slice(-MOST_ENTRIES)
      index = entries.length - 1
      madeBy = press
    }
    return now.blocks
  }

  return {
    reset,
    commit,

    /** Shows another version of the same article as an undo step; the empty page of a new article is not kept. */
    replace(blocks: readonly ArticleBlock[], isShown = false) {
      if (index === 0 && entries[0]?.blocks.length === 0) return reset(blocks, isShown)
      reader[isShown ? 'remember' : 'show'](blocks)
      commit()
    },

    /** Records content and selection right before a change, for its undo. */
    before() {
      entries[index] = snapshot()
    },

    undo: () => go(isInvalid ? index : index - 1),
    redo: () => go(index + 1),
  }
}

export type EditorHistory = ReturnType<typeof createEditorHistory>
