import { ImagePlus } from 'lucide-react'
import { type ReactNode, useRef } from 'react'
import { toast } from '#ui/kit/notices/toasts.ts'
import { BrandImageFileInput } from '../../media/brand-image-file-input.tsx'
import { fileMatchesAccept } from '../../model/media/local-media.ts'
import { DropPlace } from './drop-place.tsx'
import './pictures.css'

/** Limits for the picked pictures, each with its error message. */
type PictureRules = {
  /** Like the `accept` attribute of a file input. */
  accept: string
  wrongKind: string
  maxBytes?: number
  tooLarge?: string
  /** How many more pictures can be added. */
  slots?: number
  tooMany?: string
}

/** Why the pictures are refused, or undefined. One bad picture refuses them all. */
export function pictureTrouble(files: readonly File[], rules: PictureRules): string | undefined {
  const { accept, wrongKind, maxBytes, tooLarge = wrongKind, slots, tooMany } = rules
  if (files.some(file => !fileMatchesAccept(accept, file))) return wrongKind
  if (maxBytes !== undefined && files.some(({ size }) => size > maxBytes)) return tooLarge
  if (slots !== undefined && files.length > slots) return tooMany ?? '图片数量超过上限'
  return undefined
}

type PicturePickerProps = PictureRules & {
  /** The accessible name of the file input. */
  name: string
  label: ReactNode
  hint?: ReactNode
  /** The chosen picture, in place of the icon. */
  picture?: ReactNode
  multiple?: boolean
  disabled?: boolean
  onFiles(files: File[]): void
  /** Rendered above the button: the pictures that were added before. */
  children?: ReactNode
}

/** An input for pictures, by click, by drop or from the user's brand images. `onFiles` gets only valid ones. */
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
          // Reset, so that picking the same file again fires a change event.
          event.target.value = ''
        }}
      />
    </div>
  )
}
