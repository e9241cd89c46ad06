/*
 * Shows the dialog in which materials are bound to spoken segments of the source video. A hook
 * runs the analysis and holds its result as a working copy in component state. Choosing segments,
 * then a material, adds a binding to that copy, and only confirming writes it to the workflow as
 * `pipConfig`. Deleting a material is the exception: it changes the copy and the saved
 * configuration together. Segments are known throughout by their index, so selection and bindings
 * make sense only for the timeline they were made on.
 */
import { Plus } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { LibraryAsset } from '#common/creation/media.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { useCloudAssets } from '#ui/creation/media/queries.ts'
import { type PipBinding, type PipConfig, sourceVideoArtifact } from '#ui/creation/model/workflow/state.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  Checkbox,
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  FailedFace,
  Progress,
} from '#ui/kit/parts/index.ts'
import { MaterialDialog } from './material-dialog.tsx'
import { isBound, withoutMaterial } from './materials.ts'
import { PipAssetThumb } from './pip-asset-thumb.tsx'
import { ANALYSING, type Analysis, analyseTimeline, savedConfig } from './timeline.ts'

/**
 * Serves both as the toast when a material is asked for with no segment selected and as the text
 * of the empty binding list.
 */
const SELECT_FIRST = '请先选择时间轴'

/** The analysis of the source video, for as long as its editor is there. */
function useAnalysis(onBegin: () => void) {
  const { state, read, update, acquireTextTask } = useWorkflow()
  // Starts as running, so the first render shows the progress and not the failure face, which
  // stands for "not running and no config".
  const [analysis, show] = useState<Analysis>({ running: true, status: '' })
  // Counts presses of retry. Each press changes the effect's dependency and so restarts it; any
  // count above 0 also makes the run skip the saved configuration and the remembered job.
  const [retries, setRetries] = useState(0)
  const sourceId = sourceVideoArtifact(state)?.id
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another source or the user begins it anew
  useEffect(() => {
    // Every run has its own controller. Aborting it on a change of source, a retry or unmount
    // releases the lock for text tasks at once and keeps a late answer from overwriting the state
    // of the next run.
    const run = new AbortController()
    // The selection holds indexes into the old segments, which could point at other sentences in a
    // new timeline.
    onBegin()
    void analyseTimeline({ ...cloudApi, workflow: { read, update, acquireTextTask }, show }, retries > 0, run.signal)
    return () => run.abort()
  }, [sourceId, retries])
  return {
    ...analysis,
    retry: () => setRetries(retries + 1),
    // Works on the latest state, so successive edits add up. Without a config, as during an
    // analysis, it changes nothing.
    edit: (change: (config: PipConfig) => PipConfig) =>
      show(now => ({ ...now, config: now.config && change(now.config) })),
  }
}

/** Binds materials to what is said. The bindings are a working copy until they are confirmed. */
export function PipTimelineEditor({ onClose }: { onClose(): void }) {
  const { state, update } = useWorkflow()
  const [selected, setSelected] = useState<readonly number[]>([])
  const [choosing, setChoosing] = useState(false)
  // The config may be the saved object itself. Each edit makes a new object, so comparing by
  // identity below is enough to tell changed bindings from saved ones.
  const { running, status, config, retry, edit } = useAnalysis(() => setSelected([]))
  // A press that misses the dialog must not cost the bindings.
  const isUnsaved = Boolean(config?.bindings.length) && config !== state.pipConfig

  // Closing is refused while the analysis runs. Without a configuration saved for the present
  // source, the effect is switched off again, as there would be nothing to insert. An expired
  // configuration still counts as saved here.
  function leave() {
    if (running) return
    if (!savedConfig(state)) update({ pip: false })
    onClose()
  }
  // All selected segments go into one binding: with 0 and 2 selected, one entry with `segments:
  // [0, 2]` is added. The selection must be emptied afterwards, or the next material would be
  // bound to the same segments as well.
  function bind({ id, name }: LibraryAsset) {
    edit(now => ({ ...now, bindings: [...now.bindings, { asset_id: id, name, segments: selected }] }))
    toast.success(`已为 ${selected.length} 个时间轴绑定素材`)
    setSelected([])
    setChoosing(false)
  }
  // The asset itself has been deleted, so its bindings also leave the saved configuration at once.
  // Otherwise closing without confirming would keep a reference to a material that no longer
  // exists.
  function forget(assetId: string) {
    edit(now => withoutMaterial(now, assetId))
    update(now => ({ ...now, pipConfig: now.pipConfig && withoutMaterial(now.pipConfig, assetId) }))
  }
  // An empty list of bindings is never saved; the dialog stays open with a hint instead.
  function save() {
    if (!config?.bindings.length) return void toast.info('请至少选择一个素材并绑定时间轴')
    update({ pipConfig: config })
    onClose()
    toast.success('画中画配置已保存')
  }

  // An analysis under way carries no config, so progress, failure and columns exclude each other.
  // On failure the status becomes the title of the face.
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
            <FailedFace title={status} />
            <Button variant="secondary" onClick={retry}>
              重新分析
            </Button>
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

/**
 * `selected` holds places in `config.segments`, and `onSelect` receives the whole new selection,
 * not the change.
 */
type SegmentsProps = { config: PipConfig; selected: readonly number[]; onSelect(selected: readonly number[]): void }

const Segments = ({ config, selected, onSelect }: SegmentsProps) => (
  <section>
    <header className="beside">
      <h3>时间轴划分</h3>
      <span className="small quiet">(注意:可选一个,或多个时间轴)</span>
    </header>
    <DialogBody>
      {config.segments.map(({ start, end, text }, index) => {
        // A bound segment stays ticked and can't be changed, so it can't enter a second binding.
        // Removing its binding frees it.
        const bound = config.bindings.some(({ segments }) => segments.includes(index))
        return (
          <Checkbox
            // biome-ignore lint/suspicious/noArrayIndexKey: a segment is known by its place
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

/**
 * `onRemove` gets the very object from `bindings`, as the editor finds the one to drop by
 * identity.
 */
type BindingsProps = { bindings: readonly PipBinding[]; onAdd(): void; onRemove(binding: PipBinding): void }

function Bindings({ bindings, onAdd, onRemove }: BindingsProps) {
  // A binding records the id and name of its asset but not its kind, so both lists are searched.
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
          // Nothing is found while the lists lack the asset. The row then goes without a picture
          // but keeps its name and its button, which come from the binding.
          const asset = assets.find(({ id }) => id === binding.asset_id)
          // One asset may be bound several times, so its id would not be unique. The segments are,
          // since each belongs to one binding: `[0, 2]` gives the key "0,2".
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
