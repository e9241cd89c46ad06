/*
 * Lets the user pick another value for one default setting and saves it on confirmation. The
 * choice lives in a local `adjustment` until then, so closing the dialog drops it. Options are
 * handled by their position in the list: the position marks the chosen card, finds the example
 * beside it, and is turned back into a value when another one is picked. Saving is left to
 * `onConfirm`, whose rejection is shown in the dialog.
 */
import { useState } from 'react'
import {
  DEFAULT_SETTING_LABELS,
  type DefaultSettingKey,
  type DefaultSettings,
} from '#common/creation/default-settings.ts'
import { cleanBridgeError } from '#common/failure.ts'
import {
  ChoiceDialog,
  Choices,
  classes,
  Failure,
  Field,
  LazyPicture,
  MediaCard,
  MediaGrid,
  Slider,
} from '#ui/kit/parts/index.ts'
import { VideoPlayer } from '#ui/kit/parts/player/index.ts'
import { isTemplateHandledSetting, optionsWithPictures, type SettingChoice } from '../model/default-settings.ts'
import { type Adjustment, beginAdjustment } from './cards.ts'
import { settingPictures } from './pictures.ts'
import { SettingPicture } from './setting-picture.tsx'

type AdjustDialogProps = {
  data: DefaultSettings
  category: DefaultSettingKey
  disabled: boolean
  /**
   * Kept apart from `disabled`: this one changes the label of the confirm button and marks the
   * dialog as busy.
   */
  saving: boolean
  /** Saves the new default. */
  onConfirm(adjustment: Adjustment): Promise<void>
  onClose(): void
}

/** A dialog to change the default of one setting. */
export function AdjustDialog({ data, category, disabled, saving, onConfirm, onClose }: AdjustDialogProps) {
  // Taken from the data once, on mounting. Later changes of `data` or `category` do not reset it,
  // so the dialog must be mounted anew for another setting.
  const [adjustment, setAdjustment] = useState(() => beginAdjustment(data, category))
  const [error, setError] = useState('')
  const options = optionsWithPictures(data, category, settingPictures)
  // Gives -1 if the saved value is no longer among the options. `choice` is then undefined: no
  // option is marked, no example is drawn, and confirming is blocked until the user picks one.
  const chosen = options.findIndex(({ value }) => value === adjustment.value)
  const choice = options[chosen]
  // If the packaging template decides this setting, the options can still be looked at, but
  // confirming is blocked and the text says why.
  const isHandled = isTemplateHandledSetting(data.settings, category)
  const hasPictures = options.some(({ poster }) => poster)
  const isWide = category === 'style'

  async function confirm() {
    setError('')
    try {
      await onConfirm(adjustment)
      // Reached only when saving succeeded. After a failure the dialog stays open with the choice
      // intact, so the user can try again.
      onClose()
    } catch (failure) {
      setError(cleanBridgeError(failure, '修改失败，请重试'))
    }
  }
  // Copies the rest of the adjustment, so a volume already set survives a change of music.
  // `Choices` works with strings, hence the round trip there: place 2 becomes `"2"` and then 2
  // again, which spares turning a null value into text.
  const choose = (place: number) => setAdjustment({ ...adjustment, value: options[place]?.value ?? null })
  const label = DEFAULT_SETTING_LABELS[category]
  return (
    <ChoiceDialog
      className={classes('adjust', hasPictures && 'pictured', isWide && 'wide', options.length <= 2 && 'few')}
      title={`调整${label}`}
      text={
        isHandled ? '当前包装模板统一处理此项。选择独立效果组合后，可分别设置。' : '选择后确认，将直接更新你的默认值。'
      }
      aside={
        <>
          {choice && <Example category={category} choice={choice} />}
          <p className="small quiet">
            {choice?.description || explanations[category] || '模板示例，实际效果随原片与文案生成。'}
          </p>
          {category === 'music' && (
            <Field label={`音量 ${adjustment.volume}%`}>
              <Slider
                min={10}
                max={100}
                value={adjustment.volume}
                onChange={volume => setAdjustment({ ...adjustment, volume })}
              />
            </Field>
          )}
        </>
      }
      failure={error && <Failure title="默认值未能修改" cause={error} />}
      confirmLabel={saving ? '正在修改…' : '确认修改'}
      confirmDisabled={disabled || isHandled || !choice || choice.disabled}
      busy={saving}
      onConfirm={confirm}
      onClose={onClose}
    >
      {hasPictures ? (
        <MediaGrid label={label} least={isWide ? 180 : 112}>
          {options.map(({ name, poster, disabled: unusable }, place) => (
            <MediaCard
              key={String(place)}
              picture={<SettingPicture category={category} src={poster} alt="" />}
              ratio={isWide ? '16 / 9' : '9 / 16'}
              title={name}
              chosen={place === chosen}
              disabled={unusable}
              onClick={() => choose(place)}
            />
          ))}
        </MediaGrid>
      ) : (
        <Choices
          label={label}
          value={String(chosen)}
          options={options.map(({ name, disabled: unusable }, place) => ({
            value: String(place),
            label: name,
            disabled: unusable,
          }))}
          onChange={place => choose(Number(place))}
        />
      )}
    </ChoiceDialog>
  )
}

/**
 * Used only where the chosen option has no description of its own, or an empty one; settings not
 * listed here get the general sentence.
 */
const explanations: Partial<Record<DefaultSettingKey, string>> = {
  captions: '特效字幕使用系统字幕排版；具体文案随当前原片生成。',
}

/** An example of the chosen value. */
function Example({ category, choice }: { category: DefaultSettingKey; choice: SettingChoice }) {
  const { name, poster, video } = choice
  const { ungraded } = settingPictures
  // A grade is judged by comparison, so the ungraded picture stands beside the graded one. If
  // there is no ungraded picture, a grade is shown like any other setting.
  if (category === 'grade' && ungraded)
    return (
      <div className="beside">
        <Graded src={ungraded} name="原图" />
        <Graded src={poster} name={name} />
      </div>
    )
  // The key makes React mount a new player for each video, so no playing state carries over from
  // the option chosen before.
  if (video) return <VideoPlayer key={video} label={`${name}示例`} src={video} poster={poster} />
  return (
    <SettingPicture category={category} src={poster} alt={name}>
      <b>{name}</b>
    </SettingPicture>
  )
}

const Graded = ({ src, name }: { src?: string; name: string }) => (
  <figure>
    <LazyPicture src={src} alt={name} />
    <figcaption className="small">{name}</figcaption>
  </figure>
)
