/*
 * Draws the parts of the form that sets up a video: the subject's pictures, the person, the facts
 * about the store or the product, and the model, plus a dialog that enlarges a picture. The form's
 * values come in through props or the editor, and a choice goes back out through a callback or as
 * a partial change to update. Local state covers only whether the guide is open and which photo
 * was last sent along with a search. Subject pictures and the person draw on one reference limit,
 * so adding pictures can leave no room for a person.
 */
import { X } from 'lucide-react'
import { type CSSProperties, type ReactNode, useRef, useState } from 'react'
import type { CreationModel } from '#common/creation/models.ts'
import { aspectOf } from '#ui/creation/media/aspect.ts'
import type { CommerceBrief, CreationForm, Material } from '#ui/creation/model/form/form.ts'
import { commerceDurationChoices } from '#ui/creation/model/form/models.ts'
import { PicturePicker } from '#ui/creation/pieces/index.ts'
import { pictureTrouble } from '#ui/creation/pieces/pictures/picture-picker.tsx'
import type { CreationGeneration } from '#ui/creation/whole-videos/use-creation-generation.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  Checkbox,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  Failure,
  Field,
  Input,
  LazyPicture,
  Textarea,
  Tool,
  useLastShown,
} from '#ui/kit/parts/index.ts'
import {
  CommerceAvatarField,
  PlatformPortraitDialog,
  PortraitLibraryDialog,
  type PortraitPhoto,
  usePresetLook,
} from '../persons/index.ts'
import { CommerceSelect } from '../pieces/selects.tsx'
import {
  type BriefField,
  chooseModel,
  choosePerson,
  choosePhoto,
  choosePreset,
  personOf,
  remainingReferenceSlots,
  removePerson,
} from './rules.ts'

type SubjectPicturesProps = {
  isStore: boolean
  pictures: readonly Material[]
  /**
   * Changes only the label of the picker; disabled is what blocks it.
   */
  uploading: boolean
  disabled: boolean
  /** The model's warning about faces; empty for none. */
  warning: string
  /**
   * How many more pictures the picker may take. The caller works it out, since the person counts
   * towards the same limit and is not among the pictures here.
   */
  slots: number
  onFiles(files: File[]): void
  onRemove(id: string): void
  onPreview(picture: Material): void
}

/**
 * Shared by the picker for subject pictures and the hidden input for the person's photo, so both
 * accept the same kinds and complain in the same words. The message about too many pictures
 * mentions the person because a photo or a preset uses up a reference picture too.
 */
const pictureKinds = {
  accept: '.jpg,.jpeg,.png',
  wrongKind: '请选择 JPG、PNG 或 JPEG 图片',
  tooMany: '图片数量超过所选模型支持范围，人物形象也占用一张参考图',
}

/** The pictures that a video is about. */
export function SubjectPictures(props: SubjectPicturesProps) {
  const { isStore, pictures, uploading, disabled, warning, slots, onFiles, onRemove, onPreview } = props
  const [guided, setGuided] = useState(false)
  // Decides between the invitation to upload and the numbered list. The numbers come from the
  // position in pictures, so removing the first of three turns 2 and 3 into 1 and 2.
  const isEmpty = pictures.length === 0
  return (
    <section className="form-part subject-part">
      <header>
        <h2>
          <span className="number">01</span>
          {isStore ? '上传门店图' : '上传商品图'}
        </h2>
      </header>
      <PicturePicker
        multiple
        name={isStore ? '选择门店图片' : '选择商品图片'}
        {...pictureKinds}
        slots={slots}
        disabled={disabled}
        onFiles={onFiles}
        label={uploading ? '正在上传…' : isEmpty ? '拖拽图片至此，或点击上传' : '继续添加图片'}
        hint={isEmpty && 'JPG / PNG / JPEG'}
      >
        {!isEmpty && (
          <ol className="subjects">
            {pictures.map((picture, index) => (
              <li key={picture.id}>
                <button
                  type="button"
                  aria-label={`放大查看图片 ${index + 1}`}
                  title={picture.name}
                  onClick={() => onPreview(picture)}
                >
                  <LazyPicture src={picture.url} alt="" ratio="1" />
                </button>
                <span className="badge" aria-hidden="true">
                  {index + 1}
                </span>
                <Tool label={`移除图片 ${index + 1}`} tip="移除" onClick={() => onRemove(picture.id)}>
                  <X className="icon" />
                </Tool>
              </li>
            ))}
          </ol>
        )}
      </PicturePicker>
      <footer className="beside small quiet">
        {isEmpty ? '清晰完整的主体图片' : `${pictures.length} 张图片`}
        <Button className="push" variant="link" size="sm" onClick={() => setGuided(true)}>
          拍摄指引
        </Button>
      </footer>
      {warning && <p className="small face-warning">{warning}</p>}
      <GuideDialog open={guided} warning={warning} onClose={() => setGuided(false)} />
    </section>
  )
}

/**
 * The model's warning is appended directly after this text with nothing in between, so the text
 * has to end with its own punctuation.
 */
const GUIDE =
  '商品建议提供同一商品的 2–4 个角度，尽量保持光线一致，避免混用不同商品或颜色。门店图片请清晰展示门头、空间和环境。人物照片使用简洁背景、正面朝向，避免遮挡。'

/** Advice on taking the pictures. */
const GuideDialog = ({ open, warning, onClose }: { open: boolean; warning: string; onClose(): void }) => (
  <Dialog open={open} onOpenChange={onClose}>
    <DialogContent>
      <DialogHeader>
        <DialogTitle>照片拍摄指引</DialogTitle>
      </DialogHeader>
      <DialogDescription>
        {GUIDE}
        {warning}
      </DialogDescription>
      <DialogFooter>
        <Button onClick={onClose}>知道了</Button>
      </DialogFooter>
    </DialogContent>
  </Dialog>
)

/** A picture as large as the window allows. */
export function PictureDialog({ picture, onClose }: { picture: PortraitPhoto | null; onClose(): void }) {
  // The dialog's open flag follows picture, while the content is drawn from shown. Closing makes
  // picture null, and a null has no url, name or size to draw from.
  const shown = useLastShown(picture)
  return (
    <Dialog open={picture !== null} onOpenChange={onClose}>
      {shown && (
        <DialogContent
          className="whole-media"
          style={{ '--ratio': aspectOf(shown, 1) } as CSSProperties}
          aria-describedby={undefined}
        >
          <DialogTitle className="only-spoken">图片预览</DialogTitle>
          <LazyPicture className="whole" src={shown.url} alt={shown.name} />
        </DialogContent>
      )}
    </Dialog>
  )
}

/**
 * The dialog that is open to find a person: the platform's people, or the user's own, with a photo to be authorised.
 */
export type PersonSearch = { among: 'platform' | 'own'; photo?: PortraitPhoto } | null

type PersonPartProps = {
  editor: CreationGeneration
  disabled: boolean
  /**
   * Null while neither dialog is open. The parent holds it, so the dialogs open and close only
   * through onSearch.
   */
  search: PersonSearch
  onSearch(search: PersonSearch): void
  onFiles(files: File[]): void
  onPreview(photo: PortraitPhoto): void
}

/** Who appears in the video. */
export function PersonPart({ editor, disabled, search, onSearch, onFiles, onPreview }: PersonPartProps) {
  const { form, model, readForm, update } = editor
  const input = useRef<HTMLInputElement>(null)
  // Outlives the search: closing sets search to null but leaves the photo here, so the library
  // dialog does not lose it at that moment. Opening the library without a photo sets it back to
  // undefined.
  const [photo, setPhoto] = useState(search?.photo)
  // Setting state during render makes React render again at once, before the children see the old
  // photo. The comparison ends this after one round; without it the component would render
  // forever.
  if (search && search.photo !== photo) setPhoto(search.photo)
  const person = personOf(form)
  // A function, so that the room is counted from readForm() when the user acts and not when the
  // part was drawn. The last argument leaves the present person out of the count, as a new one
  // takes that place: with a limit of 9, 8 products and a photo, it gives 1. Without a model the
  // limit is undefined and the default of 9 applies.
  const slots = () => remainingReferenceSlots(readForm(), model?.capabilities.imageLimit, true)
  const pick = () => input.current?.click()
  const close = () => onSearch(null)

  function takePreset({ id }: { id: string }) {
    // A preset needs a reference place even though it adds nothing to refs. With 9 subject
    // pictures and a limit of 9 the form stays as it is and the user is asked to remove one.
    if (slots() === 0) toast.error('请先移除一张图片，为人物形象留出参考图位置')
    else update(choosePreset(readForm(), id))
  }
  function take(files: File[]) {
    // The accept attribute of an input is only a suggestion to the browser's file dialog, so the
    // files are checked again here. They go to onFiles only when there is no complaint.
    const trouble = pictureTrouble(files, { ...pictureKinds, slots: slots() })
    if (trouble) toast.error(trouble)
    else onFiles(files)
  }

  return (
    <section className="form-part">
      <header>
        <h2>
          <span className="number">03</span>
          数字人形象
        </h2>
        <span className="small quiet">（可选）</span>
      </header>
      <CommerceAvatarField
        value={form.commerce}
        person={person}
        preset={usePresetLook(form.commerce.presetId)}
        disabled={disabled}
        onPlatform={() => onSearch({ among: 'platform' })}
        onLibrary={() => onSearch({ among: 'own' })}
        onUpload={pick}
        onCustom={description => update(choosePerson(readForm(), description))}
        onRemove={() => update(removePerson(readForm()))}
        onAuthorize={() => onSearch({ among: 'own', photo: person })}
        onPreview={onPreview}
      />
      <input
        ref={input}
        type="file"
        className="only-spoken"
        tabIndex={-1}
        aria-label="选择人物照片"
        accept={pictureKinds.accept}
        disabled={disabled}
        onChange={event => {
          // The files are copied into an array before the value is cleared, because clearing
          // empties the input's own list. One file is enough, as a video has a single person.
          take([...(event.target.files ?? [])].slice(0, 1))
          // Reset, so that picking the same file again fires a change event.
          event.target.value = ''
        }}
      />
      <PlatformPortraitDialog
        open={search?.among === 'platform'}
        onOpenChange={open => !open && close()}
        selectedId={form.commerce.presetId}
        onSelect={takePreset}
      />
      <PortraitLibraryDialog
        open={search?.among === 'own'}
        onOpenChange={open => !open && close()}
        photo={photo}
        onSelect={chosen => update(choosePhoto(readForm(), chosen))}
        onPreset={takePreset}
        onUpload={pick}
      />
    </section>
  )
}

/**
 * Both entries need the same keys, since BriefPart takes either one apart in the same way. told is
 * the visible label of the description, telling its spoken name and example its placeholder.
 */
const wording = {
  store: {
    title: '门店与服务信息',
    name: '门店名称',
    told: '实际服务、招牌与特色',
    telling: '描述你的门店服务',
    example: '例如经营类型、实际提供的服务、希望重点展示的空间。没有的信息可留空。',
  },
  product: {
    title: '商品与卖点信息',
    name: '商品名称',
    told: '真实卖点、规格与特色',
    telling: '描述你的商品',
    example: '补充商品名称、真实卖点与适用场景，不确定的材质或功效请勿填写。',
  },
}

type BriefPartProps = {
  number: string
  isStore: boolean
  brief: CommerceBrief
  /** Tells whether the details were prefilled from "我的资料". */
  hint: ReactNode
  /**
   * Gets the new state of the checkbox. The box shows brief.useMyContext, so it changes only once
   * the parent passes a changed brief.
   */
  onUseMyContext(use: boolean): void
  onType(field: BriefField, text: string): void
}

/** The facts about the store or the product that the video may use. */
export function BriefPart({ number, isStore, brief, hint, onUseMyContext, onType }: BriefPartProps) {
  const { title, name, told, telling, example } = wording[isStore ? 'store' : 'product']
  // Gives the value and change handler for one field, to be spread into its input. A brief may
  // lack a field, and the empty text keeps React treating the input as controlled from the first
  // render on.
  const control = (field: BriefField) => ({
    value: brief[field] ?? '',
    onChange: ({ target }: { target: { value: string } }) => onType(field, target.value),
  })
  return (
    <section className="form-part brief-part">
      <header>
        <h2>
          <span className="number">{number}</span>
          {title}
        </h2>
        <span className="small quiet">（可选）</span>
      </header>
      <div>
        <Checkbox label="引用“我的资料”信息" checked={brief.useMyContext} onChange={onUseMyContext} />
        {hint && (
          <p className="small quiet" role="status">
            {hint}
          </p>
        )}
      </div>
      <Field label={name}>
        <Input {...control('businessName')} />
      </Field>
      {isStore && (
        <Field label="门店地址">
          <Input {...control('address')} />
        </Field>
      )}
      <Field label={told} className="telling">
        <Textarea aria-label={telling} placeholder={example} rows={4} {...control('description')} />
      </Field>
    </section>
  )
}

type ModelPartProps = {
  number: string
  form: CreationForm
  /**
   * Undefined when no model is settled; the lists of resolutions and durations are then empty,
   * though the model can still be chosen from choices.
   */
  model: CreationModel | undefined
  choices: readonly CreationModel[]
  disabled: boolean
  update(change: Partial<CreationForm>): void
}

/**
 * For settings whose value is also what the user reads, such as 9:16.
 */
const plain = (values: readonly string[]) => values.map(value => ({ value, label: value }))

/** The model and its settings. */
export function ModelPart({ number, form, model, choices, disabled, update }: ModelPartProps) {
  const { modelId, resolution, ratio, duration } = form
  const durations = model ? commerceDurationChoices(model.capabilities) : []
  function choose(id: string) {
    const chosen = choices.find(each => each.id === id)
    // Model, duration and resolution change in one update, so the form never holds the new model
    // with a setting only the old one offered. At 12 seconds, a model with 10 and 15 moves the
    // form to 15. An id that is not among the choices changes nothing.
    if (chosen) update(chooseModel(form, chosen))
  }
  // One entry for each select, spread straight into CommerceSelect, so the keys must be its prop
  // names. The label is also the React key and has to stay unique.
  const settings = [
    {
      label: '画质',
      value: resolution,
      options: plain(model?.capabilities.resolutions ?? []),
      onChange: (value: string) => update({ resolution: value }),
    },
    {
      label: '画幅',
      value: ratio,
      options: plain(['9:16', '16:9']),
      // The same two ratios are offered for every model, which is why chooseModel leaves the ratio
      // alone.
      onChange: (value: string) => update({ ratio: value }),
    },
    {
      label: '视频时长',
      value: String(duration),
      options: durations.map(seconds => ({ value: String(seconds), label: `${seconds} 秒` })),
      // The select works with text and the form with a number: 15 goes out as "15", is shown as
      // "15 秒" and comes back through Number as 15.
      onChange: (value: string) => update({ duration: Number(value) }),
    },
  ]
  return (
    <section className="form-part">
      <header>
        <h2>
          <span className="number">{number}</span>
          模型
        </h2>
      </header>
      {choices.length > 0 ? (
        <>
          <Field label="生成模型">
            <CommerceSelect
              label="生成模型"
              value={modelId}
              options={choices.map(({ id, name = id }) => ({ value: id, label: name }))}
              onChange={choose}
              disabled={disabled}
            />
          </Field>
          <div className="three">
            {settings.map(setting => (
              <Field key={setting.label} label={setting.label}>
                <CommerceSelect {...setting} disabled={disabled} />
              </Field>
            ))}
          </div>
        </>
      ) : (
        <Failure role="status" title="此场景暂无可用模型，请联系管理员完成接入。" />
      )}
    </section>
  )
}
