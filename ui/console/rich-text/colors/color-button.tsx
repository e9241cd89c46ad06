import { ChevronDown, Plus, X } from 'lucide-react'
import { useState } from 'react'
import { Popover, PopoverContent, PopoverTrigger } from '#ui/kit/parts/index.ts'
import { colorName, isSameColor, RICH_TEXT_PALETTE } from './palette.ts'

export type ColorButtonProps = {
  color: string
  disabled: boolean
  /** The selection has to be kept before anything opens. */
  onOpen(): void
  onApply(color: string): void
  onRemove(): void
  onCustom(): void
}

const stayInText = (event: { preventDefault(): void }) => event.preventDefault()

/** The last colour at a press, the others behind an arrow. */
export function ColorButton({ color, disabled, onOpen, onApply, onRemove, onCustom }: ColorButtonProps) {
  const [open, setOpen] = useState(false)
  const close = (run: () => void) => () => {
    setOpen(false)
    run()
  }
  return (
    <span className="color-button">
      <button
        type="button"
        className="tool"
        aria-label={`字体颜色 ${colorName(color)}`}
        title={`字体颜色 ${colorName(color)}`}
        disabled={disabled}
        onClick={() => onApply(color)}
      >
        <b style={{ borderColor: color }}>A</b>
      </button>
      <Popover
        open={open}
        onOpenChange={next => {
          if (next) onOpen()
          setOpen(next)
        }}
      >
        <PopoverTrigger asChild>
          <button type="button" className="tool narrow" aria-label="展开字体颜色" disabled={disabled}>
            <ChevronDown className="icon" />
          </button>
        </PopoverTrigger>
        <PopoverContent
          align="start"
          className="palette"
          role="menu"
          aria-label="字体颜色"
          onOpenAutoFocus={stayInText}
          onCloseAutoFocus={stayInText}
          onMouseDown={stayInText}
        >
          {RICH_TEXT_PALETTE.map(({ label, color: each }) => (
            <button
              key={each}
              type="button"
              role="menuitemradio"
              aria-checked={isSameColor(each, color)}
              aria-label={label}
              title={label}
              style={{ background: each }}
              onClick={close(() => onApply(each))}
            />
          ))}
          <button type="button" role="menuitem" aria-label="移除颜色" title="移除颜色" onClick={close(onRemove)}>
            <X className="icon" />
          </button>
          <button type="button" role="menuitem" aria-label="自定义颜色" title="自定义颜色" onClick={close(onCustom)}>
            <Plus className="icon" />
          </button>
        </PopoverContent>
      </Popover>
    </span>
  )
}
