import { Link } from '@tanstack/react-router'
import { useState } from 'react'
import { usePackagingTemplates } from '#ui/creation/media/queries.ts'
import { videoButtonLabel } from '#ui/creation/model/workflow/effects.ts'
import { sourceVideoArtifact } from '#ui/creation/model/workflow/state.ts'
import { useCloudGeneration } from '#ui/creation/orders/use-generation.ts'
import { WorkflowPage, WorkflowPageHeader } from '#ui/creation/pieces/index.ts'
import { AutoConfigPanel } from '#ui/creation/settings/auto-config-panel.tsx'
import { useDefaultSettings } from '#ui/creation/settings/use-default-settings.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, ConfirmDialog, Failure, StepFooter } from '#ui/kit/parts/index.ts'
import { WayToSource } from '../way-to-source.tsx'
import { EffectCard } from './effect-card.tsx'
import { EffectPickerDialog, type EffectPickerType } from './effect-picker-dialog.tsx'
import { EffectsPreview } from './effects-preview.tsx'
import { EffectsTabs } from './effects-tabs.tsx'
import { ModeSwitch } from './mode-switch.tsx'
import { activeTab, canChangeMusic, canGenerate, isCustomStyleGone, isSourceExpired } from './rules.ts'
import { useCustomStyles } from './style/custom-styles.ts'
import { PackagingTemplateCard } from './templates/packaging-template-card.tsx'
import './effects.css'

const EXPIRED = '原片已过期，请重新创建项目并上传原片。'
const NEXT = '下一步：标题与封面'

/** "特效包装": what is laid over the video, and having it made. Nothing that is open here outlasts its project. */
export const EffectsPage = () => <Effects key={useWorkflow().state.projectId} />

function Effects() {
  const { state, update } = useWorkflow()
  const { generate, remix, pendingOriginal, busy } = useCloudGeneration('effects')
  const defaults = useDefaultSettings()
  const catalog = usePackagingTemplates()
  const customStyles = useCustomStyles()
  const [picker, setPicker] = useState<EffectPickerType>()
  const [asking, setAsking] = useState(false)
  const [awaiting, setAwaiting] = useState(false)

  const { effectsMode: mode, artifacts, videoStale } = state
  const source = sourceVideoArtifact(state)
  const around = {
    pendingOriginal,
    customStyles,
    templates: catalog.items,
    defaults: awaiting ? undefined : defaults.data,
  }
  const tab = activeTab(state)
  const ready = canGenerate(state, around)
  const isDone = artifacts.video !== undefined && !videoStale && !busy

  function press() {
    // It may have run out while the screen stood open.
    if (isSourceExpired(state)) toast.error(EXPIRED)
    else if (artifacts.cover || state.title) setAsking(true)
    else void generate()
  }
  function reason() {
    if (isSourceExpired(state))
      return (
        <span className="trouble" role="alert">
          {EXPIRED}
        </span>
      )
    if (!source) return '请先确认当前项目的视频原片'
    if (isDone || busy) return undefined
    if (ready) return '请先生成成片'
    if (mode === 'custom') return `请先调整“${state.packagingTemplate ? '网感包装模板' : '风格包装'}”`
    return awaiting || defaults.isPending ? '正在加载默认设置…' : '请先检查全自动配置，或改用“自定义”'
  }

  return (
    <WorkflowPage spacious>
      <WorkflowPageHeader
        title="特效包装"
        action={<ModeSwitch busy={busy} reloadDefaults={defaults.refetch} onAwaiting={setAwaiting} />}
      />
      <div className="effects-step">
        {mode === 'auto' ? (
          <AutoConfigPanel disabled={busy} />
        ) : (
          <div className="sheet effects-settings">
            <EffectsTabs
              mode={mode}
              active={tab}
              packaging={state.packagingTemplate !== ''}
              onChange={effectsTab => update({ effectsTab })}
            />
            <div key={tab} id="effects-tab-panel" role="tabpanel" aria-labelledby={`effects-tab-${tab}`}>
              {tab === 'packaging' ? (
                <PackagingTemplateCard {...catalog} disabled={busy} />
              ) : (
                <EffectCard type={tab} picker={setPicker} customStyles={customStyles.items} disabled={busy} />
              )}
            </div>
            {isCustomStyleGone(state, around) && <Failure title="所选自定义风格已不可用，请重新选择或关闭风格包装。" />}
          </div>
        )}
        <EffectsPreview>
          {artifacts.video && mode === 'custom' && (
            <div className="beside">
              {canChangeMusic(state) && (
                <Button variant="outline" size="sm" disabled={busy} onClick={() => void remix()}>
                  更换 BGM
                </Button>
              )}
              <Button
                variant={videoStale ? 'secondary' : 'outline'}
                size="sm"
                disabled={busy || !ready}
                onClick={press}
              >
                {videoButtonLabel(state)}
              </Button>
            </div>
          )}
        </EffectsPreview>
      </div>
      <StepFooter reason={reason()}>
        <Button
          size="lg"
          variant={pendingOriginal ? 'default' : mode === 'custom' ? 'outline' : isDone ? 'secondary' : 'default'}
          className={mode === 'custom' && !isDone && !pendingOriginal ? 'effects-due' : undefined}
          busy={busy}
          disabled={!ready}
          onClick={press}
        >
          {busy ? '正在剪辑…' : pendingOriginal ? '查询本次结果' : videoButtonLabel(state)}
        </Button>
        <Button size="lg" variant={pendingOriginal ? 'outline' : 'default'} asChild={isDone} disabled={!isDone}>
          {isDone ? <Link to="/cover">{NEXT}</Link> : NEXT}
        </Button>
        {!source && <WayToSource />}
      </StepFooter>

      <ConfirmDialog
        open={asking}
        title="提示"
        text="新成片生成成功后会替换当前成片并清除旧标题封面；生成失败时保留原结果。是否继续？"
        confirmLabel="确定"
        busy={busy}
        onCancel={() => setAsking(false)}
        onConfirm={() => {
          setAsking(false)
          void generate()
        }}
      />
      <EffectPickerDialog
        type={picker}
        customStyles={customStyles.items}
        customStylesStatus={customStyles.status}
        onClose={() => setPicker(undefined)}
      />
    </WorkflowPage>
  )
}
