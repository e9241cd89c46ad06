/*
 * Lets the user choose where the voice of the finished video comes from and shows the fields that
 * belong to that choice. The parent owns the form: controls send partial changes through update
 * and display whatever form comes back on the next render. A chosen voice or typed line goes
 * straight into the form, while a sound file goes through upload first and reaches the form as an
 * asset only on success. The one piece of state kept here is whether such a file is still being
 * taken in.
 */
import { memo, useRef, useState } from 'react'
import type { LibraryAsset } from '#common/creation/media.ts'
import { useCloudAssets } from '#ui/creation/media/queries.ts'
import type { CreationForm } from '#ui/creation/model/form/form.ts'
import { ChoiceRow, LabelledSwitch, WaveformPlayer } from '#ui/creation/pieces/index.ts'
import { useWork } from '#ui/creation/workspace/workflow.tsx'
import { toastFailure } from '#ui/kit/notices/toasts.ts'
import { Button, Field, NativeSelect, Slider, Textarea } from '#ui/kit/parts/index.ts'

type ReplicaVoiceSettingsProps = {
  form: CreationForm
  /**
   * Receives only the changed fields, so the caller has to merge them into the form.
   */
  update(change: Partial<CreationForm>): void
  upload(file: File): Promise<LibraryAsset>
}

/** Whose voice the finished video has, and how it is mixed with what was recorded. */
export function ReplicaVoiceSettings({ form, update, upload }: ReplicaVoiceSettingsProps) {
  // The mix controls show only for 'template' and 'upload'. Switching the mode sends voiceMode
  // alone, so this change clears neither the volumes nor the chosen voice or asset.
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
      {voiceMode === 'upload' && <OwnSound audio={form.audioAsset} update={update} upload={upload} />}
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
 * least is a percent like the slider's scale, while value and the argument of onChange are
 * fractions.
 */
type VolumeProps = { label: string; least: number; value: number; onChange(value: number): void }

/** The form holds parts of one; users see percents. */
function Volume({ label, least, value, onChange }: VolumeProps) {
  // Rounding removes floating point noise: 0.29 * 100 gives 28.999999999999996, which becomes 29.
  // Moving the slider to 30 sends back 0.3.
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

type SpokenTextProps = Pick<CreationForm, 'voiceId' | 'speechText'> & Pick<ReplicaVoiceSettingsProps, 'update'>

function SpokenText({ voiceId, speechText, update }: SpokenTextProps) {
  // The component is mounted in 'template' mode only, so the voice list is not requested from here
  // in other modes.
  const { assets } = useCloudAssets('voice')
  return (
    <>
      <Field label="配音音色">
        <NativeSelect
          aria-label="复刻配音音色"
          value={voiceId}
          onChange={event => update({ voiceId: event.target.value })}
        >
          <option value="">请选择已上传音色</option>
          {assets.map(({ id, name }) => (
            <option key={id} value={id}>
              {name}
            </option>
          ))}
        </NativeSelect>
      </Field>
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

type OwnSoundProps = { audio: CreationForm['audioAsset'] } & Pick<ReplicaVoiceSettingsProps, 'update' | 'upload'>

const OwnSound = memo(function OwnSound({ audio, update, upload }: OwnSoundProps) {
  const work = useWork()
  const input = useRef<HTMLInputElement>(null)
  const [reading, setReading] = useState(false)

  // Takes in one file at a time. A cancelled picker passes undefined, and a pick made during an
  // upload is dropped; both leave the form as it was.
  async function take(file: File | undefined) {
    if (!file || reading) return
    setReading(true)
    await work.run(upload(file), asset => update({ audioAsset: asset }), toastFailure)
    setReading(false)
  }
  return (
    <div className="own-sound">
      {audio && <b className="cut">{audio.name ?? '配音'}</b>}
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
          // take receives the File object before the input is cleared below, so the reset does not
          // affect the running upload.
          void take(event.target.files?.[0])
          // The same file can be picked again.
          event.target.value = ''
        }}
      />
    </div>
  )
})
