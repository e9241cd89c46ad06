/*
 * Lets the user set the video's effects, order the film and go on to the cover. The settings live
 * in the workflow; a press on the order button may first ask for confirmation, then lays the
 * defaults in automatic mode and starts the generation. The mode switch reloads those defaults and
 * reports while it waits, which withholds them from the readiness check. The preview reads the
 * same workflow and generation hook, so it learns of a stale film or a failure without being told
 * by the page.
 */
import { Link } from '@tanstack/react-router'
import { type ReactNode, useRef, useState } from 'react'
import { usePackagingTemplates } from '#ui/creation/media/queries.ts'
import { videoButtonLabel } from '#ui/creation/model/workflow/effects.ts'
import { isMusicOutdated } from '#ui/creation/model/workflow/film-music.ts'
import { type EffectsTab, sourceVideoArtifact, type WorkflowState } from '#ui/creation/model/workflow/state.ts'
import { useCloudGeneration } from '#ui/creation/orders/use-generation.ts'
import {
  ArtifactPreviewPlayer,
  SegmentedButtons,
  useWork,
  WorkflowPage,
  WorkflowPageHeader,
} from '#ui/creation/pieces/index.ts'
import { AutoConfigPanel } from '#ui/creation/settings/auto-config-panel.tsx'
import { automaticSettings, orderedState } from '#ui/creation/settings/cards.ts'
import { useDefaultSettings } from '#ui/creation/settings/use-default-settings.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, ConfirmDialog, Failure, StepFooter, Tab, TabList, Tabs } from '#ui/kit/parts/index.ts'
import { FormerCopy } from '../former-copy.tsx'
import { WayToSource } from '../way-to-source.tsx'
import { EffectPickerDialog, type EffectPickerType } from './effect-picker-dialog.tsx'
import {
  activeTab,
  canChangeMusic,
  canGenerate,
  EFFECTS_TABS,
  isCustomStyleGone,
  isOpenUnderTemplate,
  isSourceExpired,
  keepsCover,
  layDefaults,
  replacedSettings,
} from './rules.ts'
import './effects.css'
import type { CustomStyle } from '#common/creation/templates.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { applyCoverDefaults, applyEffectDefaults } from '#ui/creation/model/default-settings.ts'
import { BgmCard } from '../music/bgm-card.tsx'
import { BigTextCard } from './big-text-card.tsx'
import { GradeCard } from './grade-card.tsx'
import { PackagingTemplateCard } from './packaging-template-card.tsx'
import { PipCard } from './pip/pip-card.tsx'
import { StyleCard } from './style/style-card.tsx'
import { useCustomStyles } from './style/styles.ts'

const EXPIRED = '原片已过期，请重新创建项目并上传原片。'
const NEXT = '下一步：标题与封面'

/** "特效包装": the video's effects, and its order. Remounted for every project, so that no open dialog outlasts one. */
export const EffectsPage = () => <Effects key={useWorkflow().state.projectId} />

function Effects() {
  // `state` is the snapshot of this render; `read()` is for handlers that must see what was
  // written since.
  const { state, read, update, applyDefaults } = useWorkflow()
  const { generate, remix, pendingOriginal, busy } = useCloudGeneration('effects')
  const defaults = useDefaultSettings()
  const catalog = usePackagingTemplates()
  const customStyles = useCustomStyles()
  // Undefined keeps the picker dialog closed; the cards set a type to open it.
  const [picker, setPicker] = useState<EffectPickerType>()
  const [asking, setAsking] = useState(false)
  // Set by `ModeSwitch` while it reloads the defaults.
  const [awaiting, setAwaiting] = useState(false)

  const { effectsMode: mode, artifacts, videoStale } = state
  const source = sourceVideoArtifact(state)
  // What the rules need besides the workflow. During a reload the defaults are left out, so that
  // an order isn't judged by the copy that is being replaced.
  const around = {
    pendingOriginal,
    customStyles,
    templates: catalog.items,
    defaults: awaiting ? undefined : defaults.data,
  }
  const tab = activeTab(state)
  // Judges the settings in the form in which `order()` would apply them. A pending original is
  // about settings already sent, so there the state is taken as it is.
  const ready = canGenerate(pendingOriginal ? state : orderedState(state, around.defaults), around)
  // Opens the way to the next step: a film exists, matches the settings and isn't being replaced.
  const isDone = artifacts.video !== undefined && !videoStale && !busy

  function order() {
    // "查询本次结果" is about the former settings.
    if (mode === 'auto' && !pendingOriginal) {
      // The defaults must be in the workflow before `generate()` is called. `videoStale` below is
      // still the value from before this call, so writing it back undoes a mark that applying the
      // defaults may set.
      applyDefaults(orderedState(read(), defaults.data))
      // The finished video stays usable: the order may be refused or fail.
      if (!videoStale) update({ videoStale })
    }
    // Not awaited: progress and failure come back through `busy` and `failure` of the generation
    // hook.
    void generate()
  }
  // Asks first if there is a cover or a title, because a new film clears them; otherwise orders at
  // once.
  function press() {
    // The source may have expired while the page was open.
    if (isSourceExpired(state)) toast.error(EXPIRED)
    else if (artifacts.cover || state.title) setAsking(true)
    else order()
  }
  function changeMusic() {
    // Music that already differs from the film's is mixed in straight away. Without a difference
    // there is nothing to mix, so the user is led to the music tab instead.
    if (isMusicOutdated(state)) return void remix()
    update({ effectsTab: 'bgm' })
    toast.info('请先更换音乐或调整音量')
  }
  // Explains in the footer why the user can't go on. The first case that applies wins, so the
  // order matters: an expired source is reported even beside a finished film, and a missing source
  // comes before any advice on settings.
  function reason() {
    if (isSourceExpired(state))
      return (
        <span className="trouble" role="alert">
          {EXPIRED}
        </span>
      )
    if (!source) return '请先确认当前项目的视频原片'
    // Nothing to explain: the next step is open, or the button already shows the work.
    if (isDone || busy) return undefined
    // From here on there is no current film. If the settings are complete, only the order is
    // lacking; the cases below are for incomplete ones.
    if (ready) return '请先生成成片'
    if (mode === 'custom') return `请先调整“${state.packagingTemplate ? '网感包装模板' : '风格包装'}”`
    // Automatic mode: either the defaults are still on their way, or they have arrived and aren't
    // enough.
    return awaiting || defaults.isPending ? '正在加载默认设置…' : '请先检查全自动配置，或改用“自定义”'
  }

  return (
    <WorkflowPage spacious>
      <WorkflowPageHeader
        title="特效包装"
        action={<ModeSwitch busy={busy} defaults={defaults} onAwaiting={setAwaiting} />}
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
                <Button
                  variant={isMusicOutdated(state) ? 'secondary' : 'outline'}
                  size="sm"
                  disabled={busy}
                  onClick={changeMusic}
                >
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
      <StepFooter
        reason={
          <>
            <FormerCopy />
            {reason()}
          </>
        }
      >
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
        {(!source || (isSourceExpired(state) && !artifacts.video)) && <WayToSource />}
      </StepFooter>

      <ConfirmDialog
        open={asking}
        title="提示"
        text="新成片生成成功后会替换当前成片并清除旧标题封面；生成失败时保留原结果。是否继续？"
        confirmLabel="确定"
        busy={busy}
        onCancel={() => setAsking(false)}
        onConfirm={() => {
          // Closed first, so that the question doesn't stay open over the running order.
          setAsking(false)
          order()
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

type ModeProps = {
  /** The video is being made. The mode is one of its settings: changing it would drop the paid job. */
  busy: boolean
  /**
   * The whole query, since the switch needs both the data already loaded and `refetch`.
   */
  defaults: ReturnType<typeof useDefaultSettings>
  /** Tells whether the defaults are loading: until then the workflow still has the manual settings. */
  onAwaiting(awaiting: boolean): void
}

/**
 * "全自动" reloads the account's defaults each time. "自定义" goes on with the present settings, or after a mere look at
 * "全自动" with those of the finished film, and with the cover that was chosen.
 */
function ModeSwitch({ busy, defaults, onAwaiting }: ModeProps) {
  const { state, read, update, applyDefaults } = useWorkflow()
  const { isStill } = useWork()
  // The number of the latest press, by which a late reply knows that it was overtaken. For
  // example, "全自动" makes it 1 and "自定义" then makes it 2; the reply for 1 no longer matches and is
  // dropped. A ref, because a run that is waiting must see the present number, not that of its
  // render.
  const newest = useRef(0)

  // Works in two rounds: it switches the mode and lays the defaults already known, then reloads
  // them and lays the fresh ones, unless something has changed meanwhile.
  async function automate() {
    const own = ++newest.current
    // Reads the workflow anew at each call, so that a later round builds on what the earlier one
    // wrote.
    const lay = (defaults: Partial<WorkflowState>) => applyDefaults(layDefaults(read(), defaults))
    // The mode goes first, so that `automaticSettings` below reads a state that is already
    // automatic.
    lay({ effectsMode: 'auto' })
    // `AutoConfigPanel` would apply the known defaults a moment later, which would pass for a choice of the user's.
    const known = defaults.data && automaticSettings(read(), defaults.data)
    if (known) lay(known)
    // Taken after the first round, so that its own changes don't count as the user's when
    // `keepsCover` gets this and the later state.
    const pressed = read()
    onAwaiting(true)
    const { data, error } = await defaults.refetch()
    // Applied even after the page has closed: otherwise "全自动" would be shown over the manual settings.
    if (own !== newest.current || read().projectId !== state.projectId || read().effectsMode !== 'auto') return
    // Only after the check above: an overtaken run must not end the waiting that a newer press
    // began. With two presses, the first reply returns early and the flag stays set until the
    // second.
    onAwaiting(false)
    try {
      // Only missing data counts as a failure; if there is data, it is used whatever `error` says.
      if (!data) throw error ?? new Error('默认设置暂不可用')
      // If the cover is to be kept, `false` is spread, which adds nothing, and only the effects'
      // defaults are laid.
      lay({ ...applyEffectDefaults(data), ...(!keepsCover(pressed, read()) && applyCoverDefaults(data)) })
    } catch (failure) {
      // A failure is reported only while `isStill()` holds, though the defaults themselves may be
      // laid later than that.
      if (isStill()) toast.error(cleanBridgeError(failure, '默认设置加载失败'))
    }
  }
  function customise() {
    // Makes a reload that is still under way drop its result, which would otherwise be laid over
    // the custom settings. That run then returns before clearing the waiting flag, so it is
    // cleared here.
    newest.current++
    onAwaiting(false)
    // `laidDefaults` stands last so that it ends up cleared whatever `replacedSettings` returns.
    update({ effectsMode: 'custom', ...replacedSettings(read()), laidDefaults: undefined })
  }
  return (
    <SegmentedButtons
      label="包装方式"
      items={['全自动', '自定义']}
      value={state.effectsMode === 'auto' ? '全自动' : '自定义'}
      disabled={busy}
      onChange={mode => (mode === '全自动' ? void automate() : customise())}
    />
  )
}

type TabsProps = {
  /**
   * In 'custom' the tabs are all but 'portrait'; in another mode only 'style' is left.
   */
  mode: WorkflowState['effectsMode']
  active: EffectsTab
  /** A packaging template is applied. */
  packaging: boolean
  onChange(tab: EffectsTab): void
}

/** The tabs of the effects; they control the panel "effects-tab-panel". */
const EffectsTabs = ({ mode, active, packaging, onChange }: TabsProps) => (
  <Tabs value={active} onValueChange={tab => onChange(tab as EffectsTab)}>
    <TabList aria-label="切换包装能力">
      {EFFECTS_TABS.filter(({ id }) => (mode === 'custom' ? id !== 'portrait' : id === 'style')).map(
        ({ id, label }) => (
          <Tab
            key={id}
            value={id}
            id={`effects-tab-${id}`}
            aria-controls="effects-tab-panel"
            disabled={packaging && !isOpenUnderTemplate(id)}
          >
            {label}
          </Tab>
        ),
      )}
    </TabList>
  </Tabs>
)

type CardProps = {
  type: EffectsTab
  /**
   * Only these two cards open a dialog of the page.
   */
  picker(type: 'grade' | 'style'): void
  customStyles: readonly CustomStyle[]
  disabled?: boolean
}

/** The card of one effect. */
function EffectCard({ type, picker, customStyles, disabled = false }: CardProps) {
  if (type === 'bgm') return <BgmCard disabled={disabled} />
  if (type === 'pip') return <PipCard disabled={disabled} />
  if (type === 'text') return <BigTextCard disabled={disabled} />
  if (type === 'grade') return <GradeCard disabled={disabled} onPick={() => picker('grade')} />
  // Also reached by any type not tested above; the page handles 'packaging' before it renders this
  // card.
  return <StyleCard customStyles={customStyles} disabled={disabled} onPick={() => picker('style')} />
}

/** What of the settings the finished video doesn't show yet, and how it gets there. */
function whatChanged(state: WorkflowState): string | undefined {
  // Comes first: if both the settings and the music have changed, only this message is shown.
  if (state.videoStale) return '包装设置已更改，生成后更新预览。'
  if (!canChangeMusic(state) || !isMusicOutdated(state)) return undefined
  // The button "更换 BGM" is shown only in custom mode, so in automatic mode the text points to a
  // new generation instead.
  return state.effectsMode === 'auto'
    ? '背景音乐已更改，重新生成后更新成片。'
    : '背景音乐已更改，点击“更换 BGM”后更新成片。'
}

/**
 * The finished video, or the source while there is none, and how the last run ended. `children` are the video's
 * buttons.
 */
function EffectsPreview({ children }: { children: ReactNode }) {
  const { state } = useWorkflow()
  const { busy, failure } = useCloudGeneration('effects')
  const { artifacts, videoStale } = state
  const { video } = artifacts
  // Without a film the source is shown under its own name; a stale film is called the last one, so
  // that it isn't taken for the present settings.
  const label = video ? (videoStale ? '上次成片' : '特效成片') : '数字人原片'
  return (
    <section className="sheet effects-preview" aria-label="预览">
      <h2>{label}</h2>
      <ArtifactPreviewPlayer label={label} artifact={video ?? sourceVideoArtifact(state)} roomy effectsChrome />
      {failure ? (
        <Failure title="本次生成失败：" cause={`${failure}。${video ? '上次成片已保留。' : ''}`} />
      ) : (
        video && (
          <p className="small quiet phrases" role="status">
            {busy ? '正在按当前设置生成，预览暂时保留上次成片。' : whatChanged(state)}
          </p>
        )
      )}
      {children}
    </section>
  )
}
