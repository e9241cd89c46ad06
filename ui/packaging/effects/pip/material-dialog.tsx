/*
 * Lets the user upload, pick and delete the clips and pictures that can be laid over a video. The
 * kind set by the tabs decides which list is loaded and which limits a file must meet. A file
 * picked or dropped goes from Intake to take, which checks it, uploads it, reloads the list and
 * marks the new entry; confirm hands the marked asset to the caller. Deletion has its own dialog
 * and reports the id back, so that the caller can drop its bindings.
 */
import { Trash2, Upload } from 'lucide-react'
import { type ChangeEvent, useRef, useState } from 'react'
import type { LibraryAsset } from '#common/creation/media.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { BrandImageFileInput } from '#ui/creation/media/brand-image-file-input.tsx'
import { useCloudAssets } from '#ui/creation/media/queries.ts'
import { AssetDeleteDialog, DropPlace, useWork } from '#ui/creation/pieces/index.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  ChoiceDialog,
  Failure,
  LoadingFace,
  onEnter,
  Spinner,
  Tab,
  TabList,
  Tabs,
  Tool,
} from '#ui/kit/parts/index.ts'
import { VideoPlayer } from '#ui/kit/parts/player/index.ts'
import { useMediaLink } from '../../effect-choice.tsx'
import { type MaterialKind, materialKinds, materialTrouble } from './pip.ts'

type Props = {
  /**
   * Takes undefined because it is also asked while no asset is up for deletion.
   */
  isLinked(assetId: string | undefined): boolean
  onChoose(asset: LibraryAsset): void
  onDeleted(assetId: string): void
  onClose(): void
}

/** The user's clips and pictures, one of which is bound to the selected segments. */
export function MaterialDialog({ isLinked, onChoose, onDeleted, onClose }: Props) {
  const [kind, setKind] = useState<MaterialKind>('pip_video')
  // An id and not the asset itself, since a reload replaces the list; confirm looks the asset up
  // again.
  const [chosen, setChosen] = useState<string>()
  // Up from the accepted file until the upload's run has settled. Tabs, deletion and further files
  // are blocked meanwhile, so the kind can't change under an upload.
  const [reading, setReading] = useState(false)
  const [toDelete, setToDelete] = useState<LibraryAsset | null>(null)
  const { assets, error, loading, refresh } = useCloudAssets(kind)
  const work = useWork()

  // No file arrives when nothing was picked. A file that comes while another is being read is
  // dropped silently, which keeps uploads to one at a time.
  async function take(file: File | undefined) {
    if (!file || reading) return
    const trouble = materialTrouble(kind, file)
    if (trouble) return void toast.error(trouble)
    setReading(true)
    // The reload is nested in the upload's success, so the new id is marked only once the list can
    // contain it. Marked earlier, it would be a choice that confirm can't find.
    await work.run(
      cloudApi.selectLocal(kind, file.name, file),
      ({ id }) => work.run(refresh(), () => setChosen(id)),
      failure => toast.error(cleanBridgeError(failure, '上传失败')),
    )
    setReading(false)
  }
  async function remove({ id }: LibraryAsset) {
    // A reload may have taken the asset off the list while the delete dialog was open. Throwing
    // here stops before any delete request is sent.
    if (!assets.some(asset => asset.id === id)) throw new Error('素材状态已变化，请重新打开素材库')
    await work.run(cloudApi.deletePipAsset(id), () =>
      work.run(refresh(), () => {
        // Only a choice of the deleted asset is cleared; any other stays marked.
        if (chosen === id) setChosen(undefined)
        onDeleted(id)
        toast.success('素材已删除')
      }),
    )
  }
  function confirm() {
    // Searches the current list, so an id that has gone from it counts as no choice and brings the
    // hint.
    const asset = assets.find(({ id }) => id === chosen)
    if (asset) onChoose(asset)
    else toast.info('请先选择一个素材')
  }
  function switchKind(next: string) {
    setKind(next as MaterialKind)
    // Each kind has its own list, so an id from the other one would have no radio button here and
    // couldn't be confirmed.
    setChosen(undefined)
  }

  return (
    <>
      <ChoiceDialog
        className="pip-materials"
        title="选择素材"
        toolbar={
          <Tabs value={kind} onValueChange={switchKind}>
            <TabList aria-label="素材类型">
              <Tab value="pip_image" disabled={reading}>
                图片上传
              </Tab>
              <Tab value="pip_video" disabled={reading}>
                视频上传
              </Tab>
            </TabList>
          </Tabs>
        }
        aside={<Intake kind={kind} reading={reading} onFile={file => void take(file)} />}
        confirmLabel="确认选择"
        busy={reading}
        onConfirm={confirm}
        onClose={onClose}
      >
        <div className="stack">
          <h3>
            素材列表 <span className="small quiet">(只能选择一个素材)</span>
          </h3>
          {error && (
            <Failure
              title={error}
              action={
                <Button variant="outline" size="sm" onClick={() => void refresh()}>
                  重试
                </Button>
              }
            />
          )}
          {loading ? <LoadingFace /> : assets.length === 0 && !error && <p className="pip-none">暂无素材</p>}
          <div className="media-grid" role="radiogroup" aria-label="素材列表">
            {assets.map(asset => (
              <div key={asset.id} className="pip-material">
                <PipAssetThumb asset={asset} interactive />
                <label className="check">
                  <input
                    type="radio"
                    name="pip-material"
                    checked={asset.id === chosen}
                    onChange={() => setChosen(asset.id)}
                    onKeyDown={onEnter(() => setChosen(asset.id))}
                  />
                  <span className="cut" title={asset.name}>
                    {asset.name}
                  </span>
                </label>
                <Tool label={`删除${materialKinds[kind].word}`} disabled={reading} onClick={() => setToDelete(asset)}>
                  <Trash2 className="icon" />
                </Tool>
              </div>
            ))}
          </div>
        </div>
      </ChoiceDialog>
      <AssetDeleteDialog
        asset={toDelete}
        linked={isLinked(toDelete?.id)}
        onClose={() => setToDelete(null)}
        onDelete={remove}
      />
    </>
  )
}

type IntakeProps = { kind: MaterialKind; reading: boolean; onFile(file: File | undefined): void }

function Intake({ kind, reading, onFile }: IntakeProps) {
  const { word, hint, accept } = materialKinds[kind]
  // The big button opens the native file picker by clicking the input through this ref.
  const input = useRef<HTMLInputElement>(null)
  // One set of props for both inputs, so that pictures and clips are taken in the same way. The
  // negative tabIndex keeps the input out of the tab order, where the button stands for it.
  const chooser = {
    ref: input,
    accept,
    disabled: reading,
    className: 'only-spoken',
    tabIndex: -1,
    'aria-label': `上传${word}`,
    onChange({ target }: ChangeEvent<HTMLInputElement>) {
      onFile(target.files?.[0])
      // Reset, so that picking the same file again fires a change event.
      target.value = ''
    },
  }
  return (
    <>
      <h3>
        上传素材 <span className="small quiet">(注意:每次只能上传一个文件)</span>
      </h3>
      <DropPlace disabled={reading} onFiles={([file]) => onFile(file)}>
        <button type="button" className="whole-place" disabled={reading} onClick={() => input.current?.click()}>
          {reading ? <Spinner /> : <Upload className="icon" />}
          <b>{reading ? '正在读取素材…' : `将${word}拖拽到此处或点击选择`}</b>
          <span className="small quiet phrases">{hint}</span>
        </button>
      </DropPlace>
      {kind === 'pip_image' ? <BrandImageFileInput {...chooser} /> : <input type="file" {...chooser} />}
    </>
  )
}

/** A material's thumbnail; an `interactive` clip can be played in place. */
export function PipAssetThumb({ asset, interactive = false }: { asset: LibraryAsset; interactive?: boolean }) {
  const url = useMediaLink(asset.id).media?.url
  // The order of the tests matters: without a url no element can be shown, and a picture is never
  // playable, so `interactive` counts for clips alone. A clip that isn't interactive loads just
  // its metadata.
  function shown() {
    if (!url) return '加载中'
    if (asset.kind === 'pip_image') return <img src={url} alt="" draggable={false} />
    if (interactive) return <VideoPlayer src={url} label={asset.name} muted />
    return <video src={url} aria-label={asset.name} muted playsInline preload="metadata" />
  }
  return <div className="picture pip-thumb small">{shown()}</div>
}
