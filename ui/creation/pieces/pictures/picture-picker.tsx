import { ImagePlus } from 'lucide-react'
import { type ReactNode, useRef } from 'react'
import { toast } from '#ui/kit/notices/toasts.ts'
import { BrandImageFileInput } from '../../media/brand-image-file-input.tsx'
import { fileMatchesAccept } from '../../model/media/local-media.ts'
import { DropPlace } from './drop-place.tsx'
import './pictures.css'

/** Which pictures can be used here, and the sentences for those that can't. */
type PictureRules = {
  /** As of a file input: types, endings, or both. */
  accept: string
  wrongKind: string
  maxBytes?: number
  tooLarge?: string
  /** How many there is room for. */
  slots?: number
  tooMany?: string
}

/** Why these pictures can't be taken, or nothing. One that can't be used refuses them all. */
export function pictureTrouble(files: readonly File[], rules: PictureRules): string | undefined {
  const { accept, wrongKind, maxBytes, tooLarge = wrongKind, slots, tooMany } = rules
  if (files.some(file => !fileMatchesAccept(accept, file))) return wrongKind
  if (maxBytes !== undefined && files.some(({ size }) => size > maxBytes)) return tooLarge
  if (slots !== undefined && files.length > slots) return tooMany ?? '图片数量超过上限'
  return undefined
}

type PicturePickerProps = PictureRules & {
  /** What the picked pictures are for: the name of the file input. */
  name: string
  label: ReactNode
  hint?: ReactNode
  /** In place of the arrow: the picture that is already chosen. */
  picture?: ReactNode
  multiple?: boolean
  disabled?: boolean
  onFiles(files: File[]): void
  /** Lies in the place above the button: the pictures that are there already. */
  children?: ReactNode
}

/** Takes pictures by click, by drop or from the user's brand images; only those that keep the rules are handed on. */
export function PicturePicker(props: PicturePickerProps) {
  const { name, label, hint, picture, multiple = false, disabled = false, onFiles, ...rules } = props
  const input = useRef<HTMLInputElement>(null)
  function take(picked: File[]) {
    const files = multiple ? picked : picked.slice(0, 1)
    if (files.length === 0) return
    const trouble = pictureTrouble(files, rules)
    if (trouble) toast.error(trouble)
    else onFiles(files)
  }
  return (
    <div className="picture-picker">
      <DropPlace disabled={disabled} onFiles={take}>
        {props.children}
        <button type="button" className="whole-place" disabled={disabled} onClick={() => input.current?.click()}>
          {picture ?? <ImagePlus className="icon" />}
          <b>{label}</b>
          {hint && <span className="small quiet">{hint}</span>}
        </button>
      </DropPlace>
      <BrandImageFileInput
        ref={input}
        className="only-spoken"
        tabIndex={-1}
        aria-label={name}
        accept={rules.accept}
        multiple={multiple}
        disabled={disabled}
        onChange={event => {
          take([...(event.target.files ?? [])])
          // The same file can be picked again after it was mended.
          event.target.value = ''
        }}
      />
    </div>
  )
}
