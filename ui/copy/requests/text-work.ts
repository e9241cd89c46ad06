import { useEffect, useMemo, useState } from 'react'
import { BODY_TOO_LARGE, USUAL_BODY_LIMIT } from '#common/cloud/exchange.ts'
import { cleanBridgeError, codeOf } from '#common/failure.ts'
import { accountCheck, boundTo } from '#ui/creation/cloud/account.ts'
import { callCloud } from '#ui/creation/cloud/call-cloud.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { askToGiveUp, GIVE_UP, giveUpRequest } from '#ui/creation/cloud/give-up.ts'
import { currentWorkflow, workspaceActions } from '#ui/creation/workspace/actions.ts'
import type { WorkflowOperations } from '#ui/creation/workspace/workflow/workflow-store.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { CloudCallError } from '#ui/kit/cloud/request.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { dismissToast, toast } from '#ui/kit/notices/toasts.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { pageStorage } from '#ui/kit/storage/mirrored-storage.ts'
import { createStore, useStore } from '#ui/kit/store.ts'
import { creationReading, type OpenRequest, openRequestOf, revisionReading } from './intents.ts'
import { type Keeper, leaveInHistory, moveHistory, PROJECT_LEFT } from './keeping.ts'
import {
  ACCOUNT_CHANGED,
  createTextRequestLedger,
  type TextAnswer,
  type TextLedger,
  textIntentPrefix,
} from './ledger.ts'

const intents = () => pageStorage(textIntentPrefix)

/** Notifies the screens that the stored request has changed. */
const changes = createStore({})
const changed = () => changes.set({})

/** Fails when the account or its session has changed. */
export const checkTextSession = (userId: string, generation: number): Promise<void> =>
  accountCheck(() => getDesktopBridge().getSession(), { ownerId: userId, generation }, ACCOUNT_CHANGED)()

/** The accounts for which a text is being sent or looked up, by whichever screen. */
const atWork = new Set<string>()

/** The text ledger of one account, for all screens. */
export function requestTextOnce(
  userId: string,
  generation: number,
  keepInHistory: (answer: TextAnswer) => Promise<unknown>,
  storage = intents,
): TextLedger {
  const check = () => checkTextSession(userId, generation)
  const { request } = boundTo(check, { request: callCloud })
  const ledger = createTextRequestLedger({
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
    keepInHistory,
    atWork,
  })
  async function write(...[path, body, ...rest]: Parameters<TextLedger['write']>) {
    // The main process would refuse it without a status: the request would stay pending and block every other text.
    if (JSON.stringify(body).length > USUAL_BODY_LIMIT) throw new Error(BODY_TOO_LARGE)
    const answer = await ledger.write(path, body, ...rest)
    // The account may have changed while the text was being stored. A session that can't be read is no such change:
    // the text is paid for, and no request leads to it any more.
    await check().catch(error => {
      if (codeOf(error) === 'AUTH_SESSION_CHANGED') throw error
    })
    return answer
  }
  return { ...ledger, write }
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
  /** As the ledger's; the user is told when an earlier text has come instead. */
  write: TextLedger['write']
  openRequest(): Promise<OpenRequest | undefined>
  /** Drops the account's pending request if the user agrees. Resolves to whether it is settled. */
  giveUp(): Promise<boolean>
}

type TextWorkNeeds = Omit<TextWork, 'write' | 'giveUp'> & {
  ledger: TextLedger
  /** Asks whether the pending request may be dropped. */
  ask(): Promise<boolean>
}

/** The toast about the pending request: there is one at most, and none from before the last press. */
const about = { id: 'pending-text' }

export const askToGiveUpText = () =>
  askToGiveUp('会先再查询一次，写好的文案将存入“历史文案”。还没写好的不能再取回，重新生成会另外计费。')

/**
 * Drops a pending request for a text if the user agrees. `drop` resolves to the text if it has come by now. Resolves to
 * whether the request is settled.
 */
export async function giveUpText(ask: TextWorkNeeds['ask'], drop: () => Promise<unknown>, about: { id: string }) {
  const ending = await giveUpRequest(ask, drop, about)
  if (!ending) return false
  toast.success(ending.answer ? '原请求的文案已写好，存入了“历史文案”' : '已放弃原请求，可以重新生成', about)
  return true
}

export function createTextWork({ ledger, ask, ...shared }: TextWorkNeeds): TextWork {
  const { workflow } = shared
  return {
    ...shared,
    workflow: {
      ...workflow,
      async requestCopyReplacement(...request) {
        const isReplaced = await workflow.requestCopyReplacement(...request)
        // All projects show the former copy from there.
        if (isReplaced) void moveHistory(shared)
        return isReplaced
      },
    },

    async write(...request) {
      dismissToast(about.id)
      // The draft has to be on the disk before the request that was made from it.
      await shared.flush()
      const answer = await ledger.write(...request)
      if (!answer) {
        toast.info('上一条文案已写好，存入了“历史文案”。这一条还没有生成，请再点一次', { ...about, duration: 10_000 })
      }
      return answer
    },

    giveUp: () => giveUpText(ask, ledger.giveUp, about),
  }
}

export function useTextWork(): TextWork {
  const { user, generation } = useSession()
  const userId = user?.id ?? ''
  const { hydrated, read, update, acquireTextTask, captureCopyDraft, requestCopyReplacement } = useWorkflow()
  const work = useMemo(() => {
    const keeper = {
      workflow: { read, update, acquireTextTask, captureCopyDraft, requestCopyReplacement },
      flush: workspaceActions.flush,
      // It goes on after its screen is gone, and must not save a text for another account.
      ...boundTo(() => checkTextSession(userId, generation), {
        copyHistory: cloudApi.copyHistory,
        saveCopyHistory: cloudApi.saveCopyHistory,
      }),
    }
    return createTextWork({
      ...keeper,
      userId,
      ledger: requestTextOnce(userId, generation, answer =>
        // The text belongs to no project: whichever is open by now can take it.
        leaveInHistory({ ...keeper, workflow: currentWorkflow() }, answer),
      ),
      openRequest: () => readOpenRequest(userId),
      ask: askToGiveUpText,
    })
  }, [userId, generation, read, update, acquireTextTask, captureCopyDraft, requestCopyReplacement])
  // Texts whose move has failed would be missing in all other projects, and not every project has a history dialog.
  useEffect(() => {
    if (hydrated) void moveHistory(work)
  }, [hydrated, work])
  return work
}

/** Reports why no text has come. A request that is pending then can be given up there. */
export async function reportNoText(
  { openRequest, giveUp }: Pick<TextWork, 'openRequest' | 'giveUp'>,
  error: unknown,
  otherwise: string,
): Promise<void> {
  const sentence = cleanBridgeError(error, otherwise)
  // No failure: the text was written, and can be fetched in its project.
  if (sentence === PROJECT_LEFT) return void toast.info(sentence)
  const isPending = error instanceof CloudCallError && (await openRequest().catch(() => undefined)) !== undefined
  const action = { label: GIVE_UP, run: () => void giveUp() }
  toast.error(sentence, isPending ? { ...about, action, duration: 10_000 } : {})
}
