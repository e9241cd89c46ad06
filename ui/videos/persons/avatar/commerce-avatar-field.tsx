/*
 * Lets the user choose, change and remove the person who appears in a video. `CommerceAvatarField`
 * asks `shownPerson` what the form holds and draws either that person or a button to add one; both
 * open the same `AvatarDialog`. In the dialog, `Views` switches between a list of ways and a form
 * for a description. The form's data belongs to the caller and changes only through the callbacks,
 * while a description being typed is a local draft until it is confirmed. Libraries, uploads and
 * authorisation are started here but carried out by the caller.
 */
import {
  Check,
  ChevronRight,
  ImageUp,
  type LucideIcon,
  PencilLine,
  UserRound,
  UserRoundCheck,
  UserRoundPlus,
  UsersRound,
  X,
} from 'lucide-react'
import { useState } from 'react'
import type { CommerceBrief } from '#ui/creation/model/form/form.ts'
import {
  Button,
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  Field,
  Input,
  LazyPicture,
  NativeSelect,
  oneStop,
  Textarea,
  Tool,
} from '#ui/kit/parts/index.ts'
import { type ChosenPreset, isPortraitVerified, type PersonDescription, type PortraitPhoto } from '../rules.ts'
import { descriptionOf, type ShownPerson, shownPerson, storeVisitAvatarPresets } from './rules.ts'
import './avatar.css'

/**
 * The state comes in three parts because `value` only names a ready-made person by id: the
 * person's details and the photo arrive separately, and either may be missing.
 */
type CommerceAvatarFieldProps = {
  /**
   * Its `avatarMode` and `presetId` decide which kind of person is shown; its description fields
   * also fill the draft in the dialog.
   */
  value: CommerceBrief
  /** The form's picture with the role `person`. */
  person?: PortraitPhoto
  /** The ready-made person of `value.presetId`, once it has loaded. */
  preset?: ChosenPreset
  /**
   * Blocks changing, removing and previewing a person, as well as the ways listed in the dialog.
   * Counts as false when left out.
   */
  disabled?: boolean
  /** Opens the platform's people. */
  onPlatform(): void
  /** Opens the portrait library without a photo. */
  onLibrary(): void
  /** Picks a photo of a person. */
  onUpload(): void
  /**
   * Gets the complete description, with all four of its fields, once the user confirms it.
   */
  onCustom(description: PersonDescription): void
  /**
   * Is told nothing about the kind of person, so the caller has to clear whichever one is set.
   */
  onRemove(): void
  /** Resumes the authorisation of the person's photo. */
  onAuthorize(): void
  /**
   * Called for photos only; ready-made and described persons have no large view.
   */
  onPreview(photo: PortraitPhoto): void
}

/** "数字人形象": who appears in a product or store video. */
export function CommerceAvatarField(props: CommerceAvatarFieldProps) {
  // `props` is kept whole as well, because it is spread into `AvatarDialog` below.
  const { value, person, preset, disabled = false } = props
  // Lives here and not in the dialog, since two different buttons open it, depending on whether a
  // person is chosen.
  const [open, setOpen] = useState(false)
  // Worked out anew at each render instead of being stored, so the card follows the form, and a
  // preset that loads late fills in its name and picture.
  const shown = shownPerson(value, preset, person)
  return (
    <>
      {shown ? (
        // biome-ignore lint/a11y/useSemanticElements: no field set, but one person with what can be done about them
        <div className="chosen-person" role="group" aria-label="已选数字人形象">
          <Portrait shown={shown} disabled={disabled} onPreview={props.onPreview} />
          <div className="words">
            <b className="cut" title={shown.title}>
              {shown.title}
            </b>
            <About shown={shown} disabled={disabled} onAuthorize={props.onAuthorize} />
            <Button variant="outline" size="sm" disabled={disabled} onClick={() => setOpen(true)}>
              更换形象
            </Button>
          </div>
          <Tool label="移除数字人形象" disabled={disabled} onClick={props.onRemove}>
            <X className="icon" />
          </Tool>
        </div>
      ) : (
        <button
          type="button"
          className="row add-person"
          aria-label="添加数字人形象"
          disabled={disabled}
          onClick={() => setOpen(true)}
        >
          <UserRoundPlus className="icon" />
          <span className="words">
            <b>添加数字人形象</b>
            <small className="quiet">选已有形象、上传照片，或描述一个人物</small>
          </span>
        </button>
      )}
      <AvatarDialog {...props} open={open} onClose={() => setOpen(false)} />
    </>
  )
}

/**
 * Common to the two halves of the card; each adds just the one callback that it calls.
 */
type ShownProps = { shown: ShownPerson; disabled: boolean }

/**
 * The picture of the chosen person, as a button that enlarges it. It is disabled without a photo,
 * so for a ready-made or described person it serves as a plain picture.
 */
function Portrait({ shown, disabled, onPreview }: ShownProps & Pick<CommerceAvatarFieldProps, 'onPreview'>) {
  // Narrows the union once, so that the click handler and the disabled state rest on the same
  // value.
  const photo = shown.kind === 'photo' ? shown.photo : undefined
  // Comes out undefined for a described person, for a preset whose details haven't loaded and for
  // a photo without a `url`; the icon stands in for all three.
  const picture = shown.kind === 'preset' ? shown.picture : photo?.url
  return (
    <button
      type="button"
      className="portrait"
      aria-label="查看人物大图"
      disabled={disabled || !photo}
      onClick={() => photo && onPreview(photo)}
    >
      {picture ? (
        <LazyPicture src={picture} alt="" referrerPolicy="no-referrer" />
      ) : (
        <UserRound className="icon" aria-hidden="true" />
      )}
      {shown.kind === 'described' && <small>随视频生成</small>}
    </button>
  )
}

/**
 * The lines under the title, which say whether the person may appear as things stand. There is no
 * default case: a new kind of `ShownPerson` needs its own here, or nothing would be shown for it.
 */
function About({ shown, disabled, onAuthorize }: ShownProps & Pick<CommerceAvatarFieldProps, 'onAuthorize'>) {
  switch (shown.kind) {
    // The text is cut to fit the card, so the full description is repeated in the `title`.
    case 'described':
      return (
        <>
          <small className="agreed">虚拟人物 · 无需本人扫码授权</small>
          <small className="quiet cut-two" title={shown.text}>
            {shown.text}
          </small>
        </>
      )
    case 'preset':
      return (
        <small className="agreed beside">
          <Check className="icon" aria-hidden="true" />
          {shown.text}
        </small>
      )
    // The only kind that depends on a real person's consent, and so the only one with a button to
    // resume the authorisation.
    case 'photo':
      return isPortraitVerified(shown.photo) ? (
        <small className="agreed">✓ 本人已授权</small>
      ) : (
        <span className="beside">
          <small className="badge danger">待完成本人授权</small>
          <Button variant="link" size="sm" disabled={disabled} onClick={onAuthorize}>
            继续授权
          </Button>
        </span>
      )
  }
}

/**
 * The part of the field's props that the dialog works with. Naming them by `Pick` keeps their
 * types tied to the field's own.
 */
type Callers = Pick<
  CommerceAvatarFieldProps,
  'value' | 'disabled' | 'onPlatform' | 'onLibrary' | 'onUpload' | 'onCustom'
>
/**
 * `open` and `onClose` are taken off by `AvatarDialog`; the callers' props pass through to `Views`
 * unchanged.
 */
type AvatarDialogProps = Callers & { open: boolean; onClose(): void }

/** Chooses how a person gets into the video: from a library, on a new photo, or by a description. */
const AvatarDialog = ({ open, onClose, ...callers }: AvatarDialogProps) => (
  <Dialog open={open} onOpenChange={onClose}>
    <DialogContent className="avatar-dialog">
      <Views {...callers} onClose={onClose} />
    </DialogContent>
  </Dialog>
)

/** Remounted at every opening. */
function Views({ value, disabled = false, onClose, ...on }: Callers & { onClose(): void }) {
  // A form that already uses a description opens straight at it, ready for editing; otherwise the
  // list of ways comes first.
  const [describing, setDescribing] = useState(value.avatarMode === 'custom')
  // The draft sits here and not in `Description`, so it survives going back to the list and
  // returning. It is read from the form once per mount, and closing the dialog drops what wasn't
  // confirmed.
  const [description, setDescription] = useState(() => descriptionOf(value))
  if (!describing) {
    // Wraps a callback so that this dialog is told to close before the next step starts, as each
    // of these steps opens something of its own.
    const leaving = (next: () => void) => () => {
      onClose()
      next()
    }
    // The first three ways leave the dialog through `leaving`; the last only switches the view, so
    // it must not be wrapped. The names double as React keys and have to differ.
    const ways: readonly [LucideIcon, name: string, text: string, go: () => void][] = [
      [UsersRound, '平台形象库', '官方虚拟人物，直接选择，无需本人扫码', leaving(on.onPlatform)],
      [UserRoundCheck, '我的已授权形象', '复用已添加并完成授权的人物照片', leaving(on.onLibrary)],
      [ImageUp, '上传人物照片', '真人照片需本人扫码授权，已授权人物可复用', leaving(on.onUpload)],
      [PencilLine, '用描述生成人物', '随视频生成虚拟形象，无需上传照片', () => setDescribing(true)],
    ]
    return (
      <>
        <DialogHeader>
          <DialogTitle>添加数字人形象</DialogTitle>
          <DialogDescription>选择适合这条视频的出镜方式，也可以暂不添加。</DialogDescription>
        </DialogHeader>
        <DialogBody>
          <ul className="ways-in">
            {ways.map(([Icon, name, text, go]) => (
              <li key={name}>
                <button type="button" className="row" disabled={disabled} onClick={go}>
                  <Icon className="icon" />
                  <span className="words">
                    <b>{name}</b>
                    <small className="quiet">{text}</small>
                  </span>
                  <ChevronRight className="icon push" />
                </button>
              </li>
            ))}
          </ul>
        </DialogBody>
      </>
    )
  }
  // Going back only switches the view and saves nothing; the second button is what hands the draft
  // to the form.
  return (
    <>
      <DialogHeader>
        <DialogTitle>描述数字人形象</DialogTitle>
        <DialogDescription>选择一套描述作为起点，修改后直接用于视频中的虚拟人物。</DialogDescription>
      </DialogHeader>
      <DialogBody className="stack">
        <Description value={description} onChange={setDescription} disabled={disabled} />
      </DialogBody>
      <DialogFooter>
        <Button variant="outline" onClick={() => setDescribing(false)}>
          返回选择方式
        </Button>
        <Button
          disabled={disabled}
          onClick={() => {
            // The one place where the draft reaches the form. It is passed as it is, including
            // fields that were left empty.
            on.onCustom(description)
            onClose()
          }}
        >
          使用这个形象
        </Button>
      </DialogFooter>
    </>
  )
}

/**
 * Controlled: each change passes up a complete new description, not just the field that was
 * touched.
 */
type DescriptionProps = { value: PersonDescription; disabled: boolean; onChange(value: PersonDescription): void }

/**
 * The editor of a description: presets on top, free fields below, both writing to the same value.
 * A preset is a starting point and leaves no link behind, so it can be edited like typed text.
 */
function Description({ value, disabled, onChange }: DescriptionProps) {
  // Makes the handler for one field. The spread keeps the other three: changing `age` from a
  // description with `gender` 女 passes on the new age with 女 still in place.
  const change = (name: keyof PersonDescription) => (event: { target: { value: string } }) =>
    onChange({ ...value, [name]: event.target.value })
  // A preset replaces all four fields at once; `id`, `name` and `scene` are split off first, so
  // they don't end up in the description. It counts as pressed by its `avatarDescription` alone:
  // another age leaves it pressed, one edited letter in the text doesn't.
  return (
    <>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a grid with a hidden legend */}
      <div ref={oneStop} className="choices ready-descriptions" role="group" aria-label="人物描述预设">
        {storeVisitAvatarPresets.map(({ id, name, scene, ...preset }) => (
          <button
            key={id}
            type="button"
            className="choice"
            aria-pressed={value.avatarDescription === preset.avatarDescription}
            disabled={disabled}
            onClick={() => onChange(preset)}
          >
            {name}
            <small className="quiet">{scene}</small>
          </button>
        ))}
      </div>
      <div className="looks-of-person">
        <Field label="外貌与地域">
          <Input value={value.ethnicity} onChange={change('ethnicity')} />
        </Field>
        <Field label="性别">
          <NativeSelect aria-label="人物性别" value={value.gender} onChange={change('gender')}>
            {['随机', '女', '男'].map(gender => (
              <option key={gender}>{gender}</option>
            ))}
          </NativeSelect>
        </Field>
        <Field label="年龄范围">
          <Input aria-label="人物年龄范围" placeholder="例如：28–35岁" value={value.age} onChange={change('age')} />
        </Field>
      </div>
      <Field label="形象与表达风格">
        <Textarea
          aria-label="人物形象描述"
          rows={4}
          placeholder="描述长相、穿着、气质和表达方式，可自由修改。"
          value={value.avatarDescription}
          onChange={change('avatarDescription')}
        />
      </Field>
      <p className="small quiet">
        描述会直接用于 Seedance
        视频生成，不单独生成照片；不同视频中的人物长相可能有变化。需要固定同一个人时，可选择已有形象。
      </p>
    </>
  )
}
