/*
 * Lets the user replace the clothes or the background of the chosen photo by a preset, a picture
 * of their own or a description. The input is kept in the workflow as one draft for each target,
 * so it outlasts closing the dialog and switching targets. useMaterials loads the user's pictures
 * and adds new ones, and a picture just added is selected at once. Submitting closes the dialog
 * and starts the generation, which works from the workflow rather than from arguments; if it
 * reports no success, the dialog comes back with the draft as it was.
 */
import { useEffect, useState } from 'react'
import type { LibraryAsset } from '#common/creation/media.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { useAssetMediaUrl } from '#ui/creation/media/media-url.ts'
import { currentPhotoEditDraft } from '#ui/creation/model/workflow/photo-edits.ts'
import type { PhotoEditDraft, PhotoEditTarget, WorkflowState } from '#ui/creation/model/workflow/state.ts'
import { useCloudGeneration } from '#ui/creation/orders/use-generation.ts'
import { PicturePicker, photoMaxBytes, shownAsset } from '#ui/creation/pieces/index.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  ChoiceDialog,
  Failure,
  LazyPicture,
  MediaCard,
  MediaGrid,
  Segments,
  Textarea,
} from '#ui/kit/parts/index.ts'
import { photoEditPresetImages, photoEditPresets } from './photo-presets.ts'

/**
 * Put into titles and labels, so that one dialog serves both targets: 更换 and 服装 give 更换服装.
 */
export const targetWords: Record<PhotoEditTarget, string> = { outfit: '服装', background: '背景' }

/** The library kind under which the user's own pictures for a target are stored. */
const materialKinds: Record<PhotoEditTarget, string> = {
  outfit: 'outfit_material',
  background: 'background_material',
}

/** Changes the draft of the current target; that of the other one stays. */
const withPhotoEditDraft = (patch: Partial<PhotoEditDraft>) => (state: WorkflowState) => ({
  ...state,
  photoEditDrafts: {
    ...state.photoEditDrafts,
    [state.photoEditTarget ?? 'outfit']: { ...currentPhotoEditDraft(state), ...patch },
  },
})

/** Clears the chosen material, a preset or the user's own. */
const noMaterial = { materialId: undefined, systemMaterialId: undefined }

/** Whether the draft has what an edit needs: a description or a picture. */
const isComplete = ({ mode, text, materialId, systemMaterialId }: PhotoEditDraft): boolean =>
  Boolean(mode === 'text' ? text.trim() : materialId || systemMaterialId)

type PhotoEditDialogProps = { open: boolean; onOpenChange(open: boolean): void }

/** Changes the clothes or the background of the chosen photo. */
export function PhotoEditDialog({ open, onOpenChange }: PhotoEditDialogProps) {
  const { state, update } = useWorkflow()
  const { generate, busy, pendingOriginal } = useCloudGeneration('outfit')
  // The fallback has to match the one in withPhotoEditDraft; otherwise the dialog would show one
  // target and change the draft of the other.
  const { photoEditTarget: target = 'outfit', avatarId } = state
  const { materials, error, reading, add } = useMaterials(open, target)
  const word = targetWords[target]
  const draft = currentPhotoEditDraft(state)
  // Passes a function on, so the patch applies to the state at that moment and changes made in
  // between aren't overwritten.
  const change = (patch: Partial<PhotoEditDraft>) => update(withPhotoEditDraft(patch))

  async function submit() {
    onOpenChange(false)
    // A falsy result reopens the dialog. Nothing has to be restored, since closing it didn't touch
    // the draft.
    if (!(await generate())) onOpenChange(true)
  }
  function label() {
    // Reading a picture is named before a running edit if both are going on.
    if (reading) return '正在读取…'
    if (busy) return '正在替换…'
    return pendingOriginal ? '查询本次结果' : `替换${word}`
  }
  // Shown in both picture modes: after the presets in the library, alone under upload. Spreading
  // noMaterial first clears a chosen preset, so the draft holds one picture at most.
  const supplied = materials.map(asset => (
    <PhotoEditMaterialCard
      key={asset.id}
      asset={asset}
      selected={asset.id === draft.materialId}
      choose={() => change({ ...noMaterial, materialId: asset.id })}
    />
  ))

  // Switching the mode clears the chosen picture but keeps the text. The modes are locked while a
  // picture is read, because it is selected as soon as add returns and should land in the mode it
  // was added in. Without an avatar the edit can't be confirmed, however complete the draft.
  return (
    <ChoiceDialog
      open={open}
      className="photo-edit"
      holdsWork={false}
      title={`更换${word}`}
      text={target === 'background' && '行业无人场景，留出人物站位，适合口播视频。'}
      view={`${target}:${draft.mode}`}
      failure={error && <Failure title="暂时无法读取已上传的图片" cause={error} />}
      confirmLabel={label()}
      confirmDisabled={!isComplete(draft) || !avatarId}
      confirmBusy={busy || reading}
      onConfirm={() => void submit()}
      onClose={() => onOpenChange(false)}
      toolbar={
        <Segments
          label={`更换${word}方式`}
          value={draft.mode}
          options={[
            { value: 'library', label: `${word}库`, disabled: busy || reading },
            { value: 'upload', label: `上传${word}`, disabled: busy || reading },
            { value: 'text', label: `自定义${word}`, disabled: busy || reading },
          ]}
          onChange={mode => change({ ...noMaterial, mode })}
        />
      }
    >
      {draft.mode === 'text' && <Wish target={target} text={draft.text} onChange={text => change({ text })} />}
      {draft.mode === 'upload' && (
        <PicturePicker
          name={`上传${word}参考图（JPG/PNG，≤10MB）`}
          label={`上传${word}参考图`}
          hint="JPG/PNG，≤10MB"
          accept="image/jpeg,image/png"
          wrongKind={wrongPicture}
          maxBytes={photoMaxBytes}
          disabled={busy || reading}
          onFiles={([file]) => file && void add(file).then(id => id && change({ ...noMaterial, materialId: id }))}
        />
      )}
      {draft.mode !== 'text' && (
        <MediaGrid label={word} least={152}>
          {draft.mode === 'library' &&
            photoEditPresets.items
              .filter(({ kind }) => kind === target)
              .map(({ id, name, industries, file }) => (
                <LookCard
                  key={id}
                  picture={photoEditPresetImages[file]}
                  name={name}
                  note={industries}
                  selected={id === draft.systemMaterialId}
                  choose={() => change({ ...noMaterial, systemMaterialId: id })}
                />
              ))}
          {supplied}
        </MediaGrid>
      )}
    </ChoiceDialog>
  )
}

/**
 * Used by the picker and by add, so a refusal reads the same in both places.
 */
const wrongPicture = '请选择10MB以内的JPG或PNG图片'

/** The user's own pictures for this target, in the cloud and on this machine. */
function useMaterials(open: boolean, target: PhotoEditTarget) {
  // Holds assets of all kinds as they come; the filter at the end picks those of the current
  // target. Switching targets therefore needs no new request.
  const [assets, setAssets] = useState<readonly LibraryAsset[]>([])
  const [error, setError] = useState('')
  const [reading, setReading] = useState(false)
  const kind = materialKinds[target]

  // Reads the list again at each opening. Until the answer comes, and also if it fails, the
  // pictures known so far stay.
  useEffect(() => {
    if (!open) return
    // Cleared on closing, so an answer that comes too late changes neither the list nor the error.
    let waits = true
    setError('')
    cloudApi.assets().then(
      found => waits && setAssets(found),
      failure => waits && setError(cleanBridgeError(failure, '素材列表加载失败')),
    )
    return () => {
      waits = false
    }
  }, [open])

  /** Keeps the picture on this machine until an edit needs it. Returns its id. */
  async function add(file: File): Promise<string | undefined> {
    // Goes by the ending of the name, in either case: 'a.JPEG' passes, 'a.webp' doesn't. The void
    // makes the refusal return undefined, which the caller takes as nothing to select.
    if (!/\.(?:jpe?g|png)$/i.test(file.name)) return void toast.error(wrongPicture)
    setReading(true)
    try {
      const asset = await cloudApi.selectLocal(kind, file.name, file)
      // Puts the new picture first and drops an older entry with the same id: adding a to [b, a]
      // gives [a, b]. Two entries with one id would give two cards the same React key.
      setAssets(known => [asset, ...known.filter(({ id }) => id !== asset.id)])
      return asset.id
    } catch (failure) {
      toast.error(cleanBridgeError(failure, '上传失败'))
      return undefined
    } finally {
      // In finally because both branches return; otherwise the dialog would stay locked after the
      // first picture.
      setReading(false)
    }
  }
  return { materials: assets.filter(asset => asset.kind === kind), error, reading, add }
}

const examples: Record<PhotoEditTarget, { placeholder: string; quick: readonly string[] }> = {
  outfit: {
    placeholder: '比如：剪裁利落的米色西装，时尚专业',
    quick: ['职业西装', '休闲衬衫', '运动套装', '中式礼服'],
  },
  background: {
    placeholder: '比如：明亮整洁的店铺，柔和自然光',
    quick: ['办公室', '纯色棚拍', '居家客厅', '户外街景'],
  },
}
/**
 * Limits what can be typed and is shown beside the count. Both go by UTF-16 units, so a character
 * outside the basic plane, such as many emoji, counts as two.
 */
const LONGEST_WISH = 120

function Wish({ target, text, onChange }: { target: PhotoEditTarget; text: string; onChange(text: string): void }) {
  // A quick wish replaces the whole text instead of adding to it. These skip the field's
  // maxLength, so they have to stay within the limit themselves.
  const { placeholder, quick } = examples[target]
  return (
    <div className="stack">
      <h3>想要什么{targetWords[target]}也可以告诉我</h3>
      <Textarea
        aria-label={`${targetWords[target]}描述`}
        rows={8}
        maxLength={LONGEST_WISH}
        placeholder={placeholder}
        value={text}
        onChange={event => onChange(event.target.value)}
      />
      <div className="beside">
        {quick.map(wish => (
          <Button key={wish} variant="outline" size="sm" onClick={() => onChange(wish)}>
            {wish}
          </Button>
        ))}
        <span className="small quiet push">
          {text.length} / {LONGEST_WISH}
        </span>
      </div>
    </div>
  )
}

/**
 * The picture may be undefined, for instance for a preset without an entry among the images.
 */
type CardProps = { picture: string | undefined; name: string; note?: string; selected: boolean; choose(): void }

/** The card of an outfit or a background. */
const LookCard = ({ picture, name, note, selected, choose }: CardProps) => (
  <MediaCard
    picture={<LazyPicture src={picture} alt="" />}
    title={name}
    text={note}
    chosen={selected}
    onClick={choose}
  />
)

/**
 * Takes over the card's selection props, while name and picture come from the asset.
 */
type MaterialCardProps = Pick<CardProps, 'selected' | 'choose'> & { asset: LibraryAsset }

/** The same card for a picture of the user's own. */
function PhotoEditMaterialCard({ asset, ...rest }: MaterialCardProps) {
  // A hook can't be called inside the map over the materials, hence a component for each card. The
  // kind stands after the spread and wins, so a background picture is asked for as 'outfit' too.
  const picture = useAssetMediaUrl({ ...shownAsset(asset), kind: 'outfit' })
  return <LookCard picture={picture} name={asset.name} {...rest} />
}
