/*
 * Holds the three parts of the replica form: the request in words, the output settings and the
 * voice. They share no state with each other; each reads the form it is given and reports partial
 * changes through update, so the parent's form is the single source of what they show. Model
 * capabilities narrow the choices and may be undefined, in which case fallbacks apply. Two paths
 * are less direct: inserted text travels through a DOM input event, and a sound file is uploaded
 * before its asset enters the form.
 */
import { memo, type Ref, useImperativeHandle, useRef, useState } from 'react'
import { codePointLength } from '#common/checks.ts'
import type { LibraryAsset } from '#common/creation/media.ts'
import type { ModelCapabilities } from '#common/creation/models.ts'
import { useCloudAssets } from '#ui/creation/media/queries.ts'
import type { CreationForm } from '#ui/creation/model/form/form.ts'
import { followsReferenceVideo, hasFrameMaterial, ratioLabel } from '#ui/creation/model/form/models.ts'
import { basePrompt } from '#ui/creation/model/form/prompts.ts'
import {
  type BeginReading,
  ChoiceRow,
  LabelledSwitch,
  NoVoices,
  useReportReading,
  WaveformPlayer,
} from '#ui/creation/pieces/index.ts'
import { useWork } from '#ui/creation/workspace/workflow.tsx'
import { toastFailure } from '#ui/kit/notices/toasts.ts'
import { Button, Field, NativeSelect, Slider, Textarea } from '#ui/kit/parts/index.ts'
import { CreationOptionSelect } from '../pieces/selects.tsx'
import type { ReplicaMode } from './rules.ts'

/** Inserts text at the caret, or at the end when the field was never focused. */
export type RequestWriter = { insert(text: string): void }

type RequestPartProps = {
  mode: ReplicaMode
  form: CreationForm
  /**
   * Sets the limit shown beside the prompt length, with 3000 as the fallback. The counter only
   * informs: the textarea here is not given a maximum length.
   */
  capabilities: ModelCapabilities | undefined
  update(change: Partial<CreationForm>): void
  writer: Ref<RequestWriter>
}

/** The user's request in words. */
export function RequestPart({ mode, form, capabilities, update, writer }: RequestPartProps) {
  const isMotion = mode === 'motion'
  const area = useRef<HTMLTextAreaElement>(null)
  // Never goes back to false. The focus call at the end of insert also triggers onFocus, so a
  // second insert follows the caret that the first one left behind its text.
  const visited = useRef(false)
  // The handle reads everything through refs at call time, so it works on the live textarea
  // content and not on the prompt of an earlier render.
  useImperativeHandle(writer, () => ({
    insert(text) {
      const field = area.current
      if (!field) return
      // Both ends of the range are this one place, so nothing is overwritten. With 'bc' selected
      // in 'abcd', selectionEnd is 3 and the text lands between 'c' and 'd', leaving the selected
      // letters in place.
      const place = visited.current ? field.selectionEnd : field.value.length
      field.setRangeText(text, place, place, 'end')
      // Has to come after setRangeText, which changes the field silently. The event bubbles
      // because React listens at the root, and it makes onChange copy the new text into
      // form.prompt.
      field.dispatchEvent(new Event('input', { bubbles: true }))
      field.focus()
    },
  }))
  return (
    <section className="form-part request">
      <header>
        <h2>{isMotion ? '动作迁移要求' : '生成要求'} *</h2>
        <span className="small quiet push">
          {codePointLength(form.prompt)} / {capabilities?.promptLimit ?? 3000}
        </span>
      </header>
      {!isMotion && <p className="small quiet">添加或调整素材后，生成要求会自动更新；你也可以直接修改。</p>}
      <Textarea
        ref={area}
        rows={4}
        aria-label={isMotion ? '动作迁移要求' : '全能复刻生成要求'}
        placeholder={isMotion ? '描述要保留的动作与人物特征' : '说清每张素材的作用，以及想要的画面与节奏'}
        value={form.prompt}
        onFocus={() => {
          visited.current = true
        }}
        onChange={event => update({ prompt: event.target.value })}
      />
      {!isMotion && (
        <Button variant="link" onClick={() => update({ prompt: basePrompt(form, capabilities) })}>
          按当前素材重写生成要求
        </Button>
      )}
    </section>
  )
}

/**
 * Serves as both the value and the only option of the length select while the video sets the
 * length, so form.duration is left unchanged underneath.
 */
const FOLLOWS = '跟随参考视频'

type SettingsPartProps = {
  mode: ReplicaMode
  form: CreationForm
  /**
   * While this is undefined, the resolution list is empty and neither the shot rows nor the audio
   * switch is shown.
   */
  capabilities: ModelCapabilities | undefined
  update(change: Partial<CreationForm>): void
}

/** Size, length, shots and sound, as far as the model leaves them open. */
export function SettingsPart({ mode, form, capabilities, update }: SettingsPartProps) {
  const { ratio, duration, resolution, storyboard, video, videoPurpose, providerAudio, audio } = form
  // Without capabilities there is nothing to ask, so motion mode is taken to follow the video and
  // omni mode is not.
  const follows = capabilities ? followsReferenceVideo(mode, form, capabilities) : mode === 'motion'
  // Frame material locks the ratio but not the length, which is why the ratio select uses this
  // flag and the length select uses follows.
  const led = capabilities && (follows || hasFrameMaterial(form, capabilities))
  // May differ from form.ratio, since it is the label to display. Locking the select does not
  // write it back to the form.
  const shownRatio = capabilities ? ratioLabel(mode, form, capabilities) : ratio
  // Switches between two sound fields of the form: the rows for these models edit providerAudio,
  // while the switch for others edits audio.
  const plansShots = mode === 'omni' && capabilities?.adapter === 'kling_omni'
  // With a base video both 'smart' and 'custom' are disabled; with a video of another purpose only
  // 'custom' is. Disabling an option does not change a storyboard that was chosen earlier.
  const isBase = videoPurpose === 'base'
  return (
    <section className="form-part">
      <div className="pair">
        <CreationOptionSelect
          label="画面比例"
          value={shownRatio}
          values={led ? [shownRatio] : (capabilities?.ratios ?? [])}
          disabled={led}
          onChange={next => update({ ratio: next })}
        />
        <CreationOptionSelect
          label="生成时长（秒）"
          value={follows ? FOLLOWS : duration}
          values={follows ? [FOLLOWS] : (capabilities?.durations ?? [])}
          disabled={follows}
          onChange={next => update({ duration: Number(next) })}
        />
        <CreationOptionSelect
          label="输出分辨率"
          value={resolution}
          values={capabilities?.resolutions ?? []}
          onChange={next => update({ resolution: next })}
        />
      </div>
      {plansShots && (
        <>
          <h3>镜头编排</h3>
          <ChoiceRow
            label="镜头编排"
            value={storyboard}
            options={[
              ['single', '单镜头'],
              ['smart', '智能分镜'],
              ['custom', '自定义分镜'],
            ]}
            disabledValues={video ? (isBase ? ['smart', 'custom'] : ['custom']) : []}
            onChange={next => update({ storyboard: next })}
          />
          <h3>生成声音</h3>
          <ChoiceRow
            label="生成声音"
            value={providerAudio}
            options={[
              ['native', '自动生成声音'],
              ['original', '参考视频原声'],
              ['off', '关闭生成声音'],
            ]}
            disabledValues={[video ? 'native' : 'original']}
            onChange={next => update({ providerAudio: next })}
          />
          <p className="small quiet">{video ? '有参考视频时可保留原声或关闭声音。' : '参考视频原声需先选择视频。'}</p>
        </>
      )}
      {!plansShots && (capabilities?.audio === 'toggle' || capabilities?.audio === 'reference') && (
        <LabelledSwitch
          label={capabilities.audio === 'reference' ? '保留参考视频原声' : '生成声音'}
          checked={audio}
          onCheckedChange={next => update({ audio: next })}
        />
      )}
    </section>
  )
}

type ReplicaVoiceSettingsProps = {
  form: CreationForm
  update(change: Partial<CreationForm>): void
  upload(file: File): Promise<LibraryAsset>
  /**
   * Passed down to the file picker, the one place in this form part that takes time to read
   * something.
   */
  beginReading: BeginReading
}

/** The voice of the finished video, and its mix with the recorded sound. */
export function ReplicaVoiceSettings({ form, update, upload, beginReading }: ReplicaVoiceSettingsProps) {
  // With 'original' and 'mute' there is no added voice to balance, so the ambient switch and both
  // volumes are left out.
  const { voiceMode, preserveAmbient, ambientVolume, voiceVolume } = form
  return (
    <>
      <ChoiceRow
        label="配音方式"
        value={voiceMode}
        options={[
          ['original', '保留生成音轨'],
          ['template', '配音音色'],
          ['upload', '选择声音'],
          ['mute', '静音'],
        ]}
        onChange={next => update({ voiceMode: next })}
      />
      {voiceMode === 'template' && <SpokenText {...form} update={update} />}
      {voiceMode === 'upload' && (
        <OwnSound audio={form.audioAsset} update={update} upload={upload} beginReading={beginReading} />
      )}
      {(voiceMode === 'template' || voiceMode === 'upload') && (
        <>
          <LabelledSwitch
            label="保留环境声"
            checked={preserveAmbient}
            onCheckedChange={next => update({ preserveAmbient: next })}
          />
          <Volume
            label="环境声音量"
            least={0}
            value={ambientVolume}
            onChange={next => update({ ambientVolume: next })}
          />
          <Volume label="配音音量" least={10} value={voiceVolume} onChange={next => update({ voiceVolume: next })} />
        </>
      )}
    </>
  )
}

/**
 * Mixes two scales: least is in percent, value and onChange use fractions. A least of 10 therefore
 * means the slider sends nothing below 0.1.
 */
type VolumeProps = { label: string; least: number; value: number; onChange(value: number): void }

/** The form stores fractions, users see percent. */
function Volume({ label, least, value, onChange }: VolumeProps) {
  // Keeps the label and the slider on whole numbers. A stored 0.57 multiplies to 56.99999999999999
  // and is shown as 57; dragging to 60 stores 0.6.
  const percent = Math.round(value * 100)
  return (
    <Field
      label={
        <>
          {label}
          <span className="quiet push">{percent}</span>
        </>
      }
    >
      <Slider aria-label={label} min={least} max={100} value={percent} onChange={next => onChange(next / 100)} />
    </Field>
  )
}

/**
 * The caller spreads the whole form into this component, but only these two fields are read.
 */
type SpokenTextProps = Pick<CreationForm, 'voiceId' | 'speechText'> & Pick<ReplicaVoiceSettingsProps, 'update'>

function SpokenText({ voiceId, speechText, update }: SpokenTextProps) {
  // Kept whole because NoVoices below takes the entire query result, not just the assets.
  const voices = useCloudAssets('voice')
  return (
    <>
      <Field label="配音音色">
        <NativeSelect
          aria-label="复刻配音音色"
          value={voiceId}
          onChange={event => update({ voiceId: event.target.value })}
        >
          <option value="">请选择已上传音色</option>
          {voices.assets.map(({ id, name }) => (
            <option key={id} value={id}>
              {name}
            </option>
          ))}
        </NativeSelect>
      </Field>
      <NoVoices {...voices} />
      <Textarea
        aria-label="复刻配音文案"
        placeholder="输入配音文案"
        rows={3}
        value={speechText}
        onChange={event => update({ speechText: event.target.value })}
      />
    </>
  )
}

/**
 * Everything but the form itself, so that an edit to an unrelated field does not change these
 * props.
 */
type OwnSoundProps = { audio: CreationForm['audioAsset'] } & Omit<ReplicaVoiceSettingsProps, 'form'>

/**
 * memo helps only while update, upload and beginReading keep their identity between the parent's
 * renders; a function created anew each time makes it render again.
 */
const OwnSound = memo(function OwnSound({ audio, update, upload, beginReading }: OwnSoundProps) {
  const work = useWork()
  const input = useRef<HTMLInputElement>(null)
  const [reading, setReading] = useState(false)
  // Passes the local flag on together with beginReading, so this hook call must stay in step with
  // the reading state that take sets.
  useReportReading(reading, beginReading)

  // Ignores a cancelled picker and a pick during a running upload. The asset is written only by
  // the success callback, so a failed upload shows a toast and keeps the earlier sound.
  async function take(file: File | undefined) {
    if (!file || reading) return
    setReading(true)
    await work.run(upload(file), asset => update({ audioAsset: asset }), toastFailure)
    setReading(false)
  }
  return (
    <div className="own-sound">
      {audio && <b className="cut">{audio.name}</b>}
      {audio && <WaveformPlayer source={audio.url} missing="loading" />}
      <Button size="sm" variant="outline" busy={reading} onClick={() => input.current?.click()}>
        {audio ? '更换声音' : '选择音频文件'}
      </Button>
      <input
        ref={input}
        type="file"
        className="only-spoken"
        tabIndex={-1}
        aria-label="上传声音"
        accept="audio/*"
        onChange={event => {
          // The file is taken out of the input first, as the reset below empties its file list.
          // The upload is deliberately not awaited here.
          void take(event.target.files?.[0])
          // Reset, so that picking the same file again fires a change event.
          event.target.value = ''
        }}
      />
    </div>
  )
})
