/*
 * Accepts files by click or drop and sends both through take. It asks check about each file, shows
 * the first complaint and passes the remaining files to onFiles, so a mixed batch is partly
 * accepted.
 */
import { Upload } from 'lucide-react'
import { type ReactNode, useState } from 'react'

export type UploadFieldProps = {
  label: ReactNode
  hint?: ReactNode
  /** As of a file input: ".png,image/*". */
  accept?: string
  multiple?: boolean
  /** The sentence that says why this file can't be used, or nothing. */
  check?(file: File): string | undefined | Promise<string | undefined>
  onFiles(files: File[]): void
  disabled?: boolean
}

/** Takes files by click or by drop. */
export function UploadField({ label, hint, accept, multiple, check, onFiles, disabled }: UploadFieldProps) {
  const [trouble, setTrouble] = useState<string>()
  const take = async (list: FileList | null) => {
    // Copied into an array before the await, because the change handler empties the input right
    // after calling take. Without multiple, three dropped files become one.
    const files = [...(list ?? [])].slice(0, multiple ? undefined : 1)
    const sentences = await Promise.all(files.map(file => check?.(file)))
    // When no file has a complaint this is undefined, which clears an earlier message.
    setTrouble(sentences.find(Boolean))
    const good = files.filter((_, index) => !sentences[index])
    if (good.length) onFiles(good)
  }
  return (
    <label
      className="upload"
      onDragOver={event => event.preventDefault()}
      onDrop={event => {
        // Without this the browser would open the dropped file itself, so it also runs while
        // disabled.
        event.preventDefault()
        if (!disabled) void take(event.dataTransfer.files)
      }}
    >
      <Upload className="icon" />
      <b>{label}</b>
      {hint && <span className="small quiet">{hint}</span>}
      {trouble && (
        <span className="trouble" role="alert">
          {trouble}
        </span>
      )}
      <input
        type="file"
        className="only-spoken"
        {...{ accept, multiple, disabled }}
        onChange={event => {
          // The value is emptied afterwards so that picking the same file again fires change.
          void take(event.target.files)
          event.target.value = ''
        }}
      />
    </label>
  )
}
