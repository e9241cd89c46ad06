/*
 * Shows the account's default settings as cards and lets the user change one or reset them all.
 * Each change takes two steps: `change` saves the default to the account, then `apply` lays the
 * returned settings over the open video. The two fail separately, so a default can be saved
 * although this video could not take it. An effect also fills a video in automatic mode with the
 * defaults as soon as both are loaded.
 */
import { RotateCcw, SlidersHorizontal } from 'lucide-react'
import { useEffect, useState } from 'react'
import {
  DEFAULT_SETTING_KEYS,
  DEFAULT_SETTING_LABELS,
  type DefaultSettingKey,
  type DefaultSettings,
} from '#common/creation/default-settings.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { Drawing } from '#ui/kit/drawings/index.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, ConfirmDialog, Spinner, Tool } from '#ui/kit/parts/index.ts'
import { applyCoverDefaults, applyEffectDefaults } from '../model/default-settings.ts'
import type { WorkflowState } from '../model/workflow/state.ts'
import { useWorkflow } from '../workspace/workflow.tsx'
import { AdjustDialog } from './adjust-dialog.tsx'
import { adjustedValue, automaticSettings, orderedState, settingCard, withOrderedSound } from './cards.ts'
import { settingPictures } from './pictures.ts'
import { SettingPicture } from './setting-picture.tsx'
import { useDefaultSettings } from './use-default-settings.ts'
import { SOUND_NEEDED, WayToSound } from './way-to-sound.tsx'
import './settings.css'

/** "全自动配置": the account's default settings, with buttons to change them. */
export function AutoConfigPanel({ disabled = false }: { disabled?: boolean }) {
  const { data, error, isFetching, refetch, saving, change } = useDefaultSettings()
  const { state, hydrated, applyDefaults } = useWorkflow()
  // One state for both dialogs, so at most one is open: a setting's key opens its adjustment,
  // `reset` the confirmation, null neither.
  const [asked, setAsked] = useState<DefaultSettingKey | 'reset' | null>(null)
  const close = () => setAsked(null)

  // Runs again on every change of the state, including the one it causes. `automaticSettings`
  // returns null once `automaticDefaultsApplied` is set, and that ends the cycle. It also returns
  // null for modes other than `auto`, while effects are pending, and while a default is invalid.
  useEffect(() => {
    const patch = data && hydrated && !disabled && automaticSettings(state, data)
    if (patch) applyDefaults(patch)
  }, [data, hydrated, disabled, state, applyDefaults])

  /** Applies a saved default to this video. It may not fit, but stays saved. */
  const apply = (patch: () => Partial<WorkflowState>) => {
    // The patch is passed as a function so that it is computed inside this `try`: computing it can
    // already throw for an invalid default. The error ends here as a toast, and the caller goes on
    // to close its dialog.
    try {
      applyDefaults(patch())
    } catch (failure) {
      toast.error(cleanBridgeError(failure, '修改失败，请重试'))
    }
  }
  async function reset() {
    try {
      // Called without a key, it resets all the defaults instead of saving one. If it fails,
      // nothing is applied and the confirmation stays open.
      const settings = await change()
      apply(() => ({ ...applyEffectDefaults(settings), ...applyCoverDefaults(settings) }))
      close()
    } catch (failure) {
      toast.error(cleanBridgeError(failure, '恢复失败'))
    }
  }

  return (
    <section className="sheet stack auto-config" aria-labelledby="auto-config">
      <h2 id="auto-config">全自动配置</h2>
      {data ? (
        <>
          <ul>
            {DEFAULT_SETTING_KEYS.map(key => (
              <Card key={key} data={data} category={key} disabled={disabled || saving} onAdjust={() => setAsked(key)} />
            ))}
          </ul>
          <Button variant="outline" size="sm" disabled={disabled || saving} onClick={() => setAsked('reset')}>
            <RotateCcw className="icon" />
            恢复系统默认
          </Button>
        </>
      ) : isFetching ? (
        <Loading />
      ) : (
        <Unavailable reason={error && cleanBridgeError(error, '')} onReload={() => void refetch()} />
      )}
      {data && asked && asked !== 'reset' && (
        <AdjustDialog
          data={data}
          disabled={disabled}
          saving={saving}
          category={asked}
          onConfirm={async adjustment => {
            // Not caught here on purpose of the dialog: a rejection goes back to its `confirm`,
            // which shows the cause and stays open.
            const settings = await change(adjustment.key, adjustedValue(adjustment))
            // Only `cover` leads to the cover defaults. Any other key applies the whole set of
            // effect defaults, not just the changed one, so a new `music` also brings the saved
            // `captions` into this video.
            apply(() => (adjustment.key === 'cover' ? applyCoverDefaults : applyEffectDefaults)(settings))
          }}
          onClose={close}
        />
      )}
      <ConfirmDialog
        open={asked === 'reset'}
        title="恢复系统默认？"
        text="清除个人默认值，改用当前系统设置。已提交任务和已生成作品保留。"
        confirmLabel="恢复系统默认"
        busy={saving}
        onConfirm={reset}
        onCancel={close}
      />
    </section>
  )
}

/** A skeleton of the cards, to avoid layout shifts. */
const Loading = () => (
  <>
    <ul aria-hidden="true">
      {DEFAULT_SETTING_KEYS.map(key => (
        <li key={key}>
          <SettingPicture category={key} alt="" />
          <div>
            <h3>{DEFAULT_SETTING_LABELS[key]}</h3>
            <span className="skeleton" />
          </div>
        </li>
      ))}
    </ul>
    <p className="beside quiet waiting" role="status">
      <Spinner />
      正在加载默认设置…
    </p>
  </>
)

/**
 * `reason` is null when there was no error, and then neither text nor button appears. An empty
 * string still counts as an error: the button is shown, with an empty paragraph above it.
 */
const Unavailable = ({ reason, onReload }: { reason: string | null; onReload(): void }) => (
  <div className="face" role="status">
    <Drawing name="failed" />
    <h3>默认设置暂不可用</h3>
    {reason !== null && (
      <>
        <p>{reason}</p>
        <Button variant="secondary" onClick={onReload}>
          重新加载
        </Button>
      </>
    )}
  </div>
)

type CardProps = { data: DefaultSettings; category: DefaultSettingKey; disabled: boolean; onAdjust(): void }

/**
 * The order matters: `orderedState` first brings the video up to the defaults shown now, and
 * `withOrderedSound` then works from that state. Only the sound card is adjusted this way, because
 * a project can mute its sound while the account's default leaves it on; the other cards show the
 * saved defaults. With neither `automaticDefaultsApplied` nor `sourceMuted` set, the sound card
 * shows the saved default too.
 */
function Card({ data, category, disabled, onAdjust }: CardProps) {
  const state = orderedState(useWorkflow().state, data)
  const isSound = category === 'sound'
  const shown = isSound ? withOrderedSound(data, state) : data
  const { label, text, poster, issue } = settingCard(shown, category, settingPictures)
  // A muted source alone brings up `WayToSound`; the warning is added only if a packaging template
  // is set as well, since a template needs the sound.
  const isSwitchedOff = isSound && state.sourceMuted
  return (
    <li>
      <SettingPicture category={category} src={poster} alt={`${label}预览：${text}`} />
      <div>
        <h3>{label}</h3>
        <p className="quiet">{text}</p>
        {issue && (
          <p className="small trouble" role="alert">
            {issue}
          </p>
        )}
        {isSwitchedOff && state.packagingTemplate && (
          <p className="small trouble" role="alert">
            {SOUND_NEEDED}
          </p>
        )}
        {isSwitchedOff && <WayToSound />}
      </div>
      <Tool label={`调整${label}`} disabled={disabled} onClick={onAdjust}>
        <SlidersHorizontal className="icon" />
      </Tool>
    </li>
  )
}
