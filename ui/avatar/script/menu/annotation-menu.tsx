/*
 * A floating menu, drawn into the document's body at the coordinates in `menu`, offers the choices
 * for one kind of annotation and hands the chosen one to the editor. Readings have their own
 * component, the other kinds take their items from `menuEntries`, and pauses add a field for a
 * length of one's own. Focus moves into the menu when it mounts. It asks the editor to close it on
 * Escape, on a press outside, or when focus moves elsewhere.
 */
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { Field, Input, onEnter } from '#ui/kit/parts/index.ts'
import { menuEntries, pauseOf } from '../model/menus.ts'
import { Item, Items, type MenuProps, REMOVE_ITEM } from './item.tsx'
import { ReadingChoices } from './reading-choices.tsx'

/** What can be set at the selection, or changed about a mark. */
export function AnnotationMenu(props: MenuProps) {
  const { menu, editor } = props
  const { kind, mark, x, y } = menu
  const element = useRef<HTMLDivElement>(null)

  useEffect(() => {
    const inside = element.current
    const first = inside?.querySelector<HTMLElement>('[role="menuitem"]') ?? inside?.querySelector('input')
    first?.focus()
    const leave = ({ target }: Event) => {
      // The button that has opened the menu closes it by itself.
      if (target instanceof Element && !inside?.contains(target) && !target.closest('[aria-expanded="true"]'))
        editor.closeMenu()
    }
    // Listens in the capture phase, so a handler further down that stops the event can't keep the
    // menu open.
    document.addEventListener('pointerdown', leave, true)
    return () => document.removeEventListener('pointerdown', leave, true)
  }, [editor])

  return createPortal(
    // biome-ignore lint/a11y/useSemanticElements: it holds a menu, and is no part of a form
    <div
      ref={element}
      className="menu annotation-menu"
      role="group"
      aria-label="设置标注"
      tabIndex={-1}
      style={{ left: x, top: y }}
      onKeyDown={event => moveByKey(event, () => editor.closeMenu(true))}
      onBlur={({ currentTarget, relatedTarget }) => {
        // Without a `relatedTarget` focus has gone to no other element, as when the window loses
        // it, and the menu stays.
        if (relatedTarget && !currentTarget.contains(relatedTarget)) editor.closeMenu()
      }}
    >
      {kind === 'reading' ? (
        <ReadingChoices {...props} />
      ) : (
        <Items menu={menu}>
          {menuEntries[kind]?.map(({ label, type, fields }) => (
            <Item key={label} onPress={() => editor.applyAnnotation(type, fields)}>
              {label}
            </Item>
          ))}
        </Items>
      )}
      {kind === 'pause' && <OwnPause {...props} />}
      {mark && (
        <Item id={REMOVE_ITEM} danger onPress={() => editor.removeAnnotation(mark.id)}>
          删除标注
        </Item>
      )}
    </div>,
    document.body,
  )
}

function moveByKey(event: KeyboardEvent<HTMLElement>, close: () => void) {
  const { key, target, currentTarget, nativeEvent } = event
  // During composition the arrows and Escape belong to the input method's list of candidates.
  if (nativeEvent.isComposing) return
  const items = [...currentTarget.querySelectorAll<HTMLElement>('[role="menuitem"]')]
  const now = target instanceof HTMLElement ? items.indexOf(target) : -1
  // Targets may lie one step outside the list, and the remainder with `at` wraps them. With 5
  // items, down from the last gives 5 % 5 = 0, the first; up from the first gives -1, which `at`
  // reads as the last. With no item focused, up starts from the end.
  const ways = new Map([
    ['ArrowDown', now + 1],
    ['ArrowUp', (now < 0 ? items.length : now) - 1],
    ['Home', 0],
    ['End', items.length - 1],
  ])
  const next = ways.get(key)
  // Selects and numbers change with these keys, and the caret of a text goes to its ends.
  const isUsed =
    target instanceof HTMLSelectElement ||
    (target instanceof HTMLInputElement && (target.type === 'number' || next === 0 || !key.startsWith('Arrow')))
  if (key === 'Escape') close()
  else if (next === undefined || isUsed || !items.length) return
  else items.at(next % items.length)?.focus()
  // Reached only when the key was handled here, which keeps the arrows from also scrolling. The
  // early return above leaves other keys to the browser.
  event.preventDefault()
}

/** A pause of another length. */
function OwnPause({ menu: { mark }, editor }: MenuProps) {
  // Kept as text so that a half-typed number survives; a mark of 1500 ms starts as "1.5".
  const [seconds, setSeconds] = useState(mark?.pause_ms === undefined ? '0.6' : String(mark.pause_ms / 1000))
  return (
    <Field label="自定义停顿秒数，回车应用" className="own">
      <Input
        type="number"
        min={0.05}
        max={10}
        step={0.05}
        value={seconds}
        onChange={event => setSeconds(event.target.value)}
        onKeyDown={onEnter(() => {
          // The input's `min` and `max` don't stop typed values, so `pauseOf` has the last word;
          // when it gives undefined, nothing is applied.
          const pause_ms = pauseOf(seconds)
          if (pause_ms === undefined) editor.say('停顿为0.05至10秒')
          else editor.applyAnnotation('pause', { pause_ms })
        })}
      />
    </Field>
  )
}
