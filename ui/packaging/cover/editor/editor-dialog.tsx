/*
 * Renders the dialog in which a cover is edited: its texts in one mode, the picture behind them in
 * the other. The working entry lives in the store of `editing`. Frames and panels read it from
 * there, derive the next entry with the helpers of document.ts and hand that to `editing.record`,
 * after which the store brings the new entry, preview image and status back into the rendering.
 * The selected text is state of its own, shared by the frames on the picture and the text panel.
 * Confirming passes the entry of that moment to the caller, which does the generating.
 */
import { Redo2, Undo2 } from 'lucide-react'
import { type PointerEvent, useRef, useState } from 'react'
import { AspectFitFrame } from '#ui/creation/media/aspect-fit-frame.tsx'
import { useSignedMediaUrl } from '#ui/creation/media/media-url.ts'
import type { CoverSchema } from '#ui/creation/model/templates/cover-catalog.ts'
import { coverSlotLabel } from '#ui/creation/model/templates/cover-names.ts'
import type { CoverEditorDocument } from '#ui/creation/model/workflow/cover-document.ts'
import type { WorkflowArtifact } from '#ui/creation/model/workflow/state.ts'
import {
  Button,
  Checkbox,
  Choices,
  DialogBody,
  DialogClose,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  Field,
  Input,
  NativeSelect,
  Slider,
  Textarea,
} from '#ui/kit/parts/index.ts'
import { usePicked, useStore } from '#ui/kit/store.ts'
import {
  COVER_EXPRESSIONS,
  type CoverEntry,
  dragged,
  editOf,
  fontsOf,
  type SlotEdit,
  textBoxesOf,
  withEdit,
  withPhoto,
  withText,
} from './document.ts'
import type { CoverEditing } from './editing.ts'

/** `edit`: the texts and their look; `smart`: the picture behind them. */
export type EditorMode = 'edit' | 'smart'

type Props = {
  mode: EditorMode
  editing: CoverEditing
  cover: WorkflowArtifact
  /**
   * Gives the canvas, the text boxes, the fonts and the list of slots. What the user has typed is
   * in the entry of `editing` instead.
   */
  editor: CoverEditorDocument
  /**
   * Needed for the names of the slots alone; without it their keys are shown.
   */
  schema: CoverSchema | undefined
  busy: boolean
  onConfirm(entry: CoverEntry): void
  /** Undefined when the cover shows the video's own frame. */
  onRestore?(): void
}

/**
 * Takes `onConfirm` out so that the remaining props can be spread into ShownEntry. The confirm
 * button reads the store on click, because this component does not subscribe to the entry and
 * would otherwise hold an outdated one.
 */
export function EditorDialog({ onConfirm, ...props }: Props) {
  const { mode, editing, busy } = props
  // `last` is the newest step of the history, not the current one. After three changes and three
  // undos, `index` is 0 but `last` is still 3, so the dialog still holds work that can be redone.
  const isEdited = usePicked(editing.store, ({ last }) => last > 0)
  return (
    <DialogContent className="cover-editor" aria-describedby={undefined} holdsWork={isEdited}>
      <DialogHeader>
        <DialogTitle>{mode === 'edit' ? '编辑封面' : '智能改图'}</DialogTitle>
      </DialogHeader>
      <ShownEntry {...props} />
      <DialogFooter>
        <DialogClose asChild>
          <Button variant="outline">取消</Button>
        </DialogClose>
        <Button disabled={busy} onClick={() => onConfirm(editing.store.read().entry)}>
          确认并生成
        </Button>
      </DialogFooter>
    </DialogContent>
  )
}

/** The preview and its settings: the only part that is rendered again at every keystroke. */
function ShownEntry({ mode, editing, cover, editor, schema, busy, onRestore }: Omit<Props, 'onConfirm'>) {
  // `image` is the drawn preview. While it is empty the picture of the saved cover stands in, and
  // while `status` is empty a standing hint does.
  const { entry, index, last, image, status, failed } = useStore(editing.store)
  // `recover` is called when the signed address fails to load. A failing preview does not call it,
  // since a new address for the saved cover would not help there.
  const { source, recover } = useSignedMediaUrl(cover)
  // Begins with the first text of the cover. A cover without texts gives '', which disables the
  // whole text panel.
  const [slot, setSlot] = useState(Object.keys(editor.content)[0] ?? '')
  // Frames and panels share this pair, so a drag on the picture and a keystroke in a field end up
  // in the same history.
  const changing = { entry, onChange: editing.record }
  return (
    <>
      <div className="drawn">
        <AspectFitFrame dimensions={editor.canvas} frameClassName="cover-canvas">
          {(image || source) && (
            <img src={image || source} alt="封面编辑预览" draggable={false} onError={() => image || void recover()} />
          )}
          {mode === 'edit' && <TextFrames {...changing} editor={editor} slot={slot} onSlot={setSlot} />}
        </AspectFitFrame>
        <p className={failed ? 'small trouble' : 'small quiet'} role="status">
          {status || '修改后自动绘制预览'}
          {mode === 'smart' && '；AI表情和背景在确认后生成'}
        </p>
      </div>
      <DialogBody className="stack">
        {mode === 'edit' ? (
          <>
            <HistoryButtons editing={editing} canUndo={index > 0} canRedo={index < last} />
            <TextPanel {...changing} editor={editor} schema={schema} slot={slot} onSlot={setSlot} />
          </>
        ) : (
          <PhotoPanel {...changing} onRestore={busy ? undefined : onRestore} />
        )}
      </DialogBody>
    </>
  )
}

type FramesProps = {
  editor: CoverEditorDocument
  entry: CoverEntry
  slot: string
  onSlot(slot: string): void
  onChange(entry: CoverEntry): void
}

/** A frame over each text of the picture, to select and drag it. */
function TextFrames({ editor, entry, slot: chosen, onSlot, onChange }: FramesProps) {
  const { canvas, content } = editor
  // Where the drag began, in screen pixels, and the rectangle of the picture at that time. It is a
  // ref because nothing on screen depends on it, and it is undefined while no drag is going on.
  const held = useRef<{ x: number; y: number; area: DOMRect }>(undefined)
  // Turns canvas pixels into a share of the picture, so the frames stay in place at whatever size
  // it is shown: 270 on a canvas 1080 wide becomes 25%.
  const across = (pixels: number) => `${(pixels / canvas.width) * 100}%`
  const down = (pixels: number) => `${(pixels / canvas.height) * 100}%`

  // Begins a drag and selects the text at once, before the click event arrives. The rectangle is
  // that of the parent, so the buttons have to remain direct children of the box that they are
  // positioned in.
  function press({ currentTarget: frame, pointerId, button, clientX: x, clientY: y }: PointerEvent, slot: string) {
    const area = frame.parentElement?.getBoundingClientRect()
    // Other buttons than the main one must not start a drag.
    if (button !== 0 || !area) return
    // With the pointer captured, its release reaches this frame even when it happens outside of
    // it. Otherwise a fast drag would lose its end.
    frame.setPointerCapture(pointerId)
    held.current = { x, y, area }
    onSlot(slot)
  }
  // Applies the whole drag at once, so it makes one step in the history rather than one per
  // movement. The frame itself stays put until then.
  function release({ clientX, clientY }: PointerEvent, slot: string) {
    if (!held.current) return
    const { x, y, area } = held.current
    // The distance is passed as a share of the shown picture: 30 pixels on a picture 300 wide are
    // 0.1, whatever the size of the canvas. No result means that there is nothing to record.
    const moved = dragged(entry, slot, { x: (clientX - x) / area.width, y: (clientY - y) / area.height }, canvas)
    if (moved) onChange(moved)
  }

  // The box is the template's own place for the text, and the edit is laid over it: with `box.x`
  // 100 and an `x` of 50, the frame begins at 150 canvas pixels.
  return textBoxesOf(editor).map(({ id, slot, ...box }) => {
    // These defaults leave the box as it is, and agree with the `usual` values of the sliders
    // below.
    const { x = 0, y = 0, rotation = 0, scale = 1 } = editOf(entry, slot)
    return (
      <button
        key={id}
        type="button"
        aria-label={`选择文字${content[slot] ?? ''}`}
        aria-pressed={slot === chosen}
        style={{
          left: across(box.x + x),
          top: down(box.y + y),
          width: across(box.width),
          height: down(box.height),
          transform: `rotate(${rotation}deg) scale(${scale})`,
        }}
        onClick={() => onSlot(slot)}
        onPointerDown={event => press(event, slot)}
        onPointerUp={event => release(event, slot)}
        onLostPointerCapture={() => {
          // Capture is lost after the release and also when the browser cancels the pointer, so
          // both ways of ending a drag are cleared here. The release comes first and still finds
          // its start.
          held.current = undefined
        }}
      />
    )
  })
}

type Changing = { entry: CoverEntry; onChange(entry: CoverEntry): void }

type HistoryProps = { editing: CoverEditing; canUndo: boolean; canRedo: boolean }

/**
 * `undo` and `redo` are passed on as bare functions, so they have to work without `this`. At step
 * 2 of 3 both buttons are enabled.
 */
const HistoryButtons = ({ editing, canUndo, canRedo }: HistoryProps) => (
  <div className="toolbar">
    <Button variant="ghost" size="sm" disabled={!canUndo} onClick={editing.undo}>
      <Undo2 className="icon" />
      撤销
    </Button>
    <Button variant="ghost" size="sm" disabled={!canRedo} onClick={editing.redo}>
      <Redo2 className="icon" />
      重做
    </Button>
  </div>
)

/** Colours as #rrggbbaa. `usual` is the initial value of the colour picker. */
const colours = [
  { field: 'fill', label: '文字颜色', usual: '#ffffffff' },
  { field: 'stroke', label: '描边颜色', usual: '#ffffffff' },
  { field: 'highlight_color', label: '高亮颜色', usual: '#ffe45cff' },
] as const

/**
 * `usual` is shown while the edit has no value of its own, and is not stored by being shown.
 * `min`, `max` and `step` go to the slider as they are; the offsets count in canvas pixels.
 */
const sliders = [
  { field: 'scale', label: '大小', usual: 1, min: 0.3, max: 3, step: 0.05 },
  { field: 'rotation', label: '旋转', usual: 0, min: -180, max: 180, step: 1 },
  { field: 'x', label: '横向位移', usual: 0, min: -500, max: 500, step: 1 },
  { field: 'y', label: '纵向位移', usual: 0, min: -500, max: 500, step: 1 },
  { field: 'stroke_width', label: '描边粗细', usual: 0, min: 0, max: 30, step: 1 },
] as const

type TextProps = Changing & {
  editor: CoverEditorDocument
  schema: CoverSchema | undefined
  slot: string
  onSlot(slot: string): void
}

/** The content and the look of one text. */
function TextPanel({ editor, schema, entry, slot, onSlot, onChange }: TextProps) {
  // Holds what the user has changed in this text. A missing field means the template's own look,
  // which the panel marks with an empty font choice and the note beside a colour.
  const edit = editOf(entry, slot)
  // Passes one changed field, and withEdit combines it with the entry of this rendering.
  const change = (part: SlotEdit) => onChange(withEdit(entry, slot, part))
  // Falls back to the key, both for a slot that the schema does not define and when there is no
  // schema.
  function nameOf(key: string) {
    const defined = schema?.text_slots.find(each => each.key === key)
    return defined ? coverSlotLabel(defined) : key
  }
  // The slots come from `editor`, but the words beside their names from `entry`, so the list
  // follows the typing. The colour input of the browser knows six digits: '#ffe45cff' is cut to
  // '#ffe45c' for it, and a picked colour gets 'ff' again, which is fully opaque.
  return (
    <fieldset className="text-settings" disabled={!slot}>
      <Field label="选择文字" className="whole">
        <NativeSelect value={slot} onChange={event => onSlot(event.target.value)}>
          {Object.keys(editor.content).map(key => (
            <option key={key} value={key}>
              {`${nameOf(key)} · ${entry.content[key] ?? ''}`}
            </option>
          ))}
        </NativeSelect>
      </Field>
      <Field label="内容" className="whole">
        <Textarea
          rows={2}
          value={entry.content[slot] ?? ''}
          onChange={event => onChange(withText(entry, slot, event.target.value))}
        />
      </Field>
      <Field label="字体">
        <NativeSelect value={edit.font ?? ''} onChange={event => change({ font: event.target.value })}>
          <option value="" disabled>
            模板原字体
          </option>
          {fontsOf(editor).map(({ id, name }) => (
            <option key={id} value={id}>
              {name}
            </option>
          ))}
        </NativeSelect>
      </Field>
      <Field label="高亮关键词">
        <Input
          placeholder="输入本段中要高亮的词"
          value={edit.highlight ?? ''}
          onChange={event => change({ highlight: event.target.value })}
        />
      </Field>
      <div className="colours whole">
        {colours.map(({ field, label, usual }) => (
          <label key={field} className="beside">
            <input
              type="color"
              className={edit[field] ? undefined : 'unset'}
              value={(edit[field] ?? usual).slice(0, 7)}
              onChange={event => change({ [field]: `${event.target.value}ff` })}
            />
            <span>
              {label}
              {!edit[field] && <span className="small quiet">模板原色</span>}
            </span>
          </label>
        ))}
      </div>
      {sliders.map(({ field, label, usual, ...range }) => (
        <Field key={field} label={`${label} · ${edit[field] ?? usual}`} className="sliding">
          <Slider {...range} value={edit[field] ?? usual} onChange={value => change({ [field]: value })} />
        </Field>
      ))}
    </fieldset>
  )
}

/**
 * Each `field` is a switch in the photo settings, ticked when its value is exactly true, so a
 * missing one counts as off.
 */
const treatments = [
  { field: 'background', label: 'AI生成背景' },
  { field: 'blur', label: '背景虚化' },
  { field: 'darken', label: '背景压暗' },
] as const

/** The settings of the picture behind the texts. */
function PhotoPanel({ entry, onChange, onRestore }: Changing & { onRestore?(): void }) {
  const { photo } = entry.document
  // A stored value that is not in the list gives undefined, and no expression is shown as chosen.
  // Picking the chosen one again stores undefined, which is how an optional expression is taken
  // back.
  const expression = COVER_EXPRESSIONS.find(each => each === photo.expression)
  // The restore button depends on `onRestore` being there: it is missing while the editor is busy,
  // and for a cover that has nothing to restore.
  return (
    <>
      <div className="field">
        <h3>表情（可选）</h3>
        <Choices
          label="表情（可选）"
          value={expression}
          options={COVER_EXPRESSIONS.map(value => ({ value, label: value }))}
          onChange={next => onChange(withPhoto(entry, { expression: next === expression ? undefined : next }))}
        />
      </div>
      <div className="treatments">
        {treatments.map(({ field, label }) => (
          <Checkbox
            key={field}
            label={label}
            checked={photo[field] === true}
            onChange={checked => onChange(withPhoto(entry, { [field]: checked }))}
          />
        ))}
      </div>
      <Field label="背景与风格描述" hint="表情和AI背景由云端改图生成，虚化和压暗由程序处理；文字仍可继续编辑。">
        <Textarea
          rows={5}
          maxLength={1500}
          placeholder="描述希望调整的场景、光线和风格"
          value={String(photo.prompt ?? '')}
          onChange={event => onChange(withPhoto(entry, { prompt: event.target.value }))}
        />
      </Field>
      <Button variant="outline" size="sm" className="restore" disabled={!onRestore} onClick={onRestore}>
        恢复原图，保留文字样式
      </Button>
    </>
  )
}
