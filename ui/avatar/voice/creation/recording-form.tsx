/*
 * Renders the recording side of the add-voice dialog from `state` alone: pick a file, have a clip
 * cut from it, then name it and adjust the clip and its transcript. Field edits go straight to
 * `creation.set`, and cloud work goes through `creation.recording`; both come back as a new
 * `state`. The clip section appears once the preparation carries a `reference`, and goes away
 * while a new range is being cut.
 */
import { ChevronDown, FileAudio } from 'lucide-react'
import { useRef } from 'react'
import type { PreparedClip } from '#common/creation/voice.ts'
import { RecordingGuideCard } from '#ui/creation/pieces/guides/recording-guide-card.tsx'
import { VoiceReferencePlayer } from '#ui/creation/pieces/index.ts'
import { Button, DialogBody, Field, Input, NativeSelect, Spinner, Textarea, UploadField } from '#ui/kit/parts/index.ts'
import { type CreationState, canUseRange, isRecordingLocked, limits } from './state.ts'
import type { VoiceCreation } from './voice-creation.ts'

/**
 * The keys are what `state.language` holds, and their order is the order of the options. `auto`
 * must stay, because the select falls back to it for a language that isn't listed; the state keeps
 * the unlisted value until the user picks another.
 */
const languages = {
  auto: '自然识别',
  zh: '中文',
  en: '英语',
  fr: '法语',
  de: '德语',
  it: '意大利语',
  ko: '韩语',
  ru: '俄语',
  es: '西班牙语',
  yue: '粤语',
}

type Props = { state: CreationState; creation: VoiceCreation }

/** The form for a voice made from a recording. */
export function RecordingForm({ state, creation }: Props) {
  // `doing` is `prepare` only until the cloud has accepted the job; from then on `preparing` is
  // true while the job is polled. The status line therefore needs both, or it would vanish between
  // the two phases.
  const { source, name, preparation, preparing, doing } = state
  // A clip in preparation doesn't lock the form, so the user can type a name or replace the
  // recording meanwhile.
  const locked = isRecordingLocked(state)
  // Undefined while the preparation holds just its job. The player then falls back from the clip
  // to the whole recording.
  const clip = preparation?.reference
  return (
    <DialogBody className="guided-form">
      <RecordingGuideCard kind="voice" />
      <div className="stack">
        <AudioPicker
          again={source !== ''}
          busy={doing === 'choose'}
          disabled={locked}
          onFile={file => void creation.recording.choose(file)}
        />
        {source && <VoiceReferencePlayer id={clip?.asset_id ?? source} />}
        {source && !clip && !preparing && (
          <Button
            busy={doing === 'prepare'}
            disabled={locked && doing !== 'prepare'}
            onClick={() => void creation.recording.prepare()}
          >
            整理参考音频
          </Button>
        )}
        {(preparing || doing === 'choose' || (clip && doing === 'prepare')) && (
          <p className="beside voice-preparing" role="status">
            <Spinner />
            {(preparing && preparation?.job.progress?.label) || '正在准备参考音频'}
          </p>
        )}
        <Field label="声音名称">
          <Input
            value={name}
            maxLength={limits.name}
            disabled={locked}
            onChange={({ target }) => creation.set({ name: target.value })}
          />
        </Field>
        {clip && <Clip clip={clip} state={state} creation={creation} />}
      </div>
    </DialogBody>
  )
}

/** The clip that the voice is made from, and its transcript. */
function Clip({ clip, state, creation }: Props & { clip: PreparedClip }) {
  // These are the user's working values, filled from the clip's suggestions when its job succeeds.
  // A new `start` or `end` has no effect on the clip until it is sent with `prepare`. An empty
  // transcript forces its section open, so typing also sets `transcriptOpen`: otherwise the first
  // character would remove the reason for it to be open.
  const { start, end, transcript, transcriptOpen, language } = state
  const locked = isRecordingLocked(state)
  // A cleared number field yields NaN, which is shown as an empty field. Zero is finite and stays
  // visible, as a clip may start at 0.
  const second = (value: number) => (Number.isFinite(value) ? value : '')
  return (
    <>
      {clip.warnings?.map(warning => (
        <p key={warning} className="small quiet">
          {warning}
        </p>
      ))}
      <details className="more">
        <summary>
          调整片段
          <ChevronDown className="icon" aria-hidden="true" />
        </summary>
        <div className="stack">
          <p className="small quiet">选择清晰、连续的人声。保存的音色将使用选中的录音片段，调整后会重新识别原稿。</p>
          <div className="clip-range">
            <Field label="起点（秒）">
              <Input
                type="number"
                min={0}
                max={clip.source_duration}
                step={0.1}
                value={second(start)}
                disabled={locked}
                onChange={({ target }) => creation.set({ start: target.valueAsNumber })}
              />
            </Field>
            <Field label="终点（秒）">
              <Input
                type="number"
                min={0.2}
                max={clip.source_duration}
                step={0.1}
                value={second(end)}
                disabled={locked}
                onChange={({ target }) => creation.set({ end: target.valueAsNumber })}
              />
            </Field>
          </div>
          <div className="beside">
            <Button
              variant="outline"
              size="sm"
              disabled={!canUseRange(state)}
              onClick={() => void creation.recording.prepare({ start, end })}
            >
              使用此片段
            </Button>
            <Button variant="ghost" size="sm" disabled={locked} onClick={() => void creation.recording.prepare()}>
              重置推荐片段
            </Button>
          </div>
        </div>
      </details>
      <details
        className="more"
        open={transcriptOpen || transcript === ''}
        onToggle={({ currentTarget }) => creation.set({ transcriptOpen: currentTarget.open })}
      >
        <summary>
          参考原稿
          <ChevronDown className="icon" aria-hidden="true" />
        </summary>
        <div className="stack">
          <p className="small quiet">核对这段录音实际说出的文字，用于参考表达复刻；这里不是要生成的配音文案。</p>
          <Textarea
            aria-label="参考原稿"
            placeholder="填写片段中实际说出的内容"
            rows={3}
            maxLength={limits.transcript}
            value={transcript}
            disabled={locked}
            onChange={({ target }) => creation.set({ transcript: target.value, transcriptOpen: true })}
          />
          <Field label="参考音频语种">
            <NativeSelect
              value={language in languages ? language : 'auto'}
              disabled={locked}
              onChange={({ target }) => creation.set({ language: target.value })}
            >
              {Object.entries(languages).map(([value, label]) => (
                <option key={value} value={value}>
                  {label}
                </option>
              ))}
            </NativeSelect>
          </Field>
        </div>
      </details>
    </>
  )
}

type AudioPickerProps = {
  /** Whether a recording was chosen before. */
  again: boolean
  disabled: boolean
  /**
   * Shown only on the replace button; during a first upload the form's status line tells the
   * progress instead.
   */
  busy: boolean
  onFile(file: File): void
}

/**
 * The extensions cover files that the system doesn't label as audio. This only filters the file
 * dialog, and the size limit is checked in `choose`.
 */
const ACCEPT = 'audio/*,.wav,.mp3,.m4a,.flac'

/** Picks the recording: a drop zone for the first one, a button to replace it. */
function AudioPicker({ again, disabled, busy, onFile }: AudioPickerProps) {
  const input = useRef<HTMLInputElement>(null)
  // `again` turns true only after the upload has succeeded, so a failed first one leaves the drop
  // zone in place.
  if (!again)
    return (
      <UploadField
        label="选择参考音频"
        hint="点击选择，或把录音拖到这里"
        icon={<FileAudio className="icon" />}
        accept={ACCEPT}
        disabled={disabled}
        // No check here: the cloud decides which formats it can read.
        check={() => null}
        onFiles={([file]) => file && onFile(file)}
      />
    )
  return (
    <>
      <Button variant="outline" size="sm" busy={busy} disabled={disabled} onClick={() => input.current?.click()}>
        更换音频
      </Button>
      <input
        ref={input}
        type="file"
        hidden
        accept={ACCEPT}
        onChange={({ target }) => {
          // Taken out before the reset below, which empties the input's file list; the `File`
          // itself stays usable.
          const [file] = target.files ?? []
          // Reset, so that picking the same file again fires a change event.
          target.value = ''
          // With no file picked, the current recording and its clip stay as they are.
          if (file) onFile(file)
        }}
      />
    </>
  )
}
