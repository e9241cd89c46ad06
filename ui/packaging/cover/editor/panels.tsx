/*
 * Renders the controls of the cover editor: undo and redo, the settings of one text, and those of
 * the picture behind the texts. The panels keep no state. They show the `entry` they are given,
 * build the next one with withText, withEdit or withPhoto and pass it to `onChange`, so the parent
 * has to hand the result back for a control to show its new value. Which text is being edited is
 * the parent's state as well, changed through `onSlot`.
 */
import { Redo2, Undo2 } from 'lucide-react'
import type { CoverSchema } from '#ui/creation/model/templates/cover-catalog.ts'
import { coverSlotLabel } from '#ui/creation/model/templates/cover-names.ts'
import type { CoverEditorDocument } from '#ui/creation/model/workflow/cover-document.ts'
import { Button, Checkbox, Choices, Field, Input, NativeSelect, Slider, Textarea } from '#ui/kit/parts/index.ts'
import {
  COVER_EXPRESSIONS,
  type CoverEntry,
  editOf,
  fontsOf,
  type SlotEdit,
  withEdit,
  withPhoto,
  withText,
} from './document.ts'
import type { CoverEditing } from './editing.ts'

/**
 * Both panels work on a whole entry rather than on single fields, so each change can be recorded
 * as one step.
 */
type Changing = { entry: CoverEntry; onChange(entry: CoverEntry): void }

type HistoryProps = { editing: CoverEditing; canUndo: boolean; canRedo: boolean }

/**
 * Whether a step exists is decided by the parent. The two functions are handed to the buttons
 * detached from `editing` and must not rely on `this`.
 */
export const HistoryButtons = ({ editing, canUndo, canRedo }: HistoryProps) => (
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

/** Colours of the cover, with their opacity in the last two digits. `usual` is where picking one begins. */
const colours = [
  { field: 'fill', label: '文字颜色', usual: '#ffffffff' },
  { field: 'stroke', label: '描边颜色', usual: '#ffffffff' },
  { field: 'highlight_color', label: '高亮颜色', usual: '#ffe45cff' },
] as const

/**
 * The names in `field` are keys of the edit, kept literal by `as const` so that `edit[field]` is
 * typed. What is left after taking out `field`, `label` and `usual` is the range for the slider.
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
  /**
   * The key of the selected text, or '' when there is none, which disables the fieldset.
   */
  slot: string
  onSlot(slot: string): void
}

/** What one text of the cover says, and how it looks. */
export function TextPanel({ editor, schema, entry, slot, onSlot, onChange }: TextProps) {
  // Fields that the user has not touched are absent, and the controls then show the template's
  // look or the `usual` value without storing it.
  const edit = editOf(entry, slot)
  // The computed key in calls such as `{ [field]: value }` gives a part with one field; the
  // remaining ones are left to withEdit.
  const change = (part: SlotEdit) => onChange(withEdit(entry, slot, part))
  function nameOf(key: string) {
    // Both an absent schema and a slot missing from it lead to the bare key as the name.
    const defined = schema?.text_slots.find(each => each.key === key)
    return defined ? coverSlotLabel(defined) : key
  }
  // The colour input takes no opacity. A stored '#11223380' is shown as '#112233', and the next
  // pick is stored with 'ff', so it is opaque. The empty font option is disabled: it shows that
  // the template's font applies, but cannot be picked.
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
 * The fields are independent switches of the photo settings, and more than one can be on.
 */
const treatments = [
  { field: 'background', label: 'AI生成背景' },
  { field: 'blur', label: '背景虚化' },
  { field: 'darken', label: '背景压暗' },
] as const

/** How the picture behind the texts is changed. */
export function PhotoPanel({ entry, onChange, onRestore }: Changing & { onRestore?(): void }) {
  const { photo } = entry.document
  // Narrows the stored value to a known expression, or undefined. The comparison in `onChange`
  // relies on it: choosing the current expression a second time clears it.
  const expression = COVER_EXPRESSIONS.find(each => each === photo.expression)
  // The description is turned into a string with '' for a missing one, which keeps the textarea
  // controlled from its first rendering. Without `onRestore` the last button stays visible but
  // disabled.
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
