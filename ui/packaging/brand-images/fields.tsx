/*
 * Holds the inputs that the details and the upload dialog share: choosing a category, picking
 * files and previewing a local one. They keep no draft themselves; choices go to the caller's
 * callbacks, and only the preview's address is local state.
 */
import { type ComponentProps, type ReactNode, useEffect, useRef, useState } from 'react'
import type { BrandImageCategory } from '#common/bridge/records.ts'
import { BRAND_IMAGE_CATEGORIES } from '#ui/creation/model/media/brand-images.ts'
import { Button, type ButtonProps, LazyPicture, NativeSelect } from '#ui/kit/parts/index.ts'

/** One that this program doesn't know counts among the others. */
export const categoryOf = (id: string) =>
  BRAND_IMAGE_CATEGORIES.find(category => category.id === id) ?? ({ id: 'other', label: '其它' } as const)

type CategorySelectProps = Omit<ComponentProps<'select'>, 'value' | 'onChange'> & {
  value: BrandImageCategory
  onChange(category: BrandImageCategory): void
}

/**
 * The value and the chosen option both pass through `categoryOf`, so callers get a known id even
 * if the stored one is unknown.
 */
export const CategorySelect = ({ value, onChange, ...rest }: CategorySelectProps) => (
  <NativeSelect {...rest} value={categoryOf(value).id} onChange={event => onChange(categoryOf(event.target.value).id)}>
    {BRAND_IMAGE_CATEGORIES.map(({ id, label }) => (
      <option key={id} value={id}>
        {label}
      </option>
    ))}
  </NativeSelect>
)

type PickProps = ButtonProps & { multiple?: boolean; onFiles(files: File[]): void; children: ReactNode }

/** Opens the system's dialog for pictures. */
export function PickButton({ multiple, onFiles, ...button }: PickProps) {
  const input = useRef<HTMLInputElement>(null)
  return (
    <>
      <Button {...button} onClick={() => input.current?.click()} />
      <input
        ref={input}
        type="file"
        hidden
        accept="image/png,image/jpeg,image/webp"
        multiple={multiple}
        onChange={({ target }) => {
          // Taken before the reset below, which empties the input's files.
          const files = [...(target.files ?? [])]
          // Lets the same file be picked again, which would otherwise cause no change event.
          target.value = ''
          // Callers can count on at least one file.
          if (files.length > 0) onFiles(files)
        }}
      />
    </>
  )
}

/** A picture that is still a file of this machine. */
export function FilePicture({ file, alt }: { file: File; alt: string }) {
  const [address, setAddress] = useState<string>()
  useEffect(() => {
    // The browser holds the file's data until the address is revoked, so every address made here
    // is given back by its own cleanup.
    const own = URL.createObjectURL(file)
    setAddress(own)
    return () => URL.revokeObjectURL(own)
  }, [file])
  return <LazyPicture className="of-file" src={address} alt={alt} />
}
