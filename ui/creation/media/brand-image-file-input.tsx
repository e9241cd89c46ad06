import { Images } from 'lucide-react'
import { type ComponentProps, useRef, useState } from 'react'
import { Button, Dialog } from '#ui/kit/parts/index.ts'
import { BrandImageChooser } from './brand-image-chooser.tsx'

/** Puts files into an input as if the user had picked them from disk. */
function fillInput(input: HTMLInputElement, files: readonly File[]): void {
  const transfer = new DataTransfer()
  for (const file of files) transfer.items.add(file)
  input.files = transfer.files
  input.dispatchEvent(new Event('change', { bubbles: true }))
}

/** A file input with a button beside it that fills it from the user's brand images. */
export function BrandImageFileInput({ ref, ...rest }: Omit<ComponentProps<'input'>, 'type'>) {
  const { accept = '', multiple = false, disabled = false } = rest
  const input = useRef<HTMLInputElement>(null)
  const [open, setOpen] = useState(false)

  const take = (element: HTMLInputElement | null) => {
    input.current = element
    if (typeof ref === 'function') return ref(element)
    if (ref) ref.current = element
  }
  const use = (files: File[]) => {
    setOpen(false)
    if (input.current && !input.current.disabled) fillInput(input.current, files)
  }

  return (
    <>
      <input {...rest} type="file" ref={take} />
      <Button variant="outline" size="sm" disabled={disabled} onClick={() => setOpen(true)}>
        <Images className="icon" />
        从图片资料选择
      </Button>
      <Dialog open={open && !disabled} onOpenChange={setOpen}>
        <BrandImageChooser accept={accept} multiple={multiple} onFiles={use} />
      </Dialog>
    </>
  )
}
