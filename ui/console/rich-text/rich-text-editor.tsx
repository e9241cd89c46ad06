/*
 * Edits an HTML string that its parent owns: `value` is loaded into an editable surface, and the
 * changed HTML goes back through `onChange`. Toolbar, shortcuts, paste and dialogs all change the
 * text through one set of commands. An open dialog has the focus, so the place in the text is kept
 * before it opens, the chosen action waits in `pending`, and `closed` runs it afterwards. Pictures
 * take the same path, and the busy state lasts until their markup is in the text.
 */
import { Bold, ImagePlus, Italic, Redo2, Smile, Undo2 } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import type { MaterialScope } from '#common/console/materials.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { leavePicture, selectPicture } from '#ui/kit/selected-picture.ts'
import { useLatest } from '#ui/kit/use-latest.ts'
import { EditableSurface, type SurfaceHandle } from '../shared/editors/editable-surface.tsx'
import { pastedHtml, sanitizeRichHtml } from '../shared/rich-text.ts'
import { ColorButton } from './colors/color-button.tsx'
import { createRichCommands } from './commands.ts'
import { CustomColorDialog, EmojiDialog, RichImageModal } from './dialogs.tsx'
import { createPictureLoader } from './pictures.ts'
import type { InitialPicture } from './rich-image-dialog.tsx'
import './rich-text.css'

type RichTextEditorProps = {
  value: string
  scope: MaterialScope
  disabled: boolean
  onChange(html: string): void
  /** The form can't be saved meanwhile. */
  onBusy(busy: boolean): void
}

const BLACK = '#000000'
/** Longer pastes are refused. */
const MOST_PASTED = 20_000

const refuse = () => void toast.warning('消息最长 20000 个字符，这次修改没有加入', { id: 'rich-text-too-long' })

/** Writes a short message with bold, italic and coloured text, emoji and pictures. */
export function RichTextEditor({ value, scope, disabled, onChange, onBusy }: RichTextEditorProps) {
  const surface = useRef<SurfaceHandle>(null)
  // The commands are created once, on the first render, so they reach the newest `disabled` and
  // `onChange` through this ref.
  const latest = useLatest({ disabled, onChange })
  // The picture pressed last. It may have left the document since then, so `openPictures` checks
  // `isConnected` before using it.
  const clicked = useRef<HTMLElement | null>(null)
  /** Runs when a dialog has closed and the text has the focus again. */
  const pending = useRef<(() => void) | null>(null)
  // A ref and not state, so that `report` sees the change at once, without waiting for a render.
  const inserting = useRef(false)
  const [color, setColor] = useState(BLACK)
  const [dialog, setDialog] = useState<'emoji' | 'color' | 'picture' | null>(null)
  const [picture, setPicture] = useState<InitialPicture | null>(null)
  const [busy, setBusy] = useState(false)
  // Forces a render after a change: the undo and redo buttons ask the document while rendering
  // whether they are enabled.
  const [, redraw] = useState(0)
  const [commands] = useState(() =>
    createRichCommands({
      surface: () => surface.current,
      disabled: () => latest.current.disabled,
      changed(html) {
        latest.current.onChange(html)
        redraw(count => count + 1)
      },
      tooLong: refuse,
    }),
  )
  const [pictures] = useState(createPictureLoader)

  // Also runs when the parent hands back what `onChange` gave it. The result of `pictures.load`
  // serves as the cleanup before the next load and on unmount.
  useEffect(() => {
    commands.load(value)
    return pictures.load(surface.current?.element)
  }, [value, commands, pictures])

  function open(next: 'emoji' | 'color' | 'picture') {
    const range = surface.current?.selection()
    // An emoji would replace a selected picture, so the selection leaves it first. This has to
    // precede `keepPlace`, which settles where the emoji will go.
    if (range && next === 'emoji') leavePicture(range)
    surface.current?.keepPlace()
    setDialog(next)
  }
  /** An open dialog traps the focus, so the text can only be changed after it has closed. */
  function afterwards(run?: () => void) {
    pending.current = run ?? null
    setDialog(null)
  }
  function closed(event: Event) {
    event.preventDefault()
    const run = pending.current
    // Cleared before the action runs, so no action can run twice.
    pending.current = null
    if (run) run()
    else surface.current?.restorePlace()
  }
  // The state follows the colour applied last, not the colour of the text at the caret.
  const apply = (next: string) => {
    commands.run('foreColor', next)
    setColor(next)
  }
  function openPictures() {
    const image = clicked.current?.isConnected ? clicked.current : null
    if (image) {
      // The kept range encloses the whole picture, so the markup inserted later replaces it
      // instead of adding a second one.
      const range = document.createRange()
      range.selectNode(image)
      surface.current?.keepPlace(range)
      const read = (name: string) => image.getAttribute(name) ?? ''
      setPicture({ id: read('data-asset-id'), alt: read('alt'), width: read('width'), height: read('height') })
    } else {
      surface.current?.keepPlace()
      setPicture(null)
    }
    setDialog('picture')
  }
  // Plain text is inserted as text, so tags in it stay visible characters. HTML is measured after
  // `pastedHtml` but before sanitizing: 20,000 characters pass, 20,001 are refused. If nothing is
  // left after sanitizing, the selection stays untouched.
  function paste({ html, text }: { html: string; text: string }) {
    if (!html) return commands.run('insertText', text)
    const pasted = pastedHtml(html)
    if (pasted.length > MOST_PASTED) return refuse()
    const clean = sanitizeRichHtml(pasted, null, true)
    if (clean) commands.run('insertHTML', clean)
  }
  function report(next: boolean) {
    // The editor stays busy until the picture has been inserted.
    if (!next && inserting.current) return
    setBusy(next)
    onBusy(next)
  }
  function insertPicture(markup: string) {
    // Set before the dialog closes, so that a `report(false)` in between is ignored. The callback
    // resets it before its own `report(false)`; in the other order the form would stay busy.
    inserting.current = true
    afterwards(() => {
      commands.run('insertHTML', markup, true)
      clicked.current = null
      inserting.current = false
      report(false)
    })
  }

  const can = (command: string) => !disabled && document.queryCommandEnabled(command)
  const tool = (label: string, Icon: typeof Bold, press: () => void, enabled = !disabled) => (
    <button type="button" className="tool" aria-label={label} title={label} disabled={!enabled} onClick={press}>
      <Icon className="icon" />
    </button>
  )
  // The toolbar prevents the default of `mousedown`, which would take the focus from the text, so
  // a button acts on what is selected there.
  return (
    <div className="rich-editor">
      <div className="rich-tools" role="toolbar" aria-label="富文本格式" onMouseDown={event => event.preventDefault()}>
        {tool('撤销', Undo2, () => commands.run('undo'), can('undo'))}
        {tool('重做', Redo2, () => commands.run('redo'), can('redo'))}
        {tool('粗体', Bold, () => commands.run('bold'))}
        {tool('斜体', Italic, () => commands.run('italic'))}
        <ColorButton
          color={color}
          disabled={disabled}
          onOpen={() => surface.current?.keepPlace()}
          onApply={apply}
          onRemove={() => {
            commands.removeColor()
            setColor(BLACK)
          }}
          onCustom={() => open('color')}
        />
        {tool('Emojis', Smile, () => open('emoji'))}
        {tool('插入/编辑图片', ImagePlus, openPictures)}
      </div>
      <EditableSurface
        ref={surface}
        className="rich-text rich-surface"
        label="富文本内容"
        disabled={disabled}
        onInput={commands.sync}
        admits={commands.admits}
        onPaste={paste}
        onUndo={() => commands.run('undo')}
        onRedo={() => commands.run('redo')}
        onFormat={format => {
          // The underline shortcut ends here without a change, as messages don't keep `<u>`.
          if (format !== 'underline') commands.run(format)
        }}
        onPressed={target => {
          // A press on anything but an image clears the ref, and the picture button then inserts a
          // new picture instead of editing one.
          clicked.current = target instanceof HTMLImageElement ? target : null
          if (clicked.current) selectPicture(clicked.current)
        }}
      />
      <EmojiDialog
        open={dialog === 'emoji'}
        onClose={() => afterwards()}
        onClosed={closed}
        onPick={emoji => afterwards(() => commands.run('insertText', emoji))}
      />
      <CustomColorDialog
        open={dialog === 'color'}
        color={color}
        onClose={() => afterwards()}
        onClosed={closed}
        onPick={next => afterwards(() => apply(next))}
      />
      <RichImageModal
        open={dialog === 'picture'}
        busy={busy}
        initial={picture}
        scope={scope}
        disabled={disabled}
        onBusy={report}
        onClose={() => afterwards()}
        onClosed={closed}
        onApply={insertPicture}
      />
    </div>
  )
}
