import { useEffect, useMemo, useState } from 'react'
import { BODY_TOO_LARGE, USUAL_BODY_LIMIT } from '#common/cloud/exchange.ts'
import { codeOf } from '#common/failure.ts'
import { accountCheck, boundTo } from '#ui/creation/cloud/account.ts'
import { callCloud } from '#ui/creation/cloud/call-cloud.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { workspaceActions } from '#ui/creation/workspace/actions.ts'
import type { WorkflowOperations } from '#ui/creation/workspace/workflow/workflow-store.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { pageStorage } from '#ui/kit/storage/mirrored-storage.ts'
import { createStore, useStore } from '#ui/kit/store.ts'
import { creationReading, type OpenRequest, openRequestOf, revisionReading } from './intents.ts'
import type { Keeper } from './keeping.ts'
import { ACCOUNT_CHANGED, createTextRequestLedger, type TextCall, textIntentPrefix } from './ledger.ts'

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
export type TextWork = Keeper & {
  /** Empty while no user is signed in. */
  userId: string
  workflow: CopyWorkflow
  write: TextCall
  openRequest(): Promise<OpenRequest | undefined>
}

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
      // It goes on after its screen is gone, and must not save a text for another account.
      ...boundTo(() => checkTextSession(userId, generation), { saveCopyHistory: cloudApi.saveCopyHistory }),
    }
  }, [userId, generation, read, update, acquireTextTask, captureCopyDraft, requestCopyReplacement])
}
