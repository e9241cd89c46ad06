import { useEffect } from 'react'
import { onFirstUse } from '#ui/kit/on-first-use.ts'
import { askAtEnd, orRestart } from '#ui/kit/session/question-at-end.ts'
import { useLatest } from '#ui/kit/use-latest.ts'
import { offerText, writtenIn } from '../requests/refused-form.ts'
import { boundUser, openBodies, workspaceScopeKey } from '../requests/request.ts'

type Unsaved = { text: string; isSent: boolean }

/** The unsaved texts of ended sessions, by account and enterprise, until the user has copied or dismissed them. */
const left = new Map<string, Unsaved[]>()

const guardTexts = onFirstUse(() => askAtEnd(() => left.size > 0, '请先在“AI客服”里复制登录中断时写的内容', orRestart))

/** Offers the texts that the user has left in this enterprise. Used by the console, which is remounted for each. */
export function useLeftTexts(): void {
  useEffect(() => {
    const scope = workspaceScopeKey()
    const all = left.get(scope)
    if (!all) return
    const isSent = all.some(({ isSent }) => isSent)
    const message = isSent ? '提交结果未确认，请先核对列表' : '登录中断时，有内容还没有保存'
    // One notice for all forms, since a form may lie over another one.
    offerText([...new Set(all.map(({ text }) => text))].join('\n'), message, {
      id: 'unsaved-texts',
      duration: Number.POSITIVE_INFINITY,
      onClose: () => left.delete(scope),
    })
  }, [])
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
      if (!text) return
      left.set(scope, [...(left.get(scope) ?? []), { text, isSent }])
      guardTexts()
    }
  }, [])
}
