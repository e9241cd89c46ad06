import { useCallback, useState } from 'react'

type ColourToolProps = { label: string; sign: string; first: string; onPick(colour: string): void }

/** Picks a colour for the selection. It hears only the colour that the user stays with: each is a step to undo. */
export function ColourTool({ label, sign, first, onPick }: ColourToolProps) {
  const [colour, setColour] = useState(first)
  const hear = useCallback(
    (input: HTMLInputElement | null) => {
      const picked = () => {
        if (!input) return
        setColour(input.value)
        onPick(input.value)
      }
      input?.addEventListener('change', picked)
      return () => input?.removeEventListener('change', picked)
    },
    [onPick],
  )
  return (
    <label className="tool colour-tool" title={label}>
      <span aria-hidden="true">{sign}</span>
      <i style={{ background: colour }} />
      <input ref={hear} type="color" className="only-spoken" aria-label={label} defaultValue={first} />
    </label>
  )
}
