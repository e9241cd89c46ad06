import { Plus } from 'lucide-react'
import { memo, useCallback, useRef, useState } from 'react'
import { type MaterialRole, type ModelCapabilities, materialRoleLabels } from '#common/creation/models.ts'
import { BrandImageFileInput } from '#ui/creation/media/brand-image-file-input.tsx'
import { useBrandAssets } from '#ui/creation/media/queries.ts'
import type { Material } from '#ui/creation/model/form/form.ts'
import { allowedMaterialRoles } from '#ui/creation/model/form/models.ts'
import { removeMaterial } from '#ui/creation/model/form/prompts.ts'
import type { CreationGeneration } from '#ui/creation/whole-videos/use-creation-generation.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { NativeSelect } from '#ui/kit/parts/index.ts'
import { PlatformPortraitPicker } from '../persons/index.ts'
import { CreationOptionSelect } from '../pieces/creation-option-select.tsx'
import { PictureTile } from './picture-tile.tsx'
import { type ReplicaMode, roleFor } from './rules.ts'
import { usePictureAdding } from './use-picture-adding.ts'

type PicturesPartProps = Pick<CreationGeneration, 'readForm' | 'update' | 'upload'> & {
  mode: ReplicaMode
  refs: readonly Material[]
  platformPortraitId: string
  capabilities: ModelCapabilities | undefined
  used: number
  limit: number
  disabled: boolean
  /** Writes "@图片" and the number where the user was writing. */
  onInsert(number: number): void
}

/** The pictures that the new video takes its people and things from. Typing in the request doesn't draw them anew. */
export const PicturesPart = memo(function PicturesPart(props: PicturesPartProps) {
  const { mode, refs, platformPortraitId, capabilities, used, limit, disabled, readForm, update, upload, onInsert } =
    props
  const isMotion = mode === 'motion'
  const isSingle = isMotion && limit === 1
  const allowed = capabilities ? allowedMaterialRoles(mode, capabilities) : []
  const [wished, setWished] = useState<MaterialRole>(isMotion ? 'person' : 'product')
  const input = useRef<HTMLInputElement>(null)
  const { items } = useBrandAssets()
  const { adding, addFiles, addBrandImage } = usePictureAdding({
    room: limit - used,
    allowed,
    wished,
    readForm,
    update,
    upload: file => upload('reference_image', file),
  })

  const setRole = useCallback(
    (id: string, role: MaterialRole) =>
      update({ refs: readForm().refs.map(each => (each.id === id ? { ...each, role } : each)) }),
    [readForm, update],
  )
  const remove = useCallback(
    (id: string) => {
      const left = removeMaterial(readForm(), id)
      if (left) update(left)
    },
    [readForm, update],
  )
  function choosePerson(id: string) {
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
              void addFiles([...(event.target.files ?? [])])
              // The same file can be picked again.
              event.target.value = ''
            }}
          />
          {items.length > 0 && (
            <NativeSelect
              aria-label="从我的资料选择图片"
              value=""
              disabled={adding}
              onChange={event => {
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
