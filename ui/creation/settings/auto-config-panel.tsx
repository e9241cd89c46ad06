import { RotateCcw, SlidersHorizontal } from 'lucide-react'
import { useEffect, useState } from 'react'
import {
  DEFAULT_SETTING_KEYS,
  type DefaultSettingKey,
  type DefaultSettings,
} from '#common/creation/default-settings.ts'
import { toast } from '#ui/frame/notices/toasts.ts'
import { Button, ConfirmDialog, LazyPicture, Tool } from '#ui/frame/parts/index.ts'
import { cleanBridgeError } from '../model/requests/failures.ts'
import { applyCoverDefaults, applyEffectDefaults } from '../model/settings/apply.ts'
import type { WorkflowState } from '../model/workflow/state.ts'
import { useWorkflow } from '../workspace/workflow.tsx'
import { AdjustDialog } from './adjust-dialog.tsx'
import { adjustedValue, automaticSettings, settingCard } from './cards.ts'
import { defaultSettingIcons } from './icons.ts'
import { settingPictures } from './pictures.ts'
import { useDefaultSettings } from './use-default-settings.ts'
import './settings.css'

/** "全自动配置": what a video gets without asking, with the way to change it. */
export function AutoConfigPanel({ disabled = false }: { disabled?: boolean }) {
  const { data, error, isPending, refetch, saving, change } = useDefaultSettings()
  const { state, hydrated, applyDefaults } = useWorkflow()
  const [asked, setAsked] = useState<DefaultSettingKey | 'reset' | null>(null)
  const close = () => setAsked(null)

  useEffect(() => {
    const patch = data && hydrated && !disabled && automaticSettings(state, data)
    if (patch) applyDefaults(patch)
  }, [data, hydrated, disabled, state, applyDefaults])

  /** The default is changed by now, whether or not this video can have it. */
  const apply = (patchOf: (settings: DefaultSettings) => Partial<WorkflowState>, settings: DefaultSettings) => {
    try {
      applyDefaults(patchOf(settings))
    } catch (failure) {
      toast.error(cleanBridgeError(failure, '修改失败，请重试'))
    }
  }
  async function reset() {
    try {
      const settings = await change()
      apply(() => ({ ...applyEffectDefaults(settings), ...applyCoverDefaults(settings) }), settings)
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
              <Card
                key={key}
                {...{ data, category: key }}
                disabled={disabled || saving}
                onAdjust={() => setAsked(key)}
              />
            ))}
          </ul>
          <Button variant="outline" size="sm" disabled={disabled || saving} onClick={() => setAsked('reset')}>
            <RotateCcw className="icon" />
            恢复系统默认
          </Button>
        </>
      ) : (
        <div role="status" className="stack">
          <p className="quiet">{isPending && !error ? '正在加载默认设置…' : '默认设置暂不可用'}</p>
          {error && (
            <>
              <p>{cleanBridgeError(error, '')}</p>
              <Button variant="secondary" size="sm" onClick={() => refetch()}>
                重新加载
              </Button>
            </>
          )}
        </div>
      )}
      {data && asked && asked !== 'reset' && (
        <AdjustDialog
          {...{ data, disabled, saving }}
          category={asked}
          onConfirm={async adjustment => {
            const settings = await change(adjustment.key, adjustedValue(adjustment))
            apply(adjustment.key === 'cover' ? applyCoverDefaults : applyEffectDefaults, settings)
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

type CardProps = { data: DefaultSettings; category: DefaultSettingKey; disabled: boolean; onAdjust(): void }

function Card({ data, category, disabled, onAdjust }: CardProps) {
  const { label, text, poster, issue } = settingCard(data, category, settingPictures)
  const Icon = defaultSettingIcons[category]
  return (
    <li>
      {poster ? (
        <LazyPicture src={poster} alt={`${label}预览：${text}`} />
      ) : (
        <span className="picture">
          <Icon className="icon" aria-hidden="true" />
        </span>
      )}
      <div>
        <h3>{label}</h3>
        <p className="quiet">{text}</p>
        {issue && (
          <p className="small trouble" role="alert">
            {issue}
          </p>
        )}
      </div>
      <Tool label={`调整${label}`} disabled={disabled} onClick={onAdjust}>
        <SlidersHorizontal className="icon" />
      </Tool>
    </li>
  )
}
