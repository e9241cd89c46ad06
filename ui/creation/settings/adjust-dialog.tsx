import { type ReactNode, useState } from 'react'
import {
  DEFAULT_SETTING_LABELS,
  type DefaultSettingKey,
  type DefaultSettings,
} from '#common/creation/default-settings.ts'
import {
  Button,
  Choices,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  Field,
  LazyPicture,
  Slider,
} from '#ui/frame/parts/index.ts'
import { cleanBridgeError } from '../model/requests/failures.ts'
import { isTemplateHandledSetting, optionsWithPictures, type SettingChoice } from '../model/settings/choices.ts'
import { type Adjustment, beginAdjustment } from './cards.ts'
import { settingPictures } from './pictures.ts'

type AdjustDialogProps = {
  data: DefaultSettings
  category: DefaultSettingKey
  disabled: boolean
  saving: boolean
  /** Makes it the new default. */
  onConfirm(adjustment: Adjustment): Promise<void>
  onClose(): void
}

/** Lets the user choose another default for one setting. */
export function AdjustDialog({ data, category, disabled, saving, onConfirm, onClose }: AdjustDialogProps) {
  const [adjustment, setAdjustment] = useState(() => beginAdjustment(data, category))
  const [error, setError] = useState('')
  const options = optionsWithPictures(data, category, settingPictures)
  const chosen = options.findIndex(({ value }) => value === adjustment.value)
  const choice = options[chosen]
  const isHandled = isTemplateHandledSetting(data.settings, category)

  async function confirm() {
    setError('')
    try {
      await onConfirm(adjustment)
      onClose()
    } catch (failure) {
      setError(cleanBridgeError(failure, '修改失败，请重试'))
    }
  }
  return (
    <Dialog open onOpenChange={() => !saving && onClose()}>
      <DialogContent className="adjust">
        <DialogHeader>
          <DialogTitle>调整{DEFAULT_SETTING_LABELS[category]}</DialogTitle>
          <DialogDescription>
            {isHandled
              ? '当前包装模板统一处理此项。选择独立效果组合后，可分别设置。'
              : '选择后确认，将直接更新你的默认值。'}
          </DialogDescription>
        </DialogHeader>
        <div className="adjust-choice">
          <div className="scrolls">
            <Choices
              label={DEFAULT_SETTING_LABELS[category]}
              value={String(chosen)}
              options={options.map(({ name, poster, disabled: unusable }, place) => ({
                value: String(place),
                label: (
                  <>
                    {poster && <LazyPicture src={poster} alt="" ratio="9 / 16" />}
                    {name}
                  </>
                ),
                disabled: unusable,
              }))}
              onChange={place => setAdjustment({ ...adjustment, value: options[Number(place)]?.value ?? null })}
            />
          </div>
          <aside className="stack">
            <Example category={category} choice={choice} />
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
          </aside>
        </div>
        {error && (
          <p className="trouble" role="alert">
            {error}
          </p>
        )}
        <DialogFooter>
          <Button variant="outline" disabled={saving} onClick={onClose}>
            取消
          </Button>
          <Button disabled={disabled || isHandled || !choice || choice.disabled} busy={saving} onClick={confirm}>
            {saving ? '正在修改…' : '确认修改'}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

const explanations: Partial<Record<DefaultSettingKey, string>> = {
  captions: '特效字幕使用系统字幕排版；具体文案随当前原片生成。',
}

/** What the choice makes of a video. */
function Example({ category, choice }: { category: DefaultSettingKey; choice?: SettingChoice }): ReactNode {
  if (!choice) return null
  const { name, poster, video, description } = choice
  const { ungraded } = settingPictures
  return (
    <>
      {category === 'grade' && ungraded ? (
        <div className="beside">
          <Graded src={ungraded} name="原图" />
          <Graded src={poster} name={name} />
        </div>
      ) : video ? (
        // biome-ignore lint/a11y/useMediaCaption: an example of a look, not of what is said
        <video src={video} poster={poster} aria-label={`${name}示例`} controls playsInline preload="none" />
      ) : poster ? (
        <LazyPicture src={poster} alt={name} ratio="9 / 16" />
      ) : (
        <h3>{name}</h3>
      )}
      <p className="small quiet">{description || explanations[category] || '模板示例，实际效果随原片与文案生成。'}</p>
    </>
  )
}

const Graded = ({ src, name }: { src?: string; name: string }) => (
  <figure>
    <LazyPicture src={src} alt={name} ratio="9 / 16" />
    <figcaption className="small">{name}</figcaption>
  </figure>
)
