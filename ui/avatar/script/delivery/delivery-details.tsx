/*
 * Shows the finer settings of a voice design: whether to follow a reference recording, the degree
 * of emotion, the projection, a note and the loudness. It keeps no state: values come from the
 * design, and each change goes up to the parent. Changes to the delivery leave as partial objects
 * through onDelivery, while the loudness, which lies outside the delivery, leaves as a whole
 * design through onChange.
 */
import { type ReactNode, useId } from 'react'
import type { VoiceDelivery, VoiceDesign } from '#common/creation/voice.ts'
import { voiceNotes } from '#ui/creation/model/voice/creation.ts'
import { emotionHasDegree } from '#ui/creation/model/voice/design.ts'
import { codePoints } from '#ui/creation/model/voice/text-offsets.ts'
import { Field, NativeSelect, Segments, Textarea } from '#ui/kit/parts/index.ts'
import { cutNote, MOST_NOTE_LETTERS, type ReferenceState, referenceHint } from './rules.ts'

/**
 * Keeps each value in its literal type, so a list can't hold a value that its setting doesn't
 * know.
 */
type Options<Value extends string> = readonly { value: Value; label: string }[]

/**
 * Offered just for emotions that emotionHasDegree accepts.
 */
const degrees: Options<VoiceDelivery['degree']> = [
  { value: 'gentle', label: '轻微' },
  { value: 'clear', label: '明显' },
  { value: 'strong', label: '强烈' },
]
const projections: Options<VoiceDelivery['projection']> = [
  { value: 'soft', label: '轻柔' },
  { value: 'normal', label: '正常' },
  { value: 'firm', label: '有力' },
]
const loudnesses: Options<VoiceDesign['output_loudness']> = [
  { value: 'soft', label: '轻' },
  { value: 'standard', label: '标准' },
  { value: 'loud', label: '响' },
]

/**
 * onChange expects a complete design, onDelivery just the changed fields, which the parent must
 * merge into the current delivery.
 */
type Props = {
  design: VoiceDesign
  reference: ReferenceState
  onChange(design: VoiceDesign): void
  onDelivery(change: Partial<VoiceDelivery>): void
}

/** What most users never have to touch. */
export function DeliveryDetails({ design, reference, onChange, onDelivery }: Props) {
  // While the recording sets the style, the degree, projection and note are hidden but not
  // cleared, so they show again once the user goes back to a chosen emotion. The loudness applies
  // in both cases and stays visible.
  const { emotion, degree, projection, note, reference_style: asRecorded } = design.delivery
  return (
    <>
      <Field label="表达方式" hint={referenceHint(reference, asRecorded)}>
        <NativeSelect
          value={asRecorded ? 'recorded' : 'chosen'}
          onChange={({ target }) => onDelivery({ reference_style: target.value === 'recorded' })}
        >
          <option value="chosen">自选声音情绪</option>
          <option value="recorded" disabled={reference !== 'usable'}>
            参考录音表达
          </option>
        </NativeSelect>
      </Field>
      {!asRecorded && (
        <>
          {emotionHasDegree(emotion) && (
            <Choice
              label="情绪程度"
              value={degree}
              options={degrees}
              onChange={value => onDelivery({ degree: value })}
            />
          )}
          <Choice
            label="发声轻重"
            value={projection}
            options={projections}
            onChange={value => onDelivery({ projection: value })}
          />
          <Note note={note} onChange={text => onDelivery({ note: text })} />
        </>
      )}
      <Choice
        label="配音响度"
        value={design.output_loudness}
        options={loudnesses}
        onChange={output_loudness => onChange({ ...design, output_loudness })}
      />
    </>
  )
}

type ChoiceProps<Value extends string> = {
  label: string
  value: Value
  options: Options<Value>
  onChange(value: Value): void
}

/**
 * The visible label is hidden from screen readers because Segments gets the same label through its
 * props; otherwise it would be read twice.
 */
const Choice = <Value extends string>(props: ChoiceProps<Value>): ReactNode => (
  <div className="field">
    <span aria-hidden="true">{props.label}</span>
    <Segments {...props} />
  </div>
)

/** The manner of speaking in the user's own words, or in those of an example. */
function Note({ note, onChange }: { note: string; onChange(note: string): void }) {
  // Ties the letter count to the text area as its description. The select above that area has a
  // fixed value, so it falls back to its prompt after each choice and the same example can be
  // picked again; picking one replaces the whole note.
  const id = useId()
  return (
    <div className="field">
      <span className="beside">
        补充表达
        <small id={id} className="push">
          {codePoints(note).length}/{MOST_NOTE_LETTERS}
        </small>
      </span>
      <NativeSelect aria-label="补充表达参考句" value="" onChange={({ target }) => onChange(target.value)}>
        <option value="" disabled hidden>
          选用参考句
        </option>
        {voiceNotes.map(sentence => (
          <option key={sentence}>{sentence}</option>
        ))}
      </NativeSelect>
      <Textarea
        aria-label="补充表达"
        aria-describedby={id}
        placeholder="可选，描述希望的说话方式"
        value={note}
        onChange={({ target }) => onChange(cutNote(target.value))}
      />
    </div>
  )
}
