/*
 * Offers text colours in a toolbar: one button applies the current colour again, the other opens a
 * palette. The component keeps nothing but the open state; the colour comes from the caller, and
 * applying, removing or choosing a custom one is handed back through callbacks. The order matters
 * around the text selection: the caller is told before the palette opens, and the palette closes
 * before a choice is passed on.
 */
import { ChevronDown, Plus, X } from 'lucide-react'
import { useState } from 'react'
import { Popover, PopoverContent, PopoverTrigger } from '#ui/kit/parts/index.ts'

/** Text colours by family: light, plain and dark, then greys. */
export const RICH_TEXT_PALETTE = [
  ['浅绿色', '#BFEDD2'],
  ['浅黄色', '#FBEEB8'],
  ['浅红色', '#F8CAC6'],
  ['浅紫色', '#ECCAFA'],
  ['浅蓝色', '#C2E0F4'],
  ['绿色', '#2DC26B'],
  ['黄色', '#F1C40F'],
  ['红色', '#E03E2D'],
  ['紫色', '#B96AD9'],
  ['蓝色', '#3598DB'],
  ['深蓝绿色', '#169179'],
  ['橙色', '#E67E23'],
  ['深红色', '#BA372A'],
  ['深紫色', '#843FA1'],
  ['深蓝色', '#236FA1'],
  ['浅灰色', '#ECF0F1'],
  ['中灰色', '#CED4D9'],
  ['灰色', '#95A5A6'],
  ['深灰色', '#7E8C8D'],
  ['海军蓝', '#34495E'],
  ['黑色', '#000000'],
  ['白色', '#FFFFFF'],
].map(([label = '', color = '']) => ({ label, color }))

/**
 * Hex digits may come in either case, so "#bfedd2" matches the palette's "#BFEDD2".
 */
const isSameColor = (one: string, other: string) => one.toLowerCase() === other.toLowerCase()

/**
 * A colour outside the palette has no label and is named by its own code.
 */
const colorName = (color: string): string =>
  RICH_TEXT_PALETTE.find(entry => isSameColor(entry.color, color))?.label ?? color

type ColorButtonProps = {
  color: string
  disabled: boolean
  /** Saves the selection, which opening the palette would lose. */
  onOpen(): void
  onApply(color: string): void
  onRemove(): void
  onCustom(): void
}

/**
 * Cancels the default action of an event. For a mouse press that keeps the focus from moving to
 * the palette; for the two focus events it stops the popover from moving focus itself on opening
 * and closing.
 */
const stayInText = (event: { preventDefault(): void }) => event.preventDefault()

/** A button for the last colour, and an arrow that opens the palette. */
export function ColorButton({ color, disabled, onOpen, onApply, onRemove, onCustom }: ColorButtonProps) {
  const [open, setOpen] = useState(false)
  // Wraps a menu action into a click handler that closes the palette first and then runs the
  // action, so any focus or dialog that the action brings up comes after the close was requested.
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
          // Called before the state changes, while the selection still exists, and on opening
          // only; on closing there is nothing to save.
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
