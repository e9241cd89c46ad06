import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { isKey, isRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { limiter, serialQueue } from '#common/queues.ts'
import { ifExists, privateFolder, writeAtomic } from '#platform/node/index.ts'
import { tellStoredDamage } from '#platform/node/stored-file.ts'
import { sha256 } from '../sha256.ts'

/** The receipt of one order. It is never deleted, so that its idempotency key never orders a second poster. */
export type PosterRequestReceipt = {
  key: string
  /**
   * SHA-256 of the body's JSON. Empty for a receipt that was damaged: its body is unknown, so the key is only looked
   * up.
   */
  hash: string
  /** `submitting`, `rejected`, `unknown`, or the job's status as last seen. */
  state: string
  job_id: string | null
}

const SUFFIX = '.json'
/** Final states. An order in any other state may still produce a paid poster. */
const settled = ['succeeded', 'failed', 'cancelled', 'rejected']

export const isInFlight = ({ state }: PosterRequestReceipt) => !settled.includes(state)

/** The hash of the exact JSON text: the order of members counts. */
export const hashOf = (body: unknown) => sha256(JSON.stringify(body ?? null))

/** Parses a receipt; null for a damaged one. */
function parseReceipt(text: string, key: string): PosterRequestReceipt | null {
  let value: unknown
  try {
    value = JSON.parse(text)
  } catch {
    return null
  }
  if (!isRecord(value) || value.key !== key) return null
  const { hash, state, job_id } = value
  const isWhole =
    typeof hash === 'string' && typeof state === 'string' && (job_id === null || typeof job_id === 'string')
  return isWhole ? (value as PosterRequestReceipt) : null
}

type Known = {
  receipts: Map<string, PosterRequestReceipt>
  /** The keys of damaged receipts, known from their file names. */
  damaged: Set<string>
}

async function readReceipts(folder: string): Promise<Known> {
  const names = (await ifExists(readdir(folder))) ?? []
  const keys = names.flatMap(name => (name.endsWith(SUFFIX) ? [name.slice(0, -SUFFIX.length)] : [])).filter(isKey)
  const known: Known = { receipts: new Map(), damaged: new Set() }
  const inTurn = limiter(32)
  const read = async (key: string) => {
    const receipt = parseReceipt(await readFile(join(folder, key + SUFFIX), 'utf8'), key)
    if (receipt) known.receipts.set(key, receipt)
    else known.damaged.add(key)
  }
  await Promise.all(keys.map(key => inTurn(() => read(key))))
  return known
}

/**
 * The receipts of all accounts, one file per order. They are cached for the whole run: only this process writes them,
 * and a busy shop has thousands. An unreadable receipt blocks every order, because it may be the one that prevents a
 * double payment; a damaged one blocks them until the cloud has answered for its key.
 */
export function createReceipts(folderOf: (ownerId: string) => string, warn: (message: string, error: unknown) => void) {
  const known = new Map<string, Known>()
  const inOrder = serialQueue()

  async function all(ownerId: string): Promise<Known> {
    const here = known.get(ownerId)
    if (here) return here
    try {
      const read = await readReceipts(folderOf(ownerId))
      const first = known.get(ownerId) ?? read
      known.set(ownerId, first)
      return first
    } catch (cause) {
      const sentence = '本机的海报生成记录无法读取，为避免重复付费，本次没有提交。请联系客服处理'
      throw new Failure(sentence, { status: 409, cause })
    }
  }

  async function write(ownerId: string, receipt: PosterRequestReceipt, damaged = false): Promise<void> {
    const folder = await privateFolder(folderOf(ownerId))
    await writeAtomic(join(folder, receipt.key + SUFFIX), JSON.stringify(receipt), { damaged })
  }

  return {
    all: async (ownerId: string) => [...(await all(ownerId)).receipts.values()],

    /** Replaces every damaged receipt by one that `find` reads from the cloud. */
    async mend(ownerId: string, find: (key: string) => Promise<Pick<PosterRequestReceipt, 'state' | 'job_id'>>) {
      const { receipts, damaged } = await all(ownerId)
      if (damaged.size === 0) return
      for (const key of damaged) {
        const receipt = { key, hash: '', ...(await find(key)) }
        await write(ownerId, receipt, true)
        receipts.set(key, receipt)
        damaged.delete(key)
      }
      tellStoredDamage('海报生成记录的文件已损坏，已向云端核对，不会重复付费')
    },

    /** Write-ahead: stores the receipt before the order is sent. It is on the disk when this resolves. */
    async open(ownerId: string, receipt: PosterRequestReceipt): Promise<void> {
      const { receipts } = await all(ownerId)
      await write(ownerId, receipt)
      receipts.set(receipt.key, receipt)
    },

    /**
     * Updates the receipt after an order was sent. A failed write is only a warning, since the buyer must still get the
     * poster.
     */
    async update(ownerId: string, key: string, news: Partial<PosterRequestReceipt>): Promise<void> {
      const { receipts } = await all(ownerId)
      const receipt = receipts.get(key)
      if (!receipt || (receipt.state === news.state && receipt.job_id === news.job_id)) return
      Object.assign(receipt, news)
      // Writes are serialised, and each one writes the newest state.
      await inOrder(() => write(ownerId, receipt)).catch(error => warn('海报生成记录未能写入磁盘', error))
    },
  }
}

export type Receipts = ReturnType<typeof createReceipts>
