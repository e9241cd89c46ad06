import { Upload } from 'lucide-react'
import { type DragEvent, type ReactNode, useState } from 'react'

export type UploadRules = {
  /** As of a file input: ".png,image/*". */
  accept?: string
  multiple?: boolean
  /** Returns why this file can't be used, or nothing. Replaces the check against `accept`. */
  check?(file: File): string | null | undefined
}

/** The browser enforces `accept` only in the file picker, and users can switch it off there. */
function accepts(accept: string, { name, type }: File): boolean {
  return accept.split(',').some(entry => {
    const kind = entry.trim().toLowerCase()
    if (kind.startsWith('.')) return name.toLowerCase().endsWith(kind)
    return kind.endsWith('/*') ? type.startsWith(kind.slice(0, -1)) : type === kind
  })
}

/** Splits the picked files into those that can be used and the reasons against the others. */
export function sortUploads(picked: readonly File[], { accept, multiple, check }: UploadRules) {
  if (!multiple && picked.length > 1) return { files: [], troubles: ['一次只能选择一个文件'] }
  const troubleOf = check ?? (file => (!accept || accepts(accept, file) ? undefined : '不支持此文件格式'))
  const files: File[] = []
  const troubles = new Set<string>()
  for (const file of picked) {
    const trouble = troubleOf(file)
    if (trouble) troubles.add(trouble)
    else files.push(file)
  }
  return { files, troubles: [...troubles] }
}

export type UploadFieldProps = UploadRules & {
  label: ReactNode
  hint?: ReactNode
  /** An error that occurred after the files were handed on. */
  error?: ReactNode
  onFiles(files: File[]): void
  disabled?: boolean
  /** Replaces the arrow: a lucide icon with the class `icon`. */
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
          // Without this the same file couldn't be picked again after the user has fixed it.
          event.target.value = ''
        }}
      />
    </label>
  )
}
