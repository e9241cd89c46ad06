/*
 * Lets the user set how the chosen voice speaks: the emotion up front, and finer settings in a
 * part that folds out. The panel keeps no copy of the design; it builds a new one for each change
 * and gives it to onChange. What it does hold is whether the voice has a usable reference
 * recording, which useReference asks of the cloud for each voice. That answer decides whether the
 * style of the recording can be chosen.
 */
import { ChevronDown } from 'lucide-react'
import { type ReactNode, useEffect, useId, useState } from 'react'
import { emotionFiles, type VoiceDelivery, type VoiceDesign } from '#common/creation/voice.ts'
import { voiceApi } from '#ui/creation/cloud/voice-api.ts'
import { voiceNotes } from '#ui/creation/model/voice/creation.ts'
import { emotionHasDegree, finalVoiceDesign } from '#ui/creation/model/voice/design.ts'
import { codePoints } from '#ui/creation/model/voice/text-offsets.ts'
import { Choices, Field, NativeSelect, Segments, Textarea } from '#ui/kit/parts/index.ts'
import { ExpressionSaver, PronunciationList } from './dialogs.tsx'
import { cutNote, emotionLabel, hasTranscript, MOST_NOTE_LETTERS, type ReferenceState, referenceHint } from './rules.ts'

export type DeliveryPanelProps = {
  design: VoiceDesign
  /** The chosen voice's id; empty without one. */
  voiceId: string
  /** The speaking rate, which is saved with an expression. */
  speed: number
  /**
   * Gets the whole design each time, not just the part that changed.
   */
  onChange(design: VoiceDesign): void
  onSpeed(speed: number): void
}

/** How the chosen voice speaks the copy. */
export function DeliveryPanel({ design: given, voiceId, speed, onChange }: DeliveryPanelProps) {
  // The panel shows this result and builds its changes on it, so what goes to onChange starts from
  // the final design and not from the one given.
  const design = finalVoiceDesign(given)
  // With the recording's style in use no emotion is shown as chosen. Picking one sets the emotion
  // and turns reference_style off in the same change, so the two can't disagree in between.
  const { emotion, reference_style: asRecorded } = design.delivery
  const reference = useReference(voiceId)
  // Merges a partial delivery into the design: change({ degree: 'strong' }) keeps the emotion, the
  // note and the loudness as they are.
  const change = (delivery: Partial<VoiceDelivery>) =>
    onChange({ ...design, delivery: { ...design.delivery, ...delivery } })

  return (
    <section className="stack delivery" aria-label="声音表达">
      <h2>声音情绪</h2>
      <Choices
        label="声音情绪"
        value={asRecorded ? undefined : emotion}
        options={emotionFiles.map(file => ({ value: file, label: emotionLabel(file) }))}
        onChange={file => change({ emotion: file, reference_style: false })}
      />
      {asRecorded && <p className="small quiet">当前使用参考录音表达，点击情绪可切换为自选表达。</p>}
      <details className="more">
        <summary>
          更多声音调整
          <ChevronDown className="icon" />
        </summary>
        <div className="stack">
          <DeliveryDetails design={design} reference={reference} onChange={onChange} onDelivery={change} />
          <div className="beside">
            <PronunciationList />
            <ExpressionSaver design={design} voiceId={voiceId} speed={speed} />
          </div>
        </div>
      </details>
    </section>
  )
}

/** Whether the voice has a reference recording whose style can be copied. */
function useReference(voiceId: string): ReferenceState {
  // The answer is kept with the id of the voice it belongs to. When the voice changes from A to B,
  // the first render still holds A's answer; the ids differ, so it counts as 'reading' and not as
  // B's.
  const [known, setKnown] = useState({ voiceId: '', isUsable: false })
  useEffect(() => {
    if (!voiceId) return
    let isWanted = true
    // Drops answers that come after the voice has changed or the panel has gone.
    const tell = (isUsable: boolean) => isWanted && setKnown({ voiceId, isUsable })
    // A failed request and a recording without a transcript end alike, as 'missing'.
    voiceApi.reference(voiceId).then(
      asset => tell(hasTranscript(asset)),
      () => tell(false),
    )
    return () => {
      isWanted = false
      // Forgets the answer too, so on coming back to an earlier voice the state is 'reading' until
      // the new request is answered.
      setKnown({ voiceId: '', isUsable: false })
    }
  }, [voiceId])
  // Without a voice no request is made, so this case is settled before any answer is looked at.
  if (!voiceId) return 'no-voice'
  if (known.voiceId !== voiceId) return 'reading'
  return known.isUsable ? 'usable' : 'missing'
}

type Options<Value extends string> = readonly { value: Value; label: string }[]

const degrees: Options<VoiceDelivery['degree']> = [
  { value: 'gentle', label: '轻微' },
  { value: 'clear', label: '明显' },
  { value: 'strong', label: '强烈' },
]
/**
 * Shown for every emotion, unlike the degrees, as long as the recording doesn't set the style.
 */
const projections: Options<VoiceDelivery['projection']> = [
  { value: 'soft', label: '轻柔' },
  { value: 'normal', label: '正常' },
  { value: 'firm', label: '有力' },
]
/**
 * These set output_loudness, a field of the design itself, so they go through onChange and not
 * onDelivery.
 */
const loudnesses: Options<VoiceDesign['output_loudness']> = [
  { value: 'soft', label: '轻' },
  { value: 'standard', label: '标准' },
  { value: 'loud', label: '响' },
]

type Props = {
  design: VoiceDesign
  reference: ReferenceState
  onChange(design: VoiceDesign): void
  onDelivery(change: Partial<VoiceDelivery>): void
}

/** The advanced settings, folded away at first. */
function DeliveryDetails({ design, reference, onChange, onDelivery }: Props) {
  // The recorded style hides the fields it replaces without emptying them. Its option is disabled
  // unless the reference is 'usable', so it can't be picked while the answer is awaited.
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
 * Passes all its props on to Segments, label included, which is why the visible text is hidden
 * from screen readers.
 */
const Choice = <Value extends string>(props: ChoiceProps<Value>): ReactNode => (
  <div className="field">
    <span aria-hidden="true">{props.label}</span>
    <Segments {...props} />
  </div>
)

/** A free-text note on the manner of speaking, with examples to begin from. */
function Note({ note, onChange }: { note: string; onChange(note: string): void }) {
  // Links the count to the text area. The count follows the stored note, so it stands still while
  // a word is being composed.
  const id = useId()
  /** What an input method spells takes more letters than the word that comes of it, so it isn't cut before. */
  const [spelling, setSpelling] = useState<string | null>(null)
  // Takes finished text, from plain typing or from the end of a composition. Dropping the draft
  // makes the field show the note again. In browsers whose last input event still counts as
  // composing, the call from onCompositionEnd is what brings the finished word to the design.
  function give(text: string) {
    setSpelling(null)
    onChange(cutNote(text))
  }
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
        value={spelling ?? note}
        onChange={({ target, nativeEvent }) =>
          (nativeEvent as InputEvent).isComposing ? setSpelling(target.value) : give(target.value)
        }
        onCompositionEnd={({ currentTarget }) => give(currentTarget.value)}
      />
    </div>
  )
}
