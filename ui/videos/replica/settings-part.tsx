/*
 * Offers the output settings of a replica, narrowed by what the model supports and by the material
 * already in the form. The flags at the top of the component are derived afresh on each render and
 * decide which selects are locked and which sound control appears. Nothing is stored here; choices
 * leave through update.
 */
import type { ModelCapabilities } from '#common/creation/models.ts'
import type { CreationForm } from '#ui/creation/model/form/form.ts'
import { followsReferenceVideo, hasFrameMaterial, ratioLabel } from '#ui/creation/model/form/models.ts'
import { ChoiceRow, LabelledSwitch } from '#ui/creation/pieces/index.ts'
import { CreationOptionSelect } from '../pieces/creation-option-select.tsx'
import type { ReplicaMode } from './rules.ts'

/**
 * Stands in for a number of seconds in the length select. That select is disabled while it shows
 * this text, which Number would turn into NaN.
 */
const FOLLOWS = '跟随参考视频'

type SettingsPartProps = {
  mode: ReplicaMode
  form: CreationForm
  capabilities: ModelCapabilities | undefined
  update(change: Partial<CreationForm>): void
}

/** Size, length, shots and sound, as far as the model leaves them open. */
export function SettingsPart({ mode, form, capabilities, update }: SettingsPartProps) {
  const { ratio, duration, resolution, storyboard, video, videoPurpose, providerAudio, audio } = form
  // Before the capabilities are known, the mode alone decides: motion counts as following the
  // video, omni does not.
  const follows = capabilities ? followsReferenceVideo(mode, form, capabilities) : mode === 'motion'
  // A locked ratio select gets shownRatio as its single option, so that its value is still in its
  // list.
  const led = capabilities && (follows || hasFrameMaterial(form, capabilities))
  const shownRatio = capabilities ? ratioLabel(mode, form, capabilities) : ratio
  // These models get the shot and sound rows in place of the plain audio switch, never both.
  const plansShots = mode === 'omni' && capabilities?.adapter === 'kling_omni'
  // Matters only beside a video: a base video leaves just 'single' open, another purpose rules out
  // only 'custom', and without a video all three are open.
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
