import { useEffect } from 'react'
import { copyText } from '../notices/copy-text.ts'
import { type Toast, toast, toastFailure } from '../notices/toasts.ts'
import { onFirstUse } from '../on-first-use.ts'
import { useLatest } from '../use-latest.ts'
import { askAtEnd, orRestart } from './question-at-end.ts'
import { useSession } from './session-context.ts'

/** Long enough for the user to press the toast's button. */
const TIME_TO_COPY = 60_000

/** Says why a text wasn't saved, with a button that copies it. */
export function offerText(
  text: string,
  message: string,
  more: Pick<Partial<Toast>, 'id' | 'duration' | 'onClose'> = {},
): void {
  const run = () => void copyText(text).then(() => void toast.success('已复制'), toastFailure)
  // A second attempt is refused for the same reason, so it reuses the toast.
  toast.error(message, { id: 'outdated-form', duration: TIME_TO_COPY, action: { label: '复制已写内容', run }, ...more })
}

type LeftText = {
  text: string
  /** It was on its way when the session ended, so it may have been stored. */
  isSent: boolean
}

/**
 * The unsaved texts of forms that the end of a session has closed, until their user has copied or dismissed them. A scope
 * is an account, or a part of one. `advice` is shown when closing the window or an update would lose the texts.
 */
export function createLeftTexts(id: string, advice: string) {
  const left = new Map<string, LeftText[]>()
  const guard = onFirstUse(() => askAtEnd(() => left.size > 0, advice, orRestart))
  return {
    leave(scope: string, text: LeftText): void {
      left.set(scope, [...(left.get(scope) ?? []), text])
      guard()
    },
    offer(scope: string): void {
      const all = left.get(scope)
      if (!all) return
      const isSent = all.some(({ isSent }) => isSent)
      const message = isSent ? '提交结果未确认，请先核对列表' : '登录中断时，有内容还没有保存'
      // One notice for all forms, since a form may lie over another one.
      offerText([...new Set(all.map(({ text }) => text))].join('\n'), message, {
        id,
        duration: Number.POSITIVE_INFINITY,
        onClose: () => left.delete(scope),
      })
    },
  }
}

const accountTexts = createLeftTexts('left-texts', '请先复制登录中断时写的内容')

/** Offers what `useTextsBeyondSession` has kept for this account. For the workbench, which is mounted at each sign-in. */
export function useTextsOfLastSession(): void {
  const { user } = useSession()
  const scope = user?.id ?? ''
  useEffect(() => accountTexts.offer(scope), [scope])
}

/**
 * For a form that is only stored at the press of its button: if the end of the session closes it, the texts that were
 * not there `before` are offered for copying when the same user signs in again.
 */
export function useTextsBeyondSession(texts: readonly string[], before: readonly string[], isSent = false): void {
  const session = useSession()
  const latest = useLatest({ texts, before, isSent })
  useEffect(
    () => () => {
      const { texts, before, isSent } = latest.current
      const text = texts.filter(each => each && !before.includes(each)).join('\n')
      if (text && session.hasEnded()) accountTexts.leave(session.user?.id ?? '', { text, isSent })
    },
    [session],
  )
}
