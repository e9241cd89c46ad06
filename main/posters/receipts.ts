import { createHash } from 'node:crypto'
import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { hasExactly, isKey, type PlainRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { limiter, serialQueue } from '#common/queues.ts'
import { ifExists, privateFolder, writeAtomic } from '#platform/node/index.ts'

/** What is known of one order. It stays for good, so that its key never orders a second poster. */
export type PosterRequestReceipt = {
  key: string
  /** SHA-256 of the body's JSON text. */
  hash: string
  /** `submitting`, `rejected`, `unknown`, or the job's status as last seen. */
  state: string
  job_id: string | null
}

const SUFFIX = '.json'
/** Everything else may still bring a poster that is paid for. */
const settled = ['succeeded', 'failed', 'cancelled', 'rejected']

export const isInFlight = ({ state }: PosterRequestReceipt) => !settled.includes(state)

/** By the body's text exactly as it was given: the order of its members counts. */
export const hashOf = (body: unknown) =>
  createHash('sha256')
    .update(JSON.stringify(body ?? null))
    .digest('hex')

function parseReceipt(text: string): PosterRequestReceipt {
  const value: unknown = JSON.parse(text)
  const { key, hash, state, job_id } = hasExactly(value, ['key', 'hash', 'state', 'job_id'])
    ? value
    : ({} as PlainRecord)
  const isText = [key, hash, state].every(member => typeof member === 'string')
  if (!isText || !(job_id === null || typeof job_id === 'string')) throw new Error('Not a receipt')
  return value as PosterRequestReceipt
}

async function readReceipts(folder: string): Promise<PosterRequestReceipt[]> {
  const names = (await ifExists(readdir(folder))) ?? []
  const keys = names.flatMap(name => (name.endsWith(SUFFIX) && isKey(name.slice(0, -SUFFIX.length)) ? [name] : []))
  const inTurn = limiter(32)
  return Promise.all(keys.map(name => inTurn(async () => parseReceipt(await readFile(join(folder, name), 'utf8')))))
}

/**
 * The receipts of all accounts, one file an order. They are read once a run: nobody else writes them, and a busy shop
 * has thousands. One that can't be read fails every order, because it may be the one that guards against paying twice.
 */
export function createReceipts(folderOf: (ownerId: string) => string, warn: (message: string, error: unknown) => void) {
  const known = new Map<string, Map<string, PosterRequestReceipt>>()
  const inOrder = serialQueue()

  async function all(ownerId: string): Promise<Map<string, PosterRequestReceipt>> {
    const here = known.get(ownerId)
    if (here) return here
    try {
      const read = await readReceipts(folderOf(ownerId))
      const receipts = known.get(ownerId) ?? new Map(read.map(receipt => [receipt.key, receipt]))
      known.set(ownerId, receipts)
      return receipts
    } catch (cause) {
      const sentence = '本机的海报生成记录无法读取，为避免重复付费，本次没有提交。请联系客服处理'
      throw new Failure(sentence, { status: 409, cause })
    }
  }

  async function write(ownerId: string, receipt: PosterRequestReceipt): Promise<void> {
    const folder = await privateFolder(folderOf(ownerId))
    await writeAtomic(join(folder, receipt.key + SUFFIX), JSON.stringify(receipt))
  }

  return {
    all: async (ownerId: string) => [...(await all(ownerId)).values()],

    /** Opens the receipt of an order that hasn't gone out yet. It is on the disk when this resolves. */
    async open(ownerId: string, receipt: PosterRequestReceipt): Promise<void> {
      const receipts = await all(ownerId)
      await write(ownerId, receipt)
      receipts.set(receipt.key, receipt)
    },

    /** Notes what has become of an order. It is out already: a full disk must not hide the poster from its buyer. */
    async update(ownerId: string, key: string, news: Partial<PosterRequestReceipt>): Promise<void> {
      const receipts = await all(ownerId)
      const receipt = receipts.get(key)
      if (!receipt || (receipt.state === news.state && receipt.job_id === news.job_id)) return
      Object.assign(receipt, news)
      // Several answers may come at once: whoever writes last writes what is known then.
      await inOrder(() => write(ownerId, receipt)).catch(error => warn('海报生成记录未能写入磁盘', error))
    },
  }
}

export type Receipts = ReturnType<typeof createReceipts>
