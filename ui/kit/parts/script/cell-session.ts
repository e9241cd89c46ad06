type Key = Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey' | 'isComposing'>

/** What a key does in the editor of a cell; Enter alone breaks the line of a text. */
export function cellKey({ key, ctrlKey, metaKey, isComposing }: Key, numeric: boolean): 'save' | 'cancel' | undefined {
  if (isComposing) return
  if (key === 'Escape') return 'cancel'
  if (key === 'Enter' && (numeric || ctrlKey || metaKey)) return 'save'
}

const isPositive = (text: string) => Number.isFinite(Number(text)) && Number(text) > 0

/** One editing of one cell. It ends once: that the focus leaves after 保存 or 取消 changes nothing more. */
export function startCellSession({ numeric }: { numeric: boolean }) {
  let ended = false
  return {
    /** Stores the draft (null when given up) if it can stand; tells whether this call was the end. */
    end(draft: string | null, store: (value: string) => void): boolean {
      if (ended) return false
      ended = true
      if (draft !== null && (!numeric || isPositive(draft))) store(draft)
      return true
    },
  }
}
