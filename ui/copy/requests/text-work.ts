import { useEffect, useMemo, useState } from 'react'
import { USUAL_BODY_LIMIT } from '#common/cloud/exchange.ts'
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

/** Tells the screens that a stored request has come, gone or become known. */
const changes = createStore({})
const changed = () => changes.set({})

/** Fails unless this user is still signed in, and in the same session. */
export const checkTextSession = (userId: string, generation: number): Promise<void> =>
  accountCheck(() => getDesktopBridge().getSession(), { ownerId: userId, generation }, ACCOUNT_CHANGED)()

/** The ledger of one account, as every screen uses it. */
export function requestTextOnce(userId: string, generation: number): TextCall {
  const check = () => checkTextSession(userId, generation)
  const { request } = boundTo(check, { request: callCloud })
  const write = createTextRequestLedger({
    request,
    currentUser: () => userId,
    currentGeneration: () => generation,
    storage: {
      async get(key) {
        await intents().ready
        return JSON.parse(intents().get(key) ?? 'null') ?? undefined
      },
      set: (key, intent) => intents().set(key, JSON.stringify(intent)).then(changed),
      remove: key => intents().remove(key).then(changed),
    },
    newKey: () => `copy-${crypto.randomUUID()}`,
  })
  return async (path, body, ...rest) => {
    // The main process would refuse it without a status: it would stay stored, and in the way of every other text.
    if (JSON.stringify(body).length > USUAL_BODY_LIMIT) throw new Error('请求内容过大')
    const answer = await write(path, body, ...rest)
    // The account may have changed while the text was being kept.
    await check()
    return answer
  }
}

const storedOf = (userId: string) => intents().get(textIntentPrefix + userId)

/** The account's open request, whoever made it. */
export async function readOpenRequest(userId: string): Promise<OpenRequest | undefined> {
  await intents().ready
  return openRequestOf(storedOf(userId))
}

export const readRevisionIntent = async (userId: string) => revisionReading(await readOpenRequest(userId))
export const readCreationIntent = async (userId: string) => creationReading(await readOpenRequest(userId))

/** The request that an earlier press has left open. One that is being made right now doesn't count as left. */
export function useOpenRequest(): OpenRequest | undefined {
  const { user } = useSession()
  const { textBusy } = useWorkflow()
  const [isKnown, setKnown] = useState(false)
  const [shown, setShown] = useState<string | null>(null)
  useStore(changes)
  useEffect(() => {
    // Where the storage fails, the next press says so.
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

/** What the rules of a screen need to have a copy written for the open project. */
export type TextWork = {
  /** Empty while nobody is signed in. */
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
        // A request never reaches the disk before the draft that it was made from.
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
 * Puts a paid text where a kill can't take it. A project that has been left takes no change: then this fails, so that
 * the request stays open and the text can be fetched again.
 */
export async function keepInProject({ workflow, flush }: Keeper, change: Partial<WorkflowState>): Promise<void> {
  const before = workflow.read()
  workflow.update(change)
  if (workflow.read() === before) throw new Error(PROJECT_LEFT)
  await flush()
}

/** Puts a text first in the project's own history, from where the history dialog takes it to the cloud. */
export function keepInHistory(work: Keeper, { id, text }: Pick<TextAnswer, 'id' | 'text'>): Promise<void> {
  const entry = { id, title: openingOf(text), content: text, createdAt: new Date().toISOString() }
  const others = work.workflow.read().copyHistory.filter(older => older.id !== id)
  return keepInProject(work, { copyHistory: [entry, ...others] })
}

/** The first `most` UTF-16 units, without half an emoji at their end. */
export const openingOf = (text: string, most = 30) => text.slice(0, most).replace(/[\ud800-\udbff]$/, '')
