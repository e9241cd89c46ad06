import { type DragEvent, type KeyboardEvent, useState } from 'react'

export type ReorderOptions<Item> = {
  list: readonly Item[]
  idOf(item: Item): string
  nameOf(item: Item): string
  /** Fixed items can't be moved, and nothing can be moved to their places. */
  isFixed?(item: Item): boolean
  onChange(list: Item[]): void
  /** `moved` was dropped in another place: the moment to save. */
  onDone?(list: Item[], moved: Item): void
  disabled?: boolean
}

/** `list` with one item moved to another's place; null when that changes nothing or one of them is fixed. */
export function movedTo<Item>(
  list: readonly Item[],
  from: number,
  to: number,
  isFixed: (item: Item) => boolean = () => false,
): Item[] | null {
  const [item, target] = [list[from], list[to]]
  if (item === undefined || target === undefined || from === to || isFixed(item) || isFixed(target)) return null
  return list.toSpliced(from, 1).toSpliced(to, 0, item)
}

/**
 * Sorts a list by drag and drop, and by the keyboard: Space lifts and drops an item, the arrows move a lifted one,
 * Escape puts it back. Show `status` in a live region, and don't let Escape close the surrounding panel while
 * `isLifted`.
 */
export function useReorder<Item>({
  list,
  idOf,
  nameOf,
  isFixed = () => false,
  onChange,
  onDone,
  disabled,
}: ReorderOptions<Item>) {
  const [lifted, setLifted] = useState<{ id: string; before: readonly Item[] } | null>(null)
  const [over, setOver] = useState('')
  const [status, setStatus] = useState('')
  const placeOf = (id: string) => list.findIndex(item => idOf(item) === id)

  function move(id: string, to: number): Item[] | null {
    const from = placeOf(id)
    const [item, target] = [list[from], list[to]]
    const next = movedTo(list, from, to, isFixed)
    if (!next || item === undefined || target === undefined) return null
    onChange(next)
    setStatus(`${nameOf(item)}移至${nameOf(target)}的位置`)
    return next
  }
  function putDown() {
    if (!lifted) return
    setLifted(null)
    const moved = list[placeOf(lifted.id)]
    const wasAt = lifted.before.findIndex(item => idOf(item) === lifted.id)
    if (moved !== undefined && wasAt !== placeOf(lifted.id)) onDone?.([...list], moved)
  }
  function press(event: KeyboardEvent<HTMLElement>, item: Item) {
    // Controls inside an item handle their own keys.
    if (event.target !== event.currentTarget) return
    const id = idOf(item)
    const isLifted = lifted?.id === id
    const step = { ArrowUp: -1, ArrowDown: 1 }[event.key]
    if (event.key === ' ') {
      if (isLifted) putDown()
      else setLifted({ id, before: list })
      setStatus(`${nameOf(item)}${isLifted ? '排序完成' : '已提起'}`)
    } else if (isLifted && step) move(id, placeOf(id) + step)
    else if (isLifted && event.key === 'Escape') {
      onChange([...lifted.before])
      setLifted(null)
      setStatus('')
    } else return
    event.preventDefault()
    event.stopPropagation()
  }

  /** Handlers for the element that is sorted by the keyboard. */
  function keys(item: Item) {
    if (disabled || isFixed(item)) return {}
    return {
      tabIndex: 0,
      onKeyDown: (event: KeyboardEvent<HTMLElement>) => press(event, item),
      // Leaving a lifted item drops it.
      onBlur: putDown,
    }
  }
  /** Handlers for the element that is dragged and dropped on. */
  function place(item: Item) {
    if (disabled || isFixed(item)) return {}
    const id = idOf(item)
    return {
      draggable: true,
      'data-lifted': lifted?.id === id || undefined,
      'data-over': over === id || undefined,
      onDragStart(event: DragEvent) {
        event.dataTransfer.setData('text/plain', id)
        event.dataTransfer.effectAllowed = 'move'
      },
      onDragOver(event: DragEvent) {
        event.preventDefault()
        setOver(id)
      },
      onDragLeave: () => setOver(''),
      onDrop(event: DragEvent) {
        event.preventDefault()
        setOver('')
        const next = move(event.dataTransfer.getData('text/plain'), placeOf(id))
        const moved = next?.[placeOf(id)]
        if (next && moved !== undefined) onDone?.(next, moved)
      },
    }
  }

  return {
    status,
    isLifted: lifted !== null,
    liftedId: lifted?.id,
    keys,
    place,
    /** Both, where one element takes the keys and the drag. */
    entry: (item: Item) => ({ ...keys(item), ...place(item) }),
  }
}
