import { useEffect } from 'react'
import { createLeftTexts } from '#ui/kit/session/left-texts.ts'
import { useLatest } from '#ui/kit/use-latest.ts'
import { writtenIn } from '../requests/refused-form.ts'
import { boundUser, openBodies, workspaceScopeKey } from '../requests/request.ts'

/** By account and enterprise. */
const left = createLeftTexts('unsaved-texts', '请先在“AI客服”里复制登录中断时写的内容')

/** Offers the texts that the user has left in this enterprise. Used by the console, which is remounted for each. */
export function useLeftTexts(): void {
  useEffect(() => left.offer(workspaceScopeKey()), [])
}

/**
 * The end of a session closes all forms without a question. What the user has typed into this one is then offered for
 * copying when the same user opens the console again. The form itself shows the newest record by that time.
 */
export function useUnsavedTexts(unsaved: boolean, form: unknown, before?: unknown): void {
  const latest = useLatest({ unsaved, form, before })
  useEffect(() => {
    const [user, scope] = [boundUser(), workspaceScopeKey()]
    return () => {
      const { unsaved, form, before } = latest.current
      const text = unsaved && boundUser() !== user ? writtenIn(form, before) : ''
      // The cloud may have stored it, and a mass send that is copied and sent again reaches every customer twice.
      const isSent = writtenIn(form, [before, openBodies()]) !== text
      if (text) left.leave(scope, { text, isSent })
    }
  }, [])
}
