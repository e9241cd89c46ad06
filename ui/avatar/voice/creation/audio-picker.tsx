import { FileAudio } from 'lucide-react'
import { useRef } from 'react'
import { Button, UploadField } from '#ui/kit/parts/index.ts'

type Props = {
  /** There is a recording already. */
  again: boolean
  disabled: boolean
  busy: boolean
  onFile(file: File): void
}

const ACCEPT = 'audio/*,.wav,.mp3,.m4a,.flac'

/** Where the recording comes from: a wide place for the first one, a button to take another. */
export function AudioPicker({ again, disabled, busy, onFile }: Props) {
  const input = useRef<HTMLInputElement>(null)
  if (!again)
    return (
      <UploadField
        label="选择参考音频"
        hint="点击选择，或把录音拖到这里"
        icon={<FileAudio className="icon" />}
        accept={ACCEPT}
        disabled={disabled}
        // The cloud decides what it can read.
        check={() => null}
        onFiles={([file]) => file && onFile(file)}
      />
    )
  return (
    <>
      <Button variant="outline" size="sm" busy={busy} disabled={disabled} onClick={() => input.current?.click()}>
        更换音频
      </Button>
      <input
        ref={input}
        type="file"
        hidden
        accept={ACCEPT}
        onChange={({ target }) => {
          const [file] = target.files ?? []
          // The same file can be picked again after it was mended.
          target.value = ''
          if (file) onFile(file)
        }}
      />
    </>
  )
}
