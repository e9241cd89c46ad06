import { cleanBridgeError } from '#common/failure.ts'
import { tellWhile, toast } from '#ui/kit/notices/toasts.ts'
import { askFirst } from './ask-first.tsx'

export const GIVE_UP = '放弃原请求'

/** The question before a pending request is given up. `text` says what may be lost, and what is charged again. */
export const giveUpQuestion = (text: string) => ({
  title: `${GIVE_UP}？`,
  text,
  confirmLabel: GIVE_UP,
  cancelLabel: '保留',
  destructive: true,
})

export const askToGiveUp = (text: string): Promise<boolean> => askFirst(giveUpQuestion(text))

/**
 * Gives up a pending request if the user agrees. `drop` looks it up once more; its answer is returned. Null if the
 * request stays pending. `about` identifies the toast that says so.
 */
export async function giveUpRequest<Answer>(
  ask: () => Promise<boolean>,
  drop: () => Promise<Answer>,
  about: { id?: string } = {},
): Promise<{ answer: Answer } | null> {
  if (!(await ask())) return null
  try {
    return { answer: await tellWhile('正在查询原请求…', drop()) }
  } catch (error) {
    toast.error('原请求还不能放弃，请稍后再试', { ...about, description: cleanBridgeError(error, '') })
    return null
  }
}
