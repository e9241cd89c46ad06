import type { SnapshotSource } from '#common/account.ts'
import { isId, isKey, isRecord } from '#common/checks.ts'
import { failedAnswer } from '#common/cloud/exchange.ts'
import { cleanBridgeError, Failure, statusOf } from '#common/failure.ts'
import { createSendOnce, type Found } from '#common/send-once.ts'
import type { MirroredStorage } from '#ui/kit/storage/mirrored-storage.ts'
import { storageKeys } from '../model/projects/storage.ts'
import { isRunKey } from '../model/requests/quick-video-run.ts'
import { settling } from '../model/requests/settling.ts'
import {
  isTitleDraft,
  isTitleRequest,
  isTitleResult,
  sameTitleDraft,
  type TitleDraft,
  type TitleRequest,
  type TitleResult,
} from '../model/workflow/title.ts'

export type TitleNeeds = {
  /** The `ownerScope` of user and project. */
  owner: string
  storage: MirroredStorage
  snapshot: SnapshotSource
  draft(): TitleDraft
  /** Acquires the lock for text tasks and returns a function that releases it; undefined while it is held. */
  acquire(): (() => void) | undefined
  generate(copy: string, provider: TitleDraft['textProvider'], key: string): Promise<unknown>
  lookup(key: string): Promise<unknown>
  /** Sets the title; false when what it was written from has changed. */
  apply(draft: TitleDraft, text: string): boolean
  /** `isApplied`: a new title was set. */
  notice(text: string, isError: boolean, isApplied?: boolean): void
  uuid?(): string
}

/** The outcome of a request: a title, or none. */
type Ended = TitleResult | 'failed'
type Notice = { text: string; isError: boolean }

const badStorage = (cause?: unknown) => new Failure('标题请求记录无效，请检查本地存储', { cause })

function checked(result: unknown): TitleResult {
  if (!isTitleResult(result)) throw new Error('标题结果无法核验，请稍后核对原请求')
  return result
}

/** Generates titles, one at a time, and applies each unless the copy or title has changed meanwhile. */
export function createTitleRequestController(needs: TitleNeeds) {
  const { owner, storage, draft, notice, uuid } = needs
  if (!owner) throw new Error('请登录后生成标题')
  const place = storageKeys.titleRequest(owner)
  let disposed = false
  let running = false
  /** The message of the last lookup, if the request hasn't ended. */
  let standing: Notice | undefined

  function read(): TitleRequest | undefined {
    const text = storage.get(place)
    if (text === null) return undefined
    let record: unknown
    try {
      record = JSON.parse(text)
    } catch (cause) {
      throw badStorage(cause)
    }
    if (!isTitleRequest(record, owner)) throw badStorage()
    return record
  }
  const stored = (work: Promise<void>) =>
    work.catch(cause => {
      throw badStorage(cause)
    })
  const write = (record: TitleRequest) => stored(storage.set(place, JSON.stringify(record)))
  const forget = () => stored(storage.remove(place))

  function endOf(request: unknown, key: string): Found<Ended> {
    if (!isRecord(request) || request.key !== key || request.kind !== 'title' || !isId(request.id))
      throw new Error('标题请求状态无法核验，请稍后重试')
    const { id, status, result } = request
    if (status === 'failed') return { state: 'found', value: 'failed' }
    if (status === 'succeeded') {
      if (!isRecord(result) || result.id !== id) throw new Error('标题结果与原请求不符')
      return { state: 'found', value: checked(result) }
    }
    if (status === 'pending') standing = { text: '标题请求仍在处理中，请稍后再次核对', isError: false }
    else if (status === 'unknown') standing = { text: '标题请求结果尚不明确，请稍后再次核对', isError: false }
    else throw new Error('标题请求状态无法核验，请稍后重试')
    return { state: 'unclear' }
  }

  const orders = createSendOnce<Ended>({
    store: {
      async read() {
        const record = read()
        return record ? { key: record.key, body: JSON.stringify(record.draft), at: 0 } : null
      },
      write(_, { key, body }) {
        if (!isKey(key)) throw new Error('无法创建标题请求标识')
        return write({ version: 1, owner, key, draft: JSON.parse(body) })
      },
      remove: async () => {}, // `forget` removes the record once the user has been told the outcome.
    },
    snapshot: () => (disposed ? null : needs.snapshot()),
    newKey: uuid,
    settling: settling.title,
    async send(body, key) {
      const { copy, textProvider } = body as TitleDraft
      try {
        return checked(await needs.generate(copy, textProvider, key))
      } catch (error) {
        return failedAnswer(error)
      }
    },
    async find(key) {
      try {
        return endOf(await needs.lookup(key), key)
      } catch (error) {
        if (statusOf(error) === 404 && failedAnswer(error).cloudError.code === 'TEXT_REQUEST_NOT_FOUND')
          return { state: 'none' }
        standing = { text: cleanBridgeError(error, '标题请求未完成，请稍后核对原请求'), isError: true }
        return { state: 'unclear' }
      }
    },
    async keep(ended) {
      const record = read()
      if (record && ended !== 'failed') await write({ ...record, result: ended })
    },
  })

  async function takeOver(from: TitleDraft, { text }: TitleResult) {
    const applied = needs.apply(from, text)
    await forget()
    notice(applied ? '标题已生成' : '原标题请求已完成，当前稿件已修改，未覆盖标题', false, applied)
  }

  /**
   * The open request. That of a one-click video serves only a press, and only as long as the texts are the same: the video
   * has its own way to the result.
   */
  async function openRequest(now: TitleDraft, submits: boolean): Promise<TitleRequest | undefined> {
    const record = read()
    if (!record || !isRunKey(record.key, 'title')) return record
    if (!submits) return undefined
    const present = { ...record, draft: { ...record.draft, titleRevision: now.titleRevision } }
    const serves = sameTitleDraft(present.draft, now)
    await (serves ? write(present) : forget())
    return serves ? present : undefined
  }

  async function ask(submits: boolean): Promise<void> {
    await stored(storage.ready)
    const now = draft()
    const record = await openRequest(now, submits)
    if (disposed || (!record && !submits)) return
    if (record?.result) return takeOver(record.draft, record.result)
    if (!record && !(isTitleDraft(now) && now.copy.trim())) throw new Error('请先填写文案')
    const from = record?.draft ?? now
    const maySend = submits && sameTitleDraft(now, from)
    const outcome = await (maySend ? orders.send('title', from) : orders.resume('title'))
    if (disposed || outcome?.state === 'changed') return
    if (outcome?.state === 'done' && outcome.value !== 'failed') return takeOver(from, outcome.value)
    if (outcome?.state === 'done') {
      await forget()
      notice('原标题请求已失败；再次点击可重新生成', true)
    } else if (outcome) {
      notice(standing?.text ?? outcome.error.message, standing?.isError ?? true)
    } else if (submits) {
      await forget()
      notice('未发现原标题请求，当前稿件已修改；再次点击可生成新标题', false)
    }
  }

  async function run(submits: boolean): Promise<void> {
    const release = disposed || running ? undefined : needs.acquire()
    if (!release) return
    running = true
    standing = undefined
    try {
      await ask(submits)
    } catch (error) {
      if (!disposed) notice(cleanBridgeError(error, '标题请求未完成，请稍后核对原请求'), true)
    } finally {
      running = false
      release()
    }
  }

  return {
    /** Generates a title, or looks up the outcome of the open request. */
    submit: () => run(true),
    /** Resumes an open request of an earlier run. Doesn't take the lock for text tasks when there is none. */
    async resume(): Promise<void> {
      const isOpen = await storage.ready.then(
        () => storage.get(place) !== null,
        () => true,
      )
      if (isOpen) await run(false)
    },
    /** Keeps the request of a one-click video, so that the next press finds its title. */
    async keep(key: string, from: TitleDraft): Promise<void> {
      await stored(storage.ready)
      if (disposed) return
      const open = read()
      // An earlier video has its own way to its title.
      if (!open || isRunKey(open.key, 'title')) await write({ version: 1, owner, key, draft: from })
    },
    dispose() {
      disposed = true
    },
  }
}
