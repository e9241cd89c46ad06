import { Check, UserRound, UserRoundPlus, X } from 'lucide-react'
import { useState } from 'react'
import type { CommerceBrief } from '#ui/creation/model/form/form.ts'
import { Button, LazyPicture, Tool } from '#ui/kit/parts/index.ts'
import type { ChosenPreset, PersonDescription, PortraitPhoto } from '../records.ts'
import { isPortraitVerified } from '../rules.ts'
import { AvatarDialog } from './avatar-dialog.tsx'
import { type ShownPerson, shownPerson } from './rules.ts'
import './avatar.css'

export type CommerceAvatarFieldProps = {
  value: CommerceBrief
  /** The form's picture with the role `person`. */
  person?: PortraitPhoto
  /** Who `value.presetId` names, once that is known. */
  preset?: ChosenPreset
  disabled?: boolean
  /** Opens the platform's people. */
  onPlatform(): void
  /** Opens the portrait library without a photo. */
  onLibrary(): void
  /** Picks a photo of a person. */
  onUpload(): void
  onCustom(description: PersonDescription): void
  onRemove(): void
  /** Goes on with the authorisation of the person's photo. */
  onAuthorize(): void
  onPreview(photo: PortraitPhoto): void
}

/** "数字人形象": who appears in a product or store video. */
export function CommerceAvatarField(props: CommerceAvatarFieldProps) {
  const { value, person, preset, disabled = false } = props
  const [open, setOpen] = useState(false)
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

type ShownProps = { shown: ShownPerson; disabled: boolean }

function Portrait({ shown, disabled, onPreview }: ShownProps & Pick<CommerceAvatarFieldProps, 'onPreview'>) {
  const photo = shown.kind === 'photo' ? shown.photo : undefined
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

function About({ shown, disabled, onAuthorize }: ShownProps & Pick<CommerceAvatarFieldProps, 'onAuthorize'>) {
  switch (shown.kind) {
    case 'described':
      return (
        <>
          <small className="agreed">虚拟人物 · 无需本人扫码授权</small>
          <small className="quiet description" title={shown.text}>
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
