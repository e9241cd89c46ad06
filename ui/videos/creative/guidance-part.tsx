/*
 * Lets the user guide the video with frame pictures or with a platform person, and keeps the two
 * from being set together. The exclusion is enforced from both sides: choosing a person drops the
 * frames from the form's refs, and storing a frame clears the person. Both paths read the form
 * through `readForm` at the moment of the change, because an upload can outlast the render that
 * started it. Each frame slot uploads its own file and reports to the page while it is busy.
 */
import { ChevronDown, X } from 'lucide-react'
import { useRef, useState } from 'react'
import type { LibraryAsset } from '#common/creation/media.ts'
import { type MaterialRole, materialRoleLabels } from '#common/creation/models.ts'
import { BrandImageFileInput } from '#ui/creation/media/brand-image-file-input.tsx'
import { useFreshUrl } from '#ui/creation/media/media-url.ts'
import type { CreationForm, Material } from '#ui/creation/model/form/form.ts'
import { removeMaterial } from '#ui/creation/model/form/prompts.ts'
import { type BeginReading, useReportReading } from '#ui/creation/pieces/index.ts'
import type { CreationGeneration } from '#ui/creation/whole-videos/use-creation-generation.ts'
import { useWork } from '#ui/creation/workspace/workflow.tsx'
import { toastFailure } from '#ui/kit/notices/toasts.ts'
import { Button, LazyPicture, Tool } from '#ui/kit/parts/index.ts'
import { PlatformPortraitPicker } from '../persons/index.ts'

type GuidancePartProps = Pick<CreationGeneration, 'form' | 'readForm' | 'update' | 'upload' | 'model'> & {
  /**
   * Passed on to the person picker alone; the frame slots don't receive it.
   */
  disabled: boolean
  beginReading: BeginReading
}

/**
 * The pictures that guide the video: its first and last frame, or a person of the platform. They exclude each other.
 */
export function GuidancePart(props: GuidancePartProps) {
  const { form, readForm, update, upload, model, disabled, beginReading } = props
  // Evaluated on the first render only: the section starts unfolded if the form already has refs
  // of whatever role. After that, just the button changes it.
  const [open, setOpen] = useState(form.refs.length > 0)
  // What both frame slots have in common. Files are uploaded under the role 'reference_image'; the
  // slot gives the picture its frame role when it is put into the form.
  const slot = { form, readForm, update, beginReading, upload: (file: File) => upload('reference_image', file) }
  const choosePerson = (platformPortraitId: string) => {
    // Drops 'first_frame' and 'last_frame' and keeps refs such as a product picture, whose role
    // doesn't contain 'frame'.
    const others = readForm().refs.filter(({ role }) => !role.includes('frame'))
    // An empty id means that the person was deselected. Then the refs stay as they are, since
    // there is nothing for the frames to conflict with.
    update(platformPortraitId ? { platformPortraitId, refs: others } : { platformPortraitId })
  }
  return (
    <section className="form-part guidance">
      {model?.capabilities.adapter === 'seedance' && (
        <>
          <PlatformPortraitPicker
            value={form.platformPortraitId ?? ''}
            reference={form.refs.length + 1}
            disabled={disabled}
            onChange={choosePerson}
          />
          <p className="small quiet">平台人物用于出镜身份参考；选择后替换当前首尾帧引导。</p>
        </>
      )}
      <button type="button" className="disclosure" aria-expanded={open} onClick={() => setOpen(!open)}>
        <b>图片引导</b>
        <span className="small quiet">可选 · 首帧 / 首尾帧</span>
        <ChevronDown className="icon push" />
      </button>
      {open && (
        <>
          <CreativeFrameSlot {...slot} frame="first_frame" />
          <CreativeFrameSlot {...slot} frame="last_frame" supported={model?.capabilities.lastFrame ?? false} />
        </>
      )}
    </section>
  )
}

type FrameSlotProps = {
  frame: Extract<MaterialRole, 'first_frame' | 'last_frame'>
  form: CreationForm
  /** Returns the current form, which may have changed while a picture was read. */
  readForm(): CreationForm
  update(change: Partial<CreationForm>): void
  upload(file: File): Promise<LibraryAsset>
  beginReading: BeginReading
  /** Whether the model can use such a picture. */
  supported?: boolean
}

/** The picture that the video begins or ends with. */
function CreativeFrameSlot(props: FrameSlotProps) {
  // The first-frame slot passes no `supported` and so counts as supported. The last-frame slot
  // passes false when there is no model or when the model can't use a last frame.
  const { frame, form, readForm, update, upload, beginReading, supported = true } = props
  const work = useWork()
  // The file input is visually hidden and out of the tab order; the visible button opens it
  // through this ref.
  const input = useRef<HTMLInputElement>(null)
  const [reading, setReading] = useState(false)
  useReportReading(reading, beginReading)
  const label = materialRoleLabels[frame]
  // `take` removes the old picture of this role before adding one, so a slot holds at most one
  // picture of its own making.
  const picture = form.refs.find(each => each.role === frame)

  // Uploads the chosen file and puts it into the form under this slot's role. Does nothing when
  // the file dialog yields no file, or while an earlier file is still being read.
  async function take(file: File | undefined) {
    if (!file || reading) return
    setReading(true)
    await work.run(
      upload(file),
      asset => {
        // Reads the form after the upload, not before it. If the last frame was added while the
        // first one was uploading, the `form` of the old render would lack it, and writing its
        // refs back would delete it.
        const others = readForm().refs.filter(each => each.role !== frame)
        // Replaces a picture of the same role and clears the platform person, which is the
        // counterpart of `choosePerson`.
        update({ refs: [...others, { ...asset, role: frame }], platformPortraitId: '' })
      },
      toastFailure,
    )
    // Waits until `run` has resolved, so the button stays busy for the whole upload.
    setReading(false)
  }

  return (
    <div className="frame-slot">
      {picture ? (
        <>
          <FramePicture picture={picture} label={label} />
          <div>
            <b>{label}</b>
            <p className="small quiet cut" title={picture.name}>
              {picture.name}
            </p>
            <p className="small quiet">
              {picture.width} × {picture.height}
            </p>
          </div>
          <Tool
            label={`移除${label}`}
            onClick={() => {
              // `removeMaterial` may return nothing to apply; the form is then left alone.
              const left = removeMaterial(form, picture.id)
              if (left) update(left)
            }}
          >
            <X className="icon" />
          </Tool>
        </>
      ) : (
        <div>
          <b>{label} · 可选</b>
          <p className="small quiet">{supported ? 'JPG / PNG · ≤ 10 MB · 300–4096 px' : '当前模型不支持尾帧'}</p>
          <div className="ways">
            <Button
              size="sm"
              variant="outline"
              busy={reading}
              disabled={!supported}
              onClick={() => input.current?.click()}
            >
              {reading ? '正在读取…' : '选择图片'}
            </Button>
            <BrandImageFileInput
              ref={input}
              className="only-spoken"
              tabIndex={-1}
              aria-label={`上传${label}`}
              accept="image/png,image/jpeg"
              disabled={!supported || reading}
              onChange={event => {
                // Takes the file out of the list before the input is reset below. The upload goes
                // on by itself with that file object and doesn't need the input any more.
                void take(event.target.files?.[0])
                // Reset, so that picking the same file again fires a change event.
                event.target.value = ''
              }}
            />
          </div>
        </div>
      )}
    </div>
  )
}

function FramePicture({ picture, label }: { picture: Material; label: string }) {
  // `renew` is called when the picture fails to load, to get another URL. An empty URL becomes
  // undefined, so no empty `src` is passed on.
  const { url, renew } = useFreshUrl(picture)
  return <LazyPicture src={url || undefined} alt={label} onError={() => void renew()} />
}
