import { type DragEvent, type ReactNode, useState } from 'react'
import { classes } from '#ui/kit/parts/index.ts'

type DropPlaceProps = {
  disabled?: boolean
  onFiles(files: File[]): void
  className?: string
  children: ReactNode
}

/** A drop zone for files, highlighted while files are dragged over it. */
export function DropPlace({ disabled = false, onFiles, className, children }: DropPlaceProps) {
  const [dropping, setDropping] = useState(false)
  const drag = (event: DragEvent, over: boolean) => {
    event.preventDefault()
    setDropping(over && !disabled)
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: what can be dropped here can also be chosen with the button inside
    <div
      className={classes('upload', className)}
      data-dropping={dropping || undefined}
      onDragOver={event => drag(event, true)}
      onDragLeave={event => drag(event, false)}
      onDrop={event => {
        drag(event, false)
        if (!disabled) onFiles([...event.dataTransfer.files])
      }}
    >
      {children}
    </div>
  )
}
