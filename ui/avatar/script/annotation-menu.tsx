/*
 * Draws the floating menu that adds a pause, breath, performance or reading at the selection, or
 * changes or removes an existing mark. Most kinds list ready entries from menuEntries; a reading
 * instead shows suggestions from the cloud and a field for the user's own. Choices end in the
 * editor's applyAnnotation or removeAnnotation, so the menu itself holds no marks, just the drafts
 * in its fields. A reading to be remembered is also saved to the account, apart from the mark.
 */
import { type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { isFilledText, type PlainRecord } from '#common/checks.ts'
import type { Pronunciation } from '#common/creation/voice.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { signedIn } from '#ui/creation/cloud/account.ts'
import { voiceApi } from '#ui/creation/cloud/voice-api.ts'
import { codePoints } from '#ui/creation/model/voice/text-offsets.ts'
import { newHexId } from '#ui/kit/cloud/hex.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Checkbox, classes, Field, Input, NativeSelect, onEnter } from '#ui/kit/parts/index.ts'
import type { OpenMenu, ScriptEditor } from './model/editor.ts'
import { menuEntries, pauseOf, readingModesFor } from './model/menus.ts'

/** The menu that adds a mark at the selection, or changes an existing one. */
export function AnnotationMenu(props: MenuProps) {
  const { menu, editor } = props
  const { kind, mark, x, y } = menu
  const element = useRef<HTMLDivElement>(null)

  // Moves the focus in once, when the menu appears. A new reading has no entries yet, as its
  // suggestions are still loading, so its text input gets the focus; suggestions that arrive later
  // don't take it away.
  useEffect(() => {
    const inside = element.current
    const first = inside?.querySelector<HTMLElement>('[role="menuitem"]') ?? inside?.querySelector('input')
    first?.focus()
    const leave = ({ target }: Event) => {
      // The button that has opened the menu closes it by itself.
      if (target instanceof Element && !inside?.contains(target) && !target.closest('[aria-expanded="true"]'))
        editor.closeMenu()
    }
    // Listens in the capture phase, so a handler in the page that stops the event can't keep the
    // menu open. The removal must pass the same `true`, or the listener would stay.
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
        // React's onBlur also fires when the focus moves between the menu's own parts, hence the
        // check with contains. relatedTarget is null when nothing else takes the focus, for
        // example when the window loses it, and the menu then stays open.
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

/**
 * Handles Escape, the up and down arrows, Home and End for the whole menu. The entry that removes
 * a mark takes part like the others, since entries are found by role and not by their parent.
 */
function moveByKey(event: KeyboardEvent<HTMLElement>, close: () => void) {
  const { key, target, currentTarget } = event
  const items = [...currentTarget.querySelectorAll<HTMLElement>('[role="menuitem"]')]
  const now = target instanceof HTMLElement ? items.indexOf(target) : -1
  // Positions may run past either end and are wrapped below. With 5 entries, Down on the last
  // gives 5, and 5 % 5 is 0; Up on the first gives -1, which `at` counts from the end. With the
  // focus on the menu box itself `now` is -1, so Down leads to 0 and Up to 4.
  const ways = new Map([
    ['ArrowDown', now + 1],
    ['ArrowUp', (now < 0 ? items.length : now) - 1],
    ['Home', 0],
    ['End', items.length - 1],
  ])
  const next = ways.get(key)
  // These keys belong to the focused field: they change selects and numbers, and move the caret of a text.
  const isUsed =
    target instanceof HTMLSelectElement ||
    (target instanceof HTMLInputElement && (target.type === 'number' || next === 0 || !key.startsWith('Arrow')))
  // Escape is tested first, so it closes the menu from inside a field too.
  if (key === 'Escape') close()
  else if (next === undefined || isUsed || !items.length) return
  else items.at(next % items.length)?.focus()
  // Reached just for keys that were handled; the others return above and keep their default, such
  // as typing in a field.
  event.preventDefault()
}

/** The field for a custom pause. */
function OwnPause({ menu: { mark }, editor }: MenuProps) {
  // Kept as the typed string, so that half-typed numbers can stand. A mark with pause_ms 1500
  // starts as '1.5', a new one as '0.6'.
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
          // The input's min and max don't stop a typed value outside them, so the value is checked
          // on Enter. When pauseOf gives undefined, the user gets a message and no mark is
          // applied.
          const pause_ms = pauseOf(seconds)
          if (pause_ms === undefined) editor.say('停顿为0.05至10秒')
          else editor.applyAnnotation('pause', { pause_ms })
        })}
      />
    </Field>
  )
}

/** The readings of a word: the cloud's suggestions, or the user's own. */
function ReadingChoices({ menu, editor, speechProfile }: MenuProps) {
  const { range, mark } = menu
  // The range counts code points, so the text is split before it is cut. In '😀重庆', range 1 to 3
  // gives '重庆'; slicing the string itself would begin in the middle of the emoji.
  const word = codePoints(editor.store.read().script.text).slice(range.start, range.end).join('')
  const [suggestions, setSuggestions] = useState<readonly PlainRecord[]>([])
  const [own, setOwn] = useState(mark?.reading ?? '')
  // The mode asked for, from the mark or the select. What is shown and applied is `chosen`, which
  // readingModesFor works out from this and the speech profile.
  const [mode, setMode] = useState(mark?.reading_mode)
  const [everywhere, setEverywhere] = useState(false)
  const [remember, setRemember] = useState(false)
  const { offered, chosen } = readingModesFor(speechProfile, mode)

  useEffect(() => {
    // Turned off by the cleanup, so a late answer for an earlier word or profile can't replace the
    // suggestions for the current one.
    let isWanted = true
    voiceApi.readings(word, speechProfile).then(
      ({ items }) => isWanted && setSuggestions(items),
      // Without suggestions the user can still type a reading.
      () => {},
    )
    return () => {
      isWanted = false
    }
  }, [word, speechProfile])

  function apply(reading: string, more: PlainRecord = {}) {
    // The select's mode is a default: a reading_mode that comes with a suggestion overrides it
    // through `more`. The reading is put last so that nothing in `more` can replace it.
    const reading_mode = chosen?.mode ?? 'replacement'
    const fields = { reading_mode, ...more, reading }
    editor.applyAnnotation('reading', fields, everywhere)
    if (remember)
      void rememberReading({ word, reading, reading_mode: fields.reading_mode, speech_profile: speechProfile })
  }

  return (
    <>
      <h2 className="cut">{word}</h2>
      <Items menu={menu}>
        {suggestions.map(
          ({ reading, ...more }, i) =>
            isFilledText(reading, 200) && (
              // biome-ignore lint/suspicious/noArrayIndexKey: the list is loaded once and never reordered
              <Item key={i} onPress={() => apply(reading, more)}>
                {reading}
              </Item>
            ),
        )}
      </Items>
      <div className="stack own">
        <NativeSelect
          aria-label="读音方式"
          value={chosen?.mode}
          onChange={({ target }) => setMode(offered.find(({ mode }) => mode === target.value)?.mode)}
        >
          {offered.map(({ mode, label }) => (
            <option key={mode} value={mode}>
              {label}
            </option>
          ))}
        </NativeSelect>
        <Input
          aria-label="自定义读音，回车应用"
          placeholder={chosen?.example}
          value={own}
          onChange={event => setOwn(event.target.value)}
          onKeyDown={onEnter(() => own.trim() && apply(own.trim()))}
        />
        <Checkbox label="全文同词" checked={everywhere} onChange={setEverywhere} />
        <Checkbox label="记住此词读音" checked={remember} onChange={setRemember} />
      </div>
    </>
  )
}

/** Stores a word's reading for later copies; an account has one for each word and language. */
async function rememberReading(reading: Omit<Pronunciation, 'id' | 'version'>): Promise<void> {
  // Failures are caught and shown below, so the caller can start this without waiting for it or
  // handling an error.
  const { word, speech_profile } = reading
  try {
    const own = (await signedIn(getDesktopBridge().getSession)).bind(voiceApi)
    // Looks for an entry with the same word and profile first. One with version 3 is saved under
    // its own id with expected_version 3; without one, a new id goes with 0.
    const { items } = await own.pronunciations()
    const known = items.find(item => item.word === word && item.speech_profile === speech_profile)
    await own.savePronunciation(known?.id ?? newHexId(), { ...reading, expected_version: known?.version ?? 0 })
    toast.success('已记住此词读音')
  } catch (error) {
    // The mark was applied before the saving began, so a failure here costs just the remembered
    // reading.
    toast.error(cleanBridgeError(error, '读音未能保存，当前标注已保留'))
  }
}

/**
 * Shared by the menu and its parts. `menu` carries the range to be marked, the position on screen
 * and, when a mark is being changed, that mark.
 */
type MenuProps = { menu: OpenMenu; editor: ScriptEditor; speechProfile: string }

/** The id of the entry that removes a mark. It stands below the fields, so the menu claims it by `aria-owns`. */
const REMOVE_ITEM = 'remove-annotation'

/** The element with the role `menu`. It may hold entries only, so the fields stand outside. */
const Items = ({ menu, children }: Pick<MenuProps, 'menu'> & { children: ReactNode }) => (
  <div role="menu" aria-label="文案标注选项" aria-owns={menu.mark && REMOVE_ITEM}>
    {children}
  </div>
)

type ItemProps = { id?: string; onPress(): void; danger?: boolean; children: ReactNode }

/**
 * The role is more than a label: the first focus and the arrow keys find entries by it, so an
 * entry without it would be passed over.
 */
const Item = ({ id, onPress, danger, children }: ItemProps) => (
  <button id={id} type="button" role="menuitem" className={classes('row', danger && 'danger')} onClick={onPress}>
    {children}
  </button>
)
