/*
 * Shows a form field for one chosen look: a summary with a button to remove it, and a button that
 * opens the library dialog. The parent owns the id. The field itself only remembers whether the
 * dialog is open and which look was last picked in it. A pick is stored here and its id goes to
 * the parent through `onChange`; once that id returns as `value`, the stored look is drawn without
 * a request. For any other id, `usePresetLook` supplies the look.
 */
import { UserRound, X } from 'lucide-react'
import { useState } from 'react'
import type { PlatformPortraitLook } from '#common/creation/persons.ts'
import { Button, LazyPicture, Tool } from '#ui/kit/parts/index.ts'
import { usePresetLook } from '../use-preset-look.ts'
import { PlatformPortraitDialog } from './platform-portrait-dialog.tsx'
import './platform.css'

export type PlatformPortraitPickerProps = {
  /** The id of a look, or nothing. */
  value: string
  disabled?: boolean
  /** The number by which prompts name the look. */
  reference?: number
  /** Gets the empty text when the look is removed. */
  onChange(id: string): void
}

/** A field that holds one of the platform's people. */
export function PlatformPortraitPicker({ value, disabled, reference, onChange }: PlatformPortraitPickerProps) {
  const [open, setOpen] = useState(false)
  const [picked, setPicked] = useState<PlatformPortraitLook>()
  // If `value` is changed from outside, the ids differ and the old pick is ignored without having
  // to be cleared.
  const isPicked = picked?.id === value
  // An empty id switches the query off; the hook itself has to be called at each render.
  const known = usePresetLook(isPicked ? '' : value)
  const look = isPicked ? picked : known

  return (
    <div className="platform-picker">
      {value && (
        <div className="chosen">
          {look ? (
            <LazyPicture src={look.url} alt="" ratio="3 / 4" referrerPolicy="no-referrer" />
          ) : (
            <UserRound className="icon" aria-hidden="true" />
          )}
          <span className="words">
            <b className="cut">{look?.name ?? '已选平台形象'}</b>
            <small className="quiet">平台虚拟人物 · 无需本人扫码</small>
            {reference !== undefined && <small className="quiet">{`@图片${reference} · 人物参考`}</small>}
          </span>
          <Tool label="移除平台形象" disabled={disabled} onClick={() => onChange('')}>
            <X className="icon" />
          </Tool>
        </div>
      )}
      <Button variant="outline" disabled={disabled} onClick={() => setOpen(true)}>
        {value ? '更换平台形象' : '平台形象库'}
      </Button>
      <PlatformPortraitDialog
        open={open}
        onOpenChange={setOpen}
        selectedId={value}
        onSelect={chosen => {
          setPicked(chosen)
          onChange(chosen.id)
        }}
      />
    </div>
  )
}
