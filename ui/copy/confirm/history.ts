import { isFilledText, isId, isKey, isRecord, isWhole } from '#common/checks.ts'
import type { CopyVariant, SavedCopy, TextRequest } from '#common/cloud/answers/texts.ts'
import { cleanBridgeError, statusOf } from '#common/failure.ts'
import { createSendOnce, type Found, type PendingStore } from '#common/send-once.ts'
import type { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { GIVE_UP } from '#ui/creation/cloud/give-up.ts'
import { settling } from '#ui/creation/model/requests/settling.ts'
import { replaceCopy } from '#ui/creation/model/workflow/changes.ts'
import { dismissToast, toast } from '#ui/kit/notices/toasts.ts'
import type { MirroredStorage } from '#ui/kit/storage/mirrored-storage.ts'
import { createStore } from '#ui/kit/store.ts'
import {
  dropPending,
  giveUpText,
  KEPT_IN_HISTORY,
  type Keeper,
  moveHistory,
  NO_TEXT,
  type TextGeneration,
  type TextWork,
} from '../requests/index.ts'

export const fissionPrefix = 'dovrel-history-fission:v1:'

/** An account's order for a variant of a history entry, while its outcome is unknown. */
type HistoryFissionRecord = { id: string; variant: CopyVariant; key: string }

type Written = { id: string; text: string }

type VariantNeeds = {
  userId: string
  storage: MirroredStorage
  fromHistory: TextGeneration['fromHistory']
  textRequest(key: string): Promise<TextRequest>
  /** Puts a text into the project's own history, before its request is removed. */
  keep(written: Written): Promise<unknown>
}

/** Offers a text as the copy; resolves once the user has taken or declined it. */
type Offer = (text: string) => Promise<unknown>

const STILL_OPEN = '上次文案裂变请求仍在处理中，请稍后查询同一请求'

/** The toast about the pending request: there is one at most, and none from before the last press. */
const about = { id: 'pending-variant' }

/** The keys of orders that are being sent, also by screens that are gone. They must not be taken for lost ones. */
const underWay = new Set<string>()

const isFissionRecord = (value: unknown): value is HistoryFissionRecord =>
  isRecord(value) && isId(value.id) && isWhole(value.variant, 1, 3) && isKey(value.key)

/** Orders variants of history entries: one at a time for an account, and none paid for twice. */
export function createVariants({ userId, storage, fromHistory, textRequest, keep }: VariantNeeds) {
  const storageKey = fissionPrefix + userId

  async function read(): Promise<HistoryFissionRecord | undefined> {
    await storage.ready
    const record: unknown = JSON.parse(storage.get(storageKey) ?? 'null')
    return isFissionRecord(record) ? record : undefined
  }
  /** A record that can't be read was reported when the page opened. */
  const pending = () => read().catch(() => undefined)

  const orderOf = ({ id, variant }: HistoryFissionRecord) => ({ id, variant })

  const store: PendingStore = {
    async read() {
      const record = await pending()
      return record ? { key: record.key, body: JSON.stringify(orderOf(record)), at: 0 } : null
    },
    write: (_, { key, body }) =>
      storage.set(storageKey, JSON.stringify({ ...JSON.parse(body), key })).catch(cause => {
        throw new Error('无法保存裂变请求，请检查本地存储后重试', { cause })
      }),
    remove: () => storage.remove(storageKey).catch(() => void toast.error('裂变请求记录无法清理，请检查本地存储')),
  }

  async function find(key: string): Promise<Found<Written | 'failed'>> {
    if (underWay.has(key)) return { state: 'unclear', error: { status: 0, message: STILL_OPEN } }
    try {
      const { status, result } = await textRequest(key)
      if (status === 'succeeded' && isFilledText(result?.text, Number.POSITIVE_INFINITY))
        return { state: 'found', value: { id: key, text: result.text } }
      if (status === 'failed') return { state: 'found', value: 'failed' }
      return { state: 'unclear', error: { status: 0, message: STILL_OPEN, code: NO_TEXT } }
    } catch (error) {
      const status = statusOf(error)
      if (status === 404) return { state: 'none' }
      return { state: 'unclear', error: { status, message: '无法确认上次文案裂变结果，请稍后重试' } }
    }
  }

  const sender = (lookUp?: typeof find, offer?: Offer) =>
    createSendOnce<Written | 'failed'>({
      store,
      // A change of account remounts the page, which creates this anew.
      snapshot: () => ({ user: { id: userId, phone_masked: '' }, generation: 0, reason: 'login' }),
      async send(body, key) {
        const { id, variant } = body as ReturnType<typeof orderOf>
        underWay.add(key)
        try {
          return (await fromHistory(id, variant, key)) ?? { cloudError: { status: 0, message: '' } }
        } finally {
          underWay.delete(key)
        }
      },
      find: lookUp,
      async keep(written) {
        if (written === 'failed') return
        await keep(written)
        // Its order stays stored until the user has answered: after a kill the next press brings the same text.
        await offer?.(written.text)
      },
      settling: settling.copyVariant,
    })
  return {
    pending,
    /** Reports a stored record that can't be read. */
    checkStored: () => read().catch(() => void toast.error('无法读取待确认的历史文案裂变请求，请检查本地存储')),

    /** Drops the pending request. Resolves to its text if that has come by now, which is kept. */
    async drop(): Promise<Written | undefined> {
      const ending = await dropPending(sender(find), 'variant')
      return ending === 'failed' ? undefined : ending
    },

    /**
     * Has a variant of the entry `id` written, and offers it. Tells the user why there is none; `giveUp` is his way out
     * of a request that stays pending.
     */
    async make(id: string, offer: Offer, giveUp: () => void): Promise<void> {
      dismissToast(about.id)
      const wayOut = { ...about, action: { label: GIVE_UP, run: giveUp }, duration: 10_000 }
      const open = await pending()
      if (open && open.id !== id) {
        const earlier = await sender(find).resume('variant')
        if (earlier?.state === 'unclear')
          return void toast.error('请先核对上一次历史文案裂变请求，再选择其他文案', wayOut)
        if (earlier?.state === 'done' && earlier.value !== 'failed')
          toast.info('上一条裂变文案已写好，存入了“历史文案”')
      }
      if (!userId) return void toast.error('请先登录后再进行文案裂变')
      // One that hasn't arrived yet may still do so: it is sent again as it was, with its key.
      // A new order that fails is only looked up by the next press.
      const outcome = await (open?.id === id
        ? sender(find, offer).send('variant', orderOf(open))
        : sender(undefined, offer).send('variant', { id, variant: 1 + Math.floor(Math.random() * 3) }))
      if (outcome.state === 'changed') return
      if (outcome.state === 'done') {
        if (outcome.value === 'failed') toast.error('上次文案裂变失败，请再次点击重新生成')
        return
      }
      const { message } = outcome.error
      const tell = message === STILL_OPEN ? toast.info : toast.error
      if (message) tell(message, outcome.state === 'unclear' ? wayOut : {})
    },
  }
}

type Variants = ReturnType<typeof createVariants>

type HistoryNeeds = Keeper & {
  workflow: TextWork['workflow']
  cloud: Pick<typeof cloudApi, 'copyHistory' | 'deleteCopyHistory'>
  variants: Variants
  /** Asks whether the pending request may be dropped. */
  ask(): Promise<boolean>
}

/** The state and the operations of the history dialog. */
export function createCopyHistory({ cloud, variants, ask, ...keeper }: HistoryNeeds) {
  const { workflow, flush } = keeper
  const store = createStore({
    open: false,
    items: [] as readonly SavedCopy[],
    loading: false,
    error: '',
    selected: null as string | null,
    /** The entry whose variant was ordered, with an unknown outcome. */
    waiting: null as string | null,
    /** The entry whose deletion awaits the user's confirmation. */
    toDelete: null as string | null,
    deleting: false,
    varying: false,
  })
  let opening = 0

  const waitingEntry = async () => (await variants.pending())?.id ?? null

  function close() {
    opening++
    store.set({ open: false, selected: null })
  }

  async function load(selected: string | null) {
    const mine = ++opening
    const isOpen = () => mine === opening
    store.set({ open: true, loading: true, error: '', selected })
    const trouble = await moveHistory(keeper, isOpen)
    if (!isOpen()) return
    const listed = await cloud
      .copyHistory()
      .then(({ items }) => ({ items, error: trouble }))
      .catch(error => ({ error: cleanBridgeError(error, '获取文案历史失败') }))
    const waiting = await waitingEntry()
    if (!isOpen()) return
    store.set({ ...listed, waiting, loading: false })
    // Its variant may have been written by now.
    if (store.read().items.some(({ id }) => id === waiting)) store.set({ selected: waiting })
  }

  async function drop() {
    store.set({ varying: true })
    try {
      return await variants.drop()
    } finally {
      store.set({ varying: false })
    }
  }

  async function giveUp() {
    if (!(await giveUpText(ask, drop, about))) return
    const { open, selected } = store.read()
    await (open ? load(selected) : moveHistory(keeper))
  }

  return {
    store,
    close,
    select: (selected: string) => store.set({ selected }),
    askToDelete: (toDelete: string | null) => store.set({ toDelete }),
    open: () => load(null),

    /** Has a variant of the selected entry written, and offers it as the copy. */
    async vary() {
      const { selected, varying } = store.read()
      if (!selected || varying) return
      const token = workflow.captureCopyDraft()
      store.set({ varying: true })
      try {
        const offer = async (copy: string) => {
          if (!(await workflow.requestCopyReplacement(copy, state => replaceCopy(state, copy), token)))
            return void toast.info(KEPT_IN_HISTORY)
          await flush()
          close()
        }
        await variants.make(selected, offer, giveUp)
      } catch (error) {
        toast.error(cleanBridgeError(error, '文字生成失败'))
      } finally {
        void moveHistory(keeper)
        store.set({ varying: false, waiting: await waitingEntry() })
      }
    },

    /** Makes the selected entry the copy, as it stands. */
    async take() {
      const { selected, items, varying } = store.read()
      const copy = items.find(({ id }) => id === selected)?.content
      if (copy === undefined || varying) return
      // For the present copy `replaceCopy` would only drop what is known about its origin.
      const isTaken =
        copy === workflow.read().copy ||
        (await workflow.requestCopyReplacement(copy, state => replaceCopy(state, copy)))
      if (isTaken) close()
    },

    async remove() {
      const { toDelete, deleting } = store.read()
      if (!toDelete || deleting) return
      store.set({ deleting: true })
      try {
        if ((await variants.pending())?.id === toDelete) throw new Error('请先核对这条文案的裂变请求，再删除历史')
        await cloud.deleteCopyHistory(toDelete)
        const { items, selected } = store.read()
        store.set({ items: items.filter(({ id }) => id !== toDelete), toDelete: null })
        if (selected === toDelete) store.set({ selected: null })
      } catch (error) {
        toast.error(cleanBridgeError(error, '删除文案历史失败'))
      } finally {
        store.set({ deleting: false })
      }
    },
  }
}

export type CopyHistory = ReturnType<typeof createCopyHistory>
