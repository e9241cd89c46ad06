import { Upload } from 'lucide-react'
import { type DragEvent, type ReactNode, useState } from 'react'
import { sortUploads, type UploadRules } from './upload-rules.ts'

export type UploadFieldProps = UploadRules & {
  label: ReactNode
  hint?: ReactNode
  /** What went wrong after the files were taken. */
  error?: ReactNode
  onFiles(files: File[]): void
  disabled?: boolean
  /** In place of the arrow, a lucide icon with the class `icon`. */
  icon?: ReactNode
}

/** Takes files by click, by keyboard or by drop; only those that pass the check are handed on. */
export function UploadField({ label, hint, error, onFiles, disabled, icon, ...rules }: UploadFieldProps) {
  const [troubles, setTroubles] = useState<string[]>([])
  const [dropping, setDropping] = useState(false)

  const take = (picked: FileList | null) => {
    const sorted = sortUploads([...(picked ?? [])], rules)
    setTroubles(sorted.troubles)
    if (sorted.files.length) onFiles(sorted.files)
  }
  const drag = (event: DragEvent, over: boolean) => {
    event.preventDefault()
    setDropping(over && !disabled)
  }
  const sentence = error || troubles.join('；')

  return (
    <label
      className="upload"
      data-dropping={dropping || undefined}
      onDragOver={event => drag(event, true)}
      onDragLeave={event => drag(event, false)}
      onDrop={event => {
        drag(event, false)
        if (!disabled) take(event.dataTransfer.files)
      }}
    >
      {icon ?? <Upload className="icon" />}
      <b>{label}</b>
      {hint && <span className="small quiet">{hint}</span>}
      {sentence && (
        <span className="small trouble" role="alert">
          {sentence}
        </span>
      )}
      <input
        type="file"
        className="only-spoken"
        accept={rules.accept}
        multiple={rules.multiple}
        disabled={disabled}
        onChange={event => {
          take(event.target.files)
          // The same file can be picked again after it was mended.
          event.target.value = ''
        }}
      />
    </label>
  )
}
