/*
 * Switches picture-in-picture on for the video and edits which materials cover which segments of
 * its speech. The card reads the saved configuration from the workflow; the editor gets one from
 * an analysis, changes it as a working copy and writes it back on saving. Style packaging and
 * picture-in-picture exclude each other, so switching on over a style asks first. pipReplacesStyle
 * marks such a switch as long as no bindings are saved, and leaving before that takes it back
 * through withoutPip.
 */
import { PictureInPicture2, Plus } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { LibraryAsset } from '#common/creation/media.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { useCloudAssets } from '#ui/creation/media/queries.ts'
import { withoutPip } from '#ui/creation/model/workflow/effects.ts'
import { type PipBinding, type PipConfig, sourceVideoArtifact } from '#ui/creation/model/workflow/state.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  Checkbox,
  ConfirmDialog,
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  EmptyFace,
  FailedFace,
  Progress,
} from '#ui/kit/parts/index.ts'
import { AssetPreview, EffectChoiceCard, EffectSwitchRow } from '../../effect-choice.tsx'
import { MaterialDialog, PipAssetThumb } from './material-dialog.tsx'
import {
  ANALYSING,
  type Analysis,
  analyseTimeline,
  isBound,
  savedConfig,
  usableConfig,
  withoutMaterial,
} from './pip.ts'
import './pip.css'

const TITLE = '手动画中画'

/**
 * The tab "手动画中画". The editor is rendered outside both layouts, so that deleting the last bound material doesn't close
 * it.
 */
export function PipCard({ disabled }: { disabled: boolean }) {
  const { state, read, update } = useWorkflow()
  const [asking, setAsking] = useState(false)
  const [editing, setEditing] = useState(false)
  // Without a saved configuration the list is empty, and `first` then decides between the filled
  // card and the empty layout.
  const bindings = savedConfig(state)?.bindings ?? []
  const [first] = bindings
  const isWanted = state.pip && !disabled
  const lacksMaterial = isWanted && !first
  // Opens the editor when picture-in-picture is on with nothing bound, unless the workflow holds a
  // usable configuration. The effect hangs on the flag and not on the state, so closing the editor
  // or an unrelated change doesn't open it again.
  useEffect(() => {
    if (lacksMaterial && !usableConfig(read())) setEditing(true)
  }, [lacksMaterial, read])

  // Nothing happens on mounting; the returned cleanup does the work. It calls read at that moment,
  // because a state captured by the closure would be out of date by then.
  useEffect(
    () => () => {
      // The page was left with the editor open.
      if (read().pipReplacesStyle) update(withoutPip(read()))
    },
    [read, update],
  )

  // Over an active style, switching on only opens the question, and the workflow stays as it is
  // until the user confirms.
  function toggle(on: boolean) {
    if (on && state.styleEnabled) setAsking(true)
    else update(on ? { pip: true } : withoutPip(state))
  }
  const edit = () => setEditing(true)
  return (
    <>
      {first ? (
        <EffectChoiceCard
          title={TITLE}
          name={first.name || '已配置画中画'}
          description={`已绑定 ${bindings.length} 个素材，可进入弹窗调整时间轴与素材。`}
          note="显示当前绑定素材；最终位置与时长按已保存的时间轴配置生成。"
          cover={<AssetPreview id={first.asset_id} name={first.name} video />}
          enabled={state.pip}
          disabled={disabled}
          onToggle={toggle}
          onRemove={() => update({ pip: false, pipConfig: undefined })}
          chooseLabel="编辑画中画"
          onChoose={edit}
        />
      ) : (
        <section className="pip-empty" aria-label="手动画中画配置">
          <header className="beside">
            <div>
              <h2>{TITLE}</h2>
              <p className="quiet">选择补充素材，并绑定当前原片的时间轴。</p>
            </div>
            <EffectSwitchRow label={TITLE} checked={state.pip} disabled={disabled} onCheckedChange={toggle} />
          </header>
          <div className="face">
            <PictureInPicture2 className="icon" />
            <h3>尚未配置素材</h3>
            <p>使用现有素材与时间轴编辑器完成配置。</p>
            <Button variant="secondary" size="sm" disabled={disabled} onClick={isWanted ? edit : () => toggle(true)}>
              {isWanted ? '编辑画中画' : '配置画中画'}
            </Button>
          </div>
        </section>
      )}
      {editing && !disabled && <PipTimelineEditor onClose={() => setEditing(false)} />}
      <ConfirmDialog
        open={asking}
        title="切换画中画"
        text="风格包装和手动画中画只能选择一个，开启画中画会关闭风格包装，是否继续？"
        confirmLabel="继续"
        onCancel={() => setAsking(false)}
        onConfirm={() => {
          // Marked as replacing the style only if nothing is bound yet. With saved bindings there
          // is no editor to finish first, so the switch stands at once.
          update({ pip: true, styleEnabled: false, pipReplacesStyle: !first })
          setAsking(false)
        }}
      />
    </>
  )
}

const SELECT_FIRST = '请先选择时间轴'

/** Analyses the source video while the editor is mounted. */
function useAnalysis(onBegin: () => void) {
  const { state, read, update, acquireTextTask } = useWorkflow()
  // Begins as running, so that the first render shows progress before the effect has started the
  // analysis.
  const [analysis, show] = useState<Analysis>({ running: true, status: '' })
  // Each attempt is a new object and the effect compares by identity, so two retries in a row
  // start two runs although both hold the same value.
  const [attempt, setAttempt] = useState({ anew: false })
  const sourceId = sourceVideoArtifact(state)?.id
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another source or attempt restarts it
  useEffect(() => {
    // A run has its own signal, aborted by the cleanup when the source or the attempt changes or
    // the editor closes.
    const run = new AbortController()
    // Lets the editor clear its selection, whose indexes belong to the segments of the previous
    // result.
    onBegin()
    void analyseTimeline({ ...cloudApi, workflow: { read, update, acquireTextTask }, show }, attempt.anew, run.signal)
    return () => run.abort()
  }, [sourceId, attempt])
  return {
    ...analysis,
    retry: () => setAttempt({ anew: true }),
    // Runs the effect again with the same flag as on mounting, where retry demands a new analysis.
    waitOn: () => setAttempt({ anew: false }),
    // Changes the configuration on show and leaves the rest of the analysis alone. While there is
    // no configuration, nothing is changed.
    edit: (change: (config: PipConfig) => PipConfig) =>
      show(now => ({ ...now, config: now.config && change(now.config) })),
  }
}

/** Binds materials to segments of the speech. The bindings are a working copy until they are confirmed. */
function PipTimelineEditor({ onClose }: { onClose(): void }) {
  const { state, update } = useWorkflow()
  // Indexes into config.segments that are ticked but not yet bound.
  const [selected, setSelected] = useState<readonly number[]>([])
  const [choosing, setChoosing] = useState(false)
  const { running, status, config, late, retry, waitOn, edit } = useAnalysis(() => setSelected([]))
  // An accidental click outside the dialog must not discard the bindings.
  const isUnsaved = Boolean(config?.bindings.length) && config !== state.pipConfig

  // Refuses to close while the analysis is running. Otherwise unsaved edits are dropped, and
  // picture-in-picture is switched off again if it had replaced the style or has no saved
  // configuration to work with.
  function leave() {
    if (running) return
    if (state.pipReplacesStyle || !savedConfig(state)) update(withoutPip(state))
    onClose()
  }
  // All selected segments share one new binding: with 0 and 2 ticked, it holds [0, 2]. Clearing
  // the selection afterwards keeps them from going into a second one.
  function bind({ id, name }: LibraryAsset) {
    edit(now => ({ ...now, bindings: [...now.bindings, { asset_id: id, name, segments: selected }] }))
    toast.success(`已为 ${selected.length} 个时间轴绑定素材`)
    setSelected([])
    setChoosing(false)
  }
  // The asset is gone from the cloud, so it has to leave the working copy and the saved
  // configuration alike. Dropped from the copy alone, it would still be referred to by the saved
  // one if the editor were left without saving.
  function forget(assetId: string) {
    edit(now => withoutMaterial(now, assetId))
    update(now => ({ ...now, pipConfig: now.pipConfig && withoutMaterial(now.pipConfig, assetId) }))
  }
  function save() {
    if (!config?.bindings.length) return void toast.info('请至少选择一个素材并绑定时间轴')
    // Clearing pipReplacesStyle makes the switch final; otherwise leaving the page would still
    // undo it.
    update({ pipConfig: config, pipReplacesStyle: undefined })
    onClose()
    toast.success('画中画配置已保存')
  }

  return (
    <Dialog open onOpenChange={leave}>
      <DialogContent className="pip-editor" aria-describedby={undefined} closeDisabled={running} holdsWork={isUnsaved}>
        <DialogHeader>
          <DialogTitle>手动插入画中画</DialogTitle>
        </DialogHeader>
        {running && (
          <div className="face">
            <Progress label={ANALYSING} />
            <p role="status">{status || ANALYSING}</p>
          </div>
        )}
        {!running && !config && (
          <div className="pip-failed">
            {late ? <EmptyFace title={status} /> : <FailedFace title={status} />}
            <div className="beside">
              {late && (
                <Button variant="secondary" onClick={waitOn}>
                  继续等待
                </Button>
              )}
              <Button variant={late ? 'ghost' : 'secondary'} onClick={retry}>
                重新分析
              </Button>
            </div>
          </div>
        )}
        {config && (
          <div className="pip-columns">
            <Segments config={config} selected={selected} onSelect={setSelected} />
            <Bindings
              bindings={config.bindings}
              onAdd={() => (selected.length > 0 ? setChoosing(true) : toast.info(SELECT_FIRST))}
              onRemove={gone => edit(now => ({ ...now, bindings: now.bindings.filter(each => each !== gone) }))}
            />
          </div>
        )}
        <DialogFooter>
          <Button disabled={!config} onClick={save}>
            确认
          </Button>
        </DialogFooter>
        {choosing && config && (
          <MaterialDialog
            isLinked={id => isBound(config, id) || isBound(state.pipConfig, id)}
            onChoose={bind}
            onDeleted={forget}
            onClose={() => setChoosing(false)}
          />
        )}
      </DialogContent>
    </Dialog>
  )
}

type SegmentsProps = { config: PipConfig; selected: readonly number[]; onSelect(selected: readonly number[]): void }

const Segments = ({ config, selected, onSelect }: SegmentsProps) => (
  <section>
    <header className="beside">
      <h3>时间轴划分</h3>
      <span className="small quiet">(注意:可选一个,或多个时间轴)</span>
    </header>
    <DialogBody>
      {config.segments.map(({ start, end, text }, index) => {
        // A bound segment is ticked and locked until its binding is removed. This keeps the
        // bindings free of shared segments, which is why their joined indexes can serve as keys in
        // the list beside.
        const bound = config.bindings.some(({ segments }) => segments.includes(index))
        return (
          <Checkbox
            // biome-ignore lint/suspicious/noArrayIndexKey: a segment has no id but its index
            key={index}
            className="row"
            label={
              <>
                <span className="small quiet">{`${start.toFixed(2)}s - ${end.toFixed(2)}s`}</span>
                <span>{text}</span>
              </>
            }
            checked={bound || selected.includes(index)}
            disabled={bound}
            onChange={on => onSelect(on ? [...selected, index] : selected.filter(each => each !== index))}
          />
        )
      })}
    </DialogBody>
  </section>
)

type BindingsProps = { bindings: readonly PipBinding[]; onAdd(): void; onRemove(binding: PipBinding): void }

function Bindings({ bindings, onAdd, onRemove }: BindingsProps) {
  // Both kinds are loaded, because a binding made here records id, name and segments but not the
  // kind of its material.
  const assets = [...useCloudAssets('pip_video').assets, ...useCloudAssets('pip_image').assets]
  return (
    <section>
      <header className="beside">
        <h3>选择素材</h3>
        <Button className="push" variant="secondary" size="sm" onClick={onAdd}>
          <Plus className="icon" />
          选择素材
        </Button>
      </header>
      <DialogBody>
        {bindings.length === 0 && <p className="pip-none">{SELECT_FIRST}</p>}
        {bindings.map(binding => {
          // Undefined while the lists are loading or if neither holds the id; the row then shows
          // the stored name without a thumbnail and can still be removed.
          const asset = assets.find(({ id }) => id === binding.asset_id)
          return (
            <div key={binding.segments.join()} className="beside pip-binding">
              {asset && <PipAssetThumb asset={asset} />}
              <div>
                <p className="cut">{binding.name}</p>
                <p className="small quiet">已绑定 {binding.segments.length} 个时间轴</p>
              </div>
              <Button
                variant="ghost"
                size="sm"
                aria-label={`移除${binding.name}绑定`}
                onClick={() => onRemove(binding)}
              >
                移除
              </Button>
            </div>
          )
        })}
      </DialogBody>
    </section>
  )
}
