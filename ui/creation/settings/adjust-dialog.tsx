import { useState } from 'react'
import {
  DEFAULT_SETTING_LABELS,
  type DefaultSettingKey,
  type DefaultSettings,
} from '#common/creation/default-settings.ts'
import { cleanBridgeError } from '#common/failure.ts'
import {
  Button,
  Choices,
  classes,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  Field,
  LazyPicture,
  Slider,
} from '#ui/kit/parts/index.ts'
import { isTemplateHandledSetting, optionsWithPictures, type SettingChoice } from '../model/settings/choices.ts'
import { type Adjustment, beginAdjustment } from './cards.ts'
import { settingPictures } from './pictures.ts'
import { SettingPicture } from './setting-picture.tsx'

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
  const hasPictures = options.some(({ poster }) => poster)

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
      <DialogContent
        className={classes('adjust', hasPictures && 'pictured', options.length <= 2 && 'few')}
        onOpenAutoFocus={focusChosen}
      >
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
                    {hasPictures && <SettingPicture category={category} src={poster} alt="" />}
                    {name}
                  </>
                ),
                disabled: unusable,
              }))}
              onChange={place => setAdjustment({ ...adjustment, value: options[Number(place)]?.value ?? null })}
            />
          </div>
          <aside className="stack">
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

/** Begins at what applies now, which may stand far down the list. */
function focusChosen(event: Event) {
  const chosen = event.target instanceof Element && event.target.querySelector('[aria-pressed="true"]:enabled')
  if (!(chosen instanceof HTMLElement)) return
  event.preventDefault()
  chosen.focus()
}

/** What the choice makes of a video. */
function Example({ category, choice }: { category: DefaultSettingKey; choice: SettingChoice }) {
  const { name, poster, video } = choice
  const { ungraded } = settingPictures
  if (category === 'grade' && ungraded)
    return (
      <div className="beside">
        <Graded src={ungraded} name="原图" />
        <Graded src={poster} name={name} />
      </div>
    )
  if (video)
    // biome-ignore lint/a11y/useMediaCaption: an example of a look, not of what is said
    return <video src={video} poster={poster} aria-label={`${name}示例`} controls playsInline preload="metadata" />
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
