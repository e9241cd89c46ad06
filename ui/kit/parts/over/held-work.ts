import { createContext, type FormEvent, useContext, useEffect, useId, useState } from 'react'

const Forms = createContext<Set<string> | null>(null)

/**
 * For a form inside a dialog or side sheet: while it holds what would have to be filled in again, only the panel's
 * buttons close it.
 */
export function useHeldWork(holds: boolean): void {
  const forms = useContext(Forms)
  const id = useId()
  useEffect(() => {
    if (!forms || !holds) return
    forms.add(id)
    return () => void forms.delete(id)
  }, [forms, holds, id])
}

const longTexts = 'textarea, [contenteditable]:not([contenteditable="false"])'

/**
 * A press beside a panel, or an Escape that was meant for something else, must not take away what somebody has done
 * in it. Long texts are noticed by themselves; names and other short ones may go.
 */
export function usePanelWork() {
  const [forms] = useState(() => new Set<string>())
  /** The texts that were typed, each with its panel: every opening has one of its own. */
  const [texts] = useState(() => new Map<Element, Element>())
  function stands([text, panel]: [Element, Element]): boolean {
    if (!panel.isConnected) return false
    // What was typed over the panel, or a step before, has gone into its form.
    if (!text.isConnected) return true
    return (text instanceof HTMLTextAreaElement ? text.value : (text.textContent ?? '')).trim() !== ''
  }
  return {
    Forms,
    forms,
    isHeld: () => forms.size > 0 || [...texts].some(stands),
    onInput({ target, currentTarget }: FormEvent) {
      if (target instanceof Element && target.matches(longTexts)) texts.set(target, currentTarget)
    },
  }
}
