import type { PlainRecord } from '#common/checks.ts'
import { signedInWorkflowState, type WorkflowState } from '#ui/creation/model/workflow/state.ts'
import { createTaskLock } from '#ui/creation/model/workflow/task-lock.ts'
import { createCopyQuestion } from '#ui/creation/workspace/workflow/copy-question.ts'
import { type CloudCall, CloudCallError } from '#ui/kit/cloud/request.ts'
import { dismissAllToasts, toast, toastStore } from '#ui/kit/notices/toasts.ts'
import { openRequestOf } from './intents.ts'
import { leaveInHistory } from './keeping.ts'
import { createTextRequestLedger, type TextIntent } from './ledger.ts'
import { createTextWork, type TextWork } from './text-work.ts'

export const refusal = (status: number) => new CloudCallError({ status, message: `云端 ${status}` })
export const written = (text: string, kind = 'copy') => ({ id: `id-${text}`, kind, text })
export const succeeded = (result: unknown) => ({ status: 'succeeded', result })
const saved = (content: string) => ({ id: '', title: '', content, created_at: 0 })
export const notices = () => toastStore.read().map(({ text }) => text)

/** Returns the next of `answers`: an error is thrown, a function is called. */
export async function nextOf<Answer>(answers: unknown[]): Promise<Answer> {
  if (answers.length === 0) throw new Error('No more answers')
  const next = answers.shift()
  const answer = typeof next === 'function' ? await next() : next
  if (answer instanceof Error) throw answer
  return answer as Answer
}

/** A project with the real ledger, lock and confirmation, and a fake cloud that gives the test's `answers`. */
export function textBench(start: Partial<WorkflowState> = {}) {
  dismissAllToasts()
  const bench = {
    state: { ...signedInWorkflowState, ...start },
    user: 'u',
    stored: undefined as TextIntent | undefined,
    answers: [] as unknown[],
    /** The texts in the cloud's history, which all projects show. */
    shared: [] as string[],
    /** The text that the cloud's history refuses. */
    refused: '',
    sent: [] as { method: string; path: string; body?: PlainRecord; key?: string }[],
    /** The user's answer to any question. */
    agrees: true,
    /** Another project is open, so this one can't be changed. */
    left: false,
  }
  let keys = 0
  const ledger = createTextRequestLedger({
    request: ((method: string, path: string, body?: PlainRecord, key?: string) => {
      bench.sent.push({ method, path, body, key })
      return nextOf(bench.answers)
    }) as CloudCall,
    currentUser: () => bench.user,
    storage: {
      get: async () => bench.stored,
      set: async (_, stored) => void Object.assign(bench, { stored }),
      remove: async () => void Object.assign(bench, { stored: undefined }),
    },
    newKey: () => `key-${++keys}`,
    keepInHistory: answer => leaveInHistory(work, answer),
  })
  const read = () => bench.state
  const captureCopyDraft = () => read().copy
  const update: TextWork['workflow']['update'] = change => {
    if (!bench.left) bench.state = typeof change === 'function' ? change(read()) : { ...read(), ...change }
  }
  const question = createCopyQuestion({
    read,
    captureCopyDraft,
    change: update,
    sayMovedOn: toast.error,
    show: (text): void => void (text !== null && question.answer(bench.agrees)),
  })
  const acquireTextTask = createTaskLock(() => {}).acquire
  const work = createTextWork({
    userId: bench.user,
    workflow: { read, update, captureCopyDraft, acquireTextTask, requestCopyReplacement: question.request },
    ledger,
    ask: async () => bench.agrees,
    openRequest: async () => openRequestOf(JSON.stringify(bench.stored ?? null)),
    flush: async () => {},
    copyHistory: async () => ({ items: bench.shared.map(saved) }),
    async saveCopyHistory(content) {
      if (content === bench.refused) throw refusal(500)
      bench.shared.push(content)
      return saved(content)
    },
  })
  /** The texts in the history, whether they are still in the project or in the cloud by now. */
  const history = () => new Set([...read().copyHistory.map(({ content }) => content), ...bench.shared])
  return Object.assign(bench, { work, history })
}
