/*
 * Shows a settings section whose button calls `open` on the global `morviaContext`, then closes
 * the settings. A missing global and a failed call end in the same alert.
 */
import { useState } from 'react'
import type { DesktopGlobals, SlotProps } from '../../chat/contract.ts'
import { Button } from '../../chat/primitives.ts'
import { useTexts } from './texts.ts'

/** The way from the helper's settings to what the program knows of the business. */
export function ContextSettings({ close }: SlotProps['settings.section']) {
  const text = useTexts()
  const [busy, setBusy] = useState(false)
  const [failed, setFailed] = useState(false)
  const open = async () => {
    // Clears the alert of an earlier try, so that it doesn't stand beside the busy button.
    setFailed(false)
    setBusy(true)
    try {
      const { morviaContext } = globalThis as DesktopGlobals
      if (!morviaContext) throw new Error('Only the desktop program has that page')
      await morviaContext.open()
      close()
    } catch {
      // Only a failure frees the button; after a success `close` is called with `busy` still set.
      setBusy(false)
      setFailed(true)
    }
  }
  return (
    <div className="stack">
      <header>
        <h2>{text('myContext')}</h2>
        <p className="quiet">{text('contextDescription')}</p>
      </header>
      <div>
        <Button busy={busy} onClick={open}>
          {text('openContext')}
        </Button>
      </div>
      {failed && (
        <p className="trouble" role="alert">
          {text('contextFailed')}
        </p>
      )}
    </div>
  )
}
