import { useEffect, useMemo, useState } from 'react'
import { BODY_TOO_LARGE, USUAL_BODY_LIMIT } from '#common/cloud/exchange.ts'
import { codeOf } from '#common/failure.ts'
import { accountCheck, boundTo } from '#ui/creation/cloud/account.ts'
import { callCloud } from '#ui/creation/cloud/call-cloud.ts'
import type { WorkflowState } from '#ui/creation/model/workflow/state.ts'
import { workspaceActions } from '#ui/creation/workspace/actions.ts'
import type { WorkflowOperations } from '#ui/creation/workspace/workflow/workflow-store.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { pageStorage } from '#ui/kit/storage/mirrored-storage.ts'
import { createStore, useStore } from '#ui/kit/store.ts'
import { creationReading, type OpenRequest, openRequestOf, revisionReading } from './intents.ts'
import { ACCOUNT_CHANGED, createTextRequestLedger, type TextAnswer, type TextCall, textIntentPrefix } from './ledger.ts'

const intents = () => pageStorage(textIntentPrefix)

/** Notifies the screens that the stored request has changed. */
const changes = createStore({})
const changed = () => changes.set({})

/** Fails when the account or its session has changed. */
export const checkTextSession = (userId: string, generation: number): Promise<void> =>
  accountCheck(() => getDesktopBridge().getSession(), { ownerId: userId, generation }, ACCOUNT_CHANGED)()

/** The text ledger of one account, for all screens. */
export function requestTextOnce(userId: string, generation: number, storage = intents): TextCall {
  const check = () => checkTextSession(userId, generation)
  const { request } = boundTo(check, { request: callCloud })
  const write = createTextRequestLedger({
    request,
    currentUser: () => userId,
    currentGeneration: () => generation,
    storage: {
      async get(key) {
        await storage().ready
        return JSON.parse(storage().get(key) ?? 'null') ?? undefined
      },
      set: (key, intent) => storage().set(key, JSON.stringify(intent)).then(changed),
      remove: key => storage().remove(key).then(changed),
    },
    newKey: () => `copy-${crypto.randomUUID()}`,
  })
  return async (path, body, ...rest) => {
    // The main process would refuse it without a status: the request would stay pending and block every other text.
    if (JSON.stringify(body).length > USUAL_BODY_LIMIT) throw new Error(BODY_TOO_LARGE)
    const answer = await write(path, body, ...rest)
    // The account may have changed while the text was being stored. A session that can't be read is no such change:
    // the text is paid for, and no request leads to it any more.
    await check().catch(error => {
      if (codeOf(error) === 'AUTH_SESSION_CHANGED') throw error
    })
    return answer
  }
}

const storedOf = (userId: string) => intents().get(textIntentPrefix + userId)

/** The account's pending request, from whichever screen it came. */
export async function readOpenRequest(userId: string): Promise<OpenRequest | undefined> {
  await intents().ready
  return openRequestOf(storedOf(userId))
}

export const readRevisionIntent = async (userId: string) => revisionReading(await readOpenRequest(userId))
export const readCreationIntent = async (userId: string) => creationReading(await readOpenRequest(userId))

/** The account's pending request, unless it is being sent right now. */
export function useOpenRequest(): OpenRequest | undefined {
  const { user } = useSession()
  const { textBusy } = useWorkflow()
  const [isKnown, setKnown] = useState(false)
  const [shown, setShown] = useState<string | null>(null)
  useStore(changes)
  useEffect(() => {
    // If the storage fails, the next press reports it.
    intents().ready.then(
      () => setKnown(true),
      () => {},
    )
  }, [])
  const stored = isKnown && user ? storedOf(user.id) : null
  if (!textBusy && stored !== shown) setShown(stored)
  return useMemo(() => openRequestOf(shown), [shown])
}

export type CopyWorkflow = Pick<
  WorkflowOperations,
  'read' | 'update' | 'acquireTextTask' | 'captureCopyDraft' | 'requestCopyReplacement'
>

/** The dependencies for having a copy written for the open project. */
export type TextWork = {
  /** Empty while no user is signed in. */
  userId: string
  workflow: CopyWorkflow
  write: TextCall
  openRequest(): Promise<OpenRequest | undefined>
  /** Resolves once the project's draft would survive a kill. */
  flush(): Promise<unknown>
}

type Keeper = Pick<TextWork, 'flush'> & { workflow: Pick<CopyWorkflow, 'read' | 'update'> }

export function useTextWork(): TextWork {
  const { user, generation } = useSession()
  const userId = user?.id ?? ''
  const { read, update, acquireTextTask, captureCopyDraft, requestCopyReplacement } = useWorkflow()
  return useMemo(() => {
    const once = requestTextOnce(userId, generation)
    return {
      userId,
      workflow: { read, update, acquireTextTask, captureCopyDraft, requestCopyReplacement },
      async write(...request) {
        // The draft has to be on the disk before the request that was made from it.
        await workspaceActions.flush()
        return once(...request)
      },
      openRequest: () => readOpenRequest(userId),
      flush: workspaceActions.flush,
    }
  }, [userId, generation, read, update, acquireTextTask, captureCopyDraft, requestCopyReplacement])
}

export const KEPT_IN_HISTORY = '生成结果已保留在历史中，当前文案保持不变'

export const PROJECT_LEFT = '文案已生成，请回到原项目查询结果'

/**
 * Persists a paid text in its project. Fails when another project is open, so that the request stays pending and the
 * text can be fetched again.
 */
export async function keepInProject({ workflow, flush }: Keeper, change: Partial<WorkflowState>): Promise<void> {
  const before = workflow.read()
  workflow.update(change)
  if (workflow.read() === before) throw new Error(PROJECT_LEFT)
  await flush()
}

type WrittenText = Pick<TextAnswer, 'id' | 'text'>

/** The project's own history with this text first. The history dialog moves it to the cloud. */
export function historyWith({ copyHistory }: WorkflowState, { id, text }: WrittenText): WorkflowState['copyHistory'] {
  const entry = { id, title: openingOf(text), content: text, createdAt: new Date().toISOString() }
  return [entry, ...copyHistory.filter(older => older.id !== id)]
}

export const keepInHistory = (work: Keeper, written: WrittenText): Promise<void> =>
  keepInProject(work, { copyHistory: historyWith(work.workflow.read(), written) })

/** The first `most` UTF-16 units, without half an emoji at their end. */
export const openingOf = (text: string, most = 30) => text.slice(0, most).replace(/[\ud800-\udbff]$/, '')
