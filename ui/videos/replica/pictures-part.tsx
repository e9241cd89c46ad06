/*
 * Lets the user collect reference pictures for a new video, from files, from saved brand images or
 * as a platform portrait. Prompts refer to pictures by position, so adding and removing go through
 * `change`, which updates the pictures and prompts together. `usePictureAdding` loads new pictures
 * and hands them to `change` in one go, while the tiles report back by number.
 */
import { Plus, X } from 'lucide-react'
import { memo, useCallback, useRef, useState } from 'react'
import type { BrandAsset, LibraryAsset } from '#common/creation/media.ts'
import { type MaterialRole, type ModelCapabilities, materialRoleLabels } from '#common/creation/models.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { BrandImageFileInput } from '#ui/creation/media/brand-image-file-input.tsx'
import { useFreshUrl } from '#ui/creation/media/media-url.ts'
import { useBrandAssets } from '#ui/creation/media/queries.ts'
import type { CreationForm, Material } from '#ui/creation/model/form/form.ts'
import { allowedMaterialRoles, hasExtraPortrait } from '#ui/creation/model/form/models.ts'
import { withMaterials } from '#ui/creation/model/form/prompts.ts'
import { type BeginReading, useReportReading } from '#ui/creation/pieces/index.ts'
import type { CreationGeneration } from '#ui/creation/whole-videos/use-creation-generation.ts'
import { useWork } from '#ui/creation/workspace/workflow.tsx'
import { toast, toastFailure } from '#ui/kit/notices/toasts.ts'
import { LazyPicture, NativeSelect, Tool } from '#ui/kit/parts/index.ts'
import { PlatformPortraitPicker } from '../persons/index.ts'
import { CreationOptionSelect } from '../pieces/selects.tsx'
import { brandImageRoles, type ReplicaMode, roleFor } from './rules.ts'

/**
 * `readForm` is passed next to `refs`: the props serve rendering, while changes start from the
 * form as it is at that moment.
 */
type PicturesPartProps = Pick<CreationGeneration, 'readForm' | 'update' | 'upload'> & {
  mode: ReplicaMode
  refs: readonly Material[]
  /**
   * Empty when no platform person is chosen.
   */
  platformPortraitId: string
  capabilities: ModelCapabilities | undefined
  /**
   * Counted by the parent and not taken from `refs.length`; `limit - used` is the room for new
   * pictures.
   */
  used: number
  limit: number
  disabled: boolean
  beginReading: BeginReading
  /** Inserts "@图片" and the number at the caret of the request. */
  onInsert(number: number): void
}

/**
 * The reference pictures for the people and things of the new video. Memoised: typing in the request doesn't render
 * them again.
 */
export const PicturesPart = memo(function PicturesPart(props: PicturesPartProps) {
  const { mode, refs, platformPortraitId, capabilities, used, limit, disabled, beginReading, onInsert } = props
  const { readForm, update, upload } = props
  const isMotion = mode === 'motion'
  // With room for one picture in motion mode there is no choice of purpose to offer, so the select
  // is hidden and the heading changes.
  const isSingle = isMotion && limit === 1
  // Empty until the model's capabilities are known.
  const allowed = capabilities ? allowedMaterialRoles(mode, capabilities) : []
  // Kept as the user wished it, even if the current model doesn't allow it; `roleFor` matches it
  // against `allowed` when it is shown and when a picture is added.
  const [wished, setWished] = useState<MaterialRole>(isMotion ? 'person' : 'product')
  // The file input is visually hidden and out of the tab order; the add button clicks it through
  // this ref.
  const input = useRef<HTMLInputElement>(null)
  const { items } = useBrandAssets()
  // Takes a function instead of a finished list, because an upload may end long after it began:
  // the function is applied to the pictures the form has by then, so changes made in between
  // aren't lost.
  const change = useCallback(
    (apply: (refs: CreationForm['refs']) => CreationForm['refs']) => {
      const form = readForm()
      // Read from the same form as the pictures, so that the prompts are renumbered with a
      // matching answer about the extra portrait.
      const hasPerson = capabilities !== undefined && hasExtraPortrait(form, capabilities)
      update(withMaterials(form, apply(form.refs), hasPerson))
    },
    [readForm, update, capabilities],
  )
  const { adding, addFiles, addBrandImage } = usePictureAdding({
    room: limit - used,
    allowed,
    wished,
    change,
    upload: file => upload('reference_image', file),
  })
  useReportReading(adding, beginReading)

  // Numbers count from 1, so number 2 changes index 1. A new role moves no picture, which is why
  // this updates `refs` directly and leaves the prompts alone.
  const setRole = useCallback(
    (number: number, role: MaterialRole) =>
      update({ refs: readForm().refs.map((each, index) => (index === number - 1 ? { ...each, role } : each)) }),
    [readForm, update],
  )
  // Removing number 2 of 3 makes the third picture the second, so it has to go through `change`
  // for the prompts to follow. `toSpliced` returns a copy and leaves the form's array untouched.
  const remove = useCallback((number: number) => change(refs => refs.toSpliced(number - 1, 1)), [change])
  function choosePerson(id: string) {
    // Only a first person needs a free place. With 4 pictures and a limit of 4 it is refused, but
    // clearing the person or swapping one for another still works.
    if (id && !platformPortraitId && refs.length >= limit)
      return void toast.error('请先移除一张参考图，为平台人物留出位置')
    update({ platformPortraitId: id })
  }

  return (
    <section className="form-part">
      <header>
        <h2>{isSingle ? '完整场景人物图' : '图片与主体参考'}</h2>
        <span className="small quiet push">
          {used} / {limit}
        </span>
      </header>
      <p className="small quiet">
        {isMotion
          ? '人物图决定身份、服装和环境；视频决定动作、镜头和时长。'
          : '先选素材用途，再添加图片。点击图片可插入引用。'}
      </p>
      {!isSingle && (
        <CreationOptionSelect
          label="添加什么素材"
          value={roleFor(allowed, wished)}
          values={allowed}
          labels={materialRoleLabels}
          onChange={next => setWished(roleFor(allowed, next as MaterialRole))}
        />
      )}
      {capabilities?.adapter === 'seedance' && (
        <PlatformPortraitPicker
          value={platformPortraitId}
          reference={refs.length + 1}
          disabled={disabled}
          onChange={choosePerson}
        />
      )}
      <ul className="picture-tiles">
        {refs.map((picture, index) => (
          <PictureTile
            key={`${picture.id}:${refs.findIndex(({ id }) => id === picture.id) === index ? '' : index}`}
            number={index + 1}
            picture={picture}
            allowed={allowed}
            onInsert={onInsert}
            onRole={setRole}
            onRemove={remove}
          />
        ))}
        {used < limit && (
          <li>
            <button type="button" className="upload" disabled={adding} onClick={() => input.current?.click()}>
              <Plus className="icon" />
              {adding ? '正在读取…' : '添加图片'}
            </button>
          </li>
        )}
      </ul>
      {used < limit && (
        <div className="other-pictures">
          <BrandImageFileInput
            ref={input}
            className="only-spoken"
            tabIndex={-1}
            aria-label="上传参考图片"
            accept="image/jpeg,image/png"
            multiple={limit > 1}
            disabled={adding}
            onChange={event => {
              // The files are copied into an array before the reset below, which empties the
              // input's own list.
              void addFiles([...(event.target.files ?? [])])
              // Reset, so that picking the same file again fires a change event.
              event.target.value = ''
            }}
          />
          {items.length > 0 && (
            <NativeSelect
              aria-label="从我的资料选择图片"
              value=""
              disabled={adding}
              onChange={event => {
                // The select's value is fixed to the empty string, so it works like a menu: after
                // a pick it shows its placeholder again.
                const item = items.find(({ id }) => id === event.target.value)
                if (item) void addBrandImage(item)
              }}
            >
              <option value="">从我的资料选择</option>
              {items.map(({ id, name }) => (
                <option key={id} value={id}>
                  {name}
                </option>
              ))}
            </NativeSelect>
          )}
        </div>
      )}
    </section>
  )
})

/**
 * The callbacks take the number and not the id, since the same picture can be in the list twice;
 * the number tells the copies apart, as the index in the list's keys does.
 */
type PictureTileProps = {
  picture: Material
  /** The number by which prompts refer to it. */
  number: number
  allowed: readonly MaterialRole[]
  onInsert(number: number): void
  onRole(number: number, role: MaterialRole): void
  onRemove(number: number): void
}

/** One reference picture, with its purpose. A click on it inserts its number into the request. */
const PictureTile = memo(function PictureTile(props: PictureTileProps) {
  // Memoised, so it renders again only if a prop or its own state changes; the parent keeps the
  // callbacks stable with `useCallback` for this.
  const { picture, number, allowed, onInsert, onRole, onRemove } = props
  const { name, role } = picture
  const { url, renew } = useFreshUrl(picture)
  return (
    <li className="picture-tile">
      <button type="button" title={name} onClick={() => onInsert(number)}>
        <LazyPicture src={url || undefined} alt={name} ratio="1" onError={() => void renew()} />
        <span className="badge">@图片{number}</span>
      </button>
      <Tool className="filled" label={`移除参考图 ${number}`} onClick={() => onRemove(number)}>
        <X className="icon" />
      </Tool>
      <NativeSelect
        aria-label={`参考图 ${number} 用途`}
        value={role}
        onChange={event => {
          // The extra option for a role that is no longer allowed isn't found here, so choosing it
          // does nothing.
          const chosen = allowed.find(each => each === event.target.value)
          if (chosen) onRole(number, chosen)
        }}
      >
        {!allowed.includes(role) && <option value={role}>{materialRoleLabels[role]} · 需调整</option>}
        {allowed.map(each => (
          <option key={each} value={each}>
            {materialRoleLabels[each]}
          </option>
        ))}
      </NativeSelect>
    </li>
  )
})

type Needs = {
  /** How many more pictures can be added. */
  room: number
  allowed: readonly MaterialRole[]
  /** The purpose that the user has chosen for new pictures. */
  wished: MaterialRole
  /** Changes the pictures, and their numbers in the prompts. */
  change(apply: (refs: CreationForm['refs']) => CreationForm['refs']): void
  upload(file: File): Promise<LibraryAsset>
}

/** Adds pictures to those of the form: all that were picked together, or none. */
function usePictureAdding({ room, allowed, wished, change, upload }: Needs) {
  const work = useWork()
  const [adding, setAdding] = useState(false)

  // Both ways of adding end here. `read` resolves to the complete list or fails as a whole, so
  // `change` never gets part of a selection.
  async function add(read: () => Promise<Material[]>) {
    setAdding(true)
    await work.run(read(), pictures => change(refs => [...refs, ...pictures]), toastFailure)
    setAdding(false)
  }

  return {
    adding,
    async addFiles(files: readonly File[]) {
      if (adding || files.length === 0) return
      // Too many files are refused together instead of cut down: with room for 2, picking 3 adds
      // none.
      if (files.length > room) return void toast.error('图片数量超过当前模型上限')
      await add(async () => {
        const pictures: Material[] = []
        // One upload at a time keeps the order of the selection, and with it the numbers. The role
        // comes from the render in which the files were picked, so a later change of purpose
        // doesn't affect them.
        for (const file of files) pictures.push({ ...(await upload(file)), role: roleFor(allowed, wished) })
        return pictures
      })
    },
    async addBrandImage({ asset_id, category }: BrandAsset) {
      if (adding || room < 1) return
      await add(async () => {
        const { asset, url } = await cloudApi.media(asset_id)
        // The role that belongs to the image's category is passed ahead of the user's wish, unlike
        // for files, which have no category.
        return [{ ...asset, url, role: roleFor(allowed, brandImageRoles[category], wished) }]
      })
    },
  }
}
