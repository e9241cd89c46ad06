import { channel, subscribe } from 'node:diagnostics_channel'
import { copyFile, link, readFile, rename, rm } from 'node:fs/promises'
import { isRecord, type PlainRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { type Content, ifExists, placeUnderFreeName, readCapped, retryWhileLocked, writeAtomic } from './index.ts'

/** How a store is read, and what saves it when its file is damaged or gone. */
export type Upkeep<T> = {
  /** What is stored, in the user's words: every sentence about it begins so. */
  name: string
  /**
   * Makes sense of the content, and fails where it makes none. `refuseLater` tells it from content that is whole, but
   * was written by a later version of the program. A `Failure` is what the user reads where the store stays closed.
   */
  parse(text: string): T
  /** A file with more bytes than this makes no sense. */
  most?: number
  /**
   * A second file beside the first. `same` has every write twice, for what must never be forgotten, such as the keys of
   * paid requests; `previous` is the file as it was before the last write, which costs next to nothing.
   */
  copy?: 'same' | 'previous'
  /**
   * Says what it means for the user that the store begins anew. Without it a store that has no good copy stays closed:
   * taken for an empty one it would pay twice, or lose the user's work for good.
   */
  anew?: string
  /** The sentence of every other failure to read. */
  closed?: string
}

class LaterVersion extends Error {}

/** Fails for content of a later version than the latest that is known here: such a file is never set aside. */
export function refuseLater(version: unknown, latest: number): void {
  if (typeof version === 'number' && version > latest) throw new LaterVersion()
}

/** For a store that is any record: its members are looked at where they are used. */
export function parseRecord(text: string): PlainRecord {
  const value: unknown = JSON.parse(text)
  if (!isRecord(value)) throw new Error('Not a record')
  return value
}

/** Parts of the program that are built as modules of their own share this channel, and no variable. */
const DAMAGE = 'stored-file:damage'

/** Listens for what the user must hear about damaged stores: one sentence each. */
export const onStoredDamage = (tell: (sentence: string) => void): void =>
  subscribe(DAMAGE, sentence => tell(String(sentence)))
export const tellStoredDamage = (sentence: string): void => channel(DAMAGE).publish(sentence)

const turns = new Map<string, Promise<unknown>>()

/** One write or repair of a file at a time: a repair must never undo a write that came in between. */
function inTurn<T>(path: string, work: () => Promise<T>): Promise<T> {
  const turn = (turns.get(path) ?? Promise.resolve()).then(work)
  const settled = turn
    .catch(() => {})
    .finally(() => {
      if (turns.get(path) === settled) turns.delete(path)
    })
  turns.set(path, settled)
  return turn
}

/** Moves a file out of the way, where it may be rescued by hand. Nothing that was kept before is replaced. */
async function setAside(path: string): Promise<void> {
  const kept = await placeUnderFreeName(path, `${path}.damaged`)
  try {
    await retryWhileLocked(() => rm(path, { force: true }))
  } catch (error) {
    // It is tried again at the next reading, and would be kept once more each time.
    await rm(kept, { force: true })
    throw error
  }
}

/** Whether the file now has a second name. It is never changed in place, so no byte needs to be copied. */
async function isKeptAs(path: string, name: string): Promise<boolean> {
  try {
    // A kill may have left one.
    await rm(name, { force: true })
    await link(path, name).catch(() => copyFile(path, name))
    return true
  } catch {
    return false
  }
}

/** Stores whose file can't be repaired now, as on a full disk. It is tried at every reading, and told of once. */
const onCopyAlone = new Set<string>()

/** Files whose second copy is known to say the same. */
const compared = new Set<string>()

type WriteOptions = Parameters<typeof writeAtomic>[2] & {
  /** This content must be in the copy, too: it holds a key that hasn't been paid for yet. */
  twice?: boolean
}

type Found<T> = { text: string; value: T } | { damage: unknown } | null

/**
 * A file that is read and written as a whole. Where it was read and makes no sense, it is kept as
 * "<path>.damaged", the copy takes its place, and the user is told. One that is locked, or of a later version, fails the
 * reading and stays as it is.
 */
export function storedFile<T>(path: string, upkeep: Upkeep<T>) {
  const { name, parse, most, copy, anew, closed = `${name}暂时无法读取，请稍后重试` } = upkeep
  const copyPath = `${path}.bak`

  async function look(file: string): Promise<Found<T>> {
    const bytes = () => (most === undefined ? readFile(file) : readCapped(file, most))
    // A file of too many bytes reads as an empty one: neither makes sense.
    const text = await ifExists(retryWhileLocked(bytes).then(content => content?.toString('utf8') ?? ''))
    if (text === null) return null
    try {
      return { text, value: parse(text) }
    } catch (damage) {
      if (damage instanceof LaterVersion) throw damage
      return { damage }
    }
  }

  async function repair(): Promise<T | null> {
    const found = await look(path)
    if (found && 'value' in found) return found.value
    const second = copy ? await look(copyPath) : null
    if (second && 'value' in second) {
      const outcome = copy === 'same' ? '已用备份完整恢复' : '已恢复到上一次保存的内容，请检查最近的修改'
      if (!onCopyAlone.has(path)) tellStoredDamage(`${name}的文件损坏或丢失，${outcome}`)
      try {
        if (found) await setAside(path)
        await writeAtomic(path, second.text)
        onCopyAlone.delete(path)
      } catch {
        onCopyAlone.add(path)
      }
      return second.value
    }
    const damaged = found ?? second
    if (!damaged) return null
    if (anew === undefined) throw damaged.damage
    if (found) await setAside(path)
    if (second) await setAside(copyPath)
    tellStoredDamage(`${name}的文件已损坏，${anew}`)
    return null
  }

  /** A version that knew no copies may have written the file: before an update, or after one that failed. */
  async function renewCopy(): Promise<void> {
    const found = await look(path)
    if (!found || !('value' in found)) return
    const second = await look(copyPath)
    if (second && 'value' in second && second.text === found.text) return
    await writeAtomic(copyPath, found.text)
  }

  async function write(content: Content, { twice = copy === 'same', ...options }: WriteOptions = {}) {
    const previous = `${copyPath}.next`
    const isKept = copy && !twice && !onCopyAlone.has(path) && (await isKeptAs(path, previous))
    // The copy first: when it fails, nothing has changed. A store has one from its first write on.
    if (copy && !isKept) await writeAtomic(copyPath, content, options)
    await writeAtomic(path, content, options)
    onCopyAlone.delete(path)
    // Only now: until then a damage would take file and copy at once. Where it fails, an older copy stays.
    if (isKept) await retryWhileLocked(() => rename(previous, copyPath)).catch(() => {})
  }

  return {
    /**
     * What is stored; null where nothing is, and where a damaged store has begun anew. Where other processes write the
     * file, too, `alone` keeps them away during a repair.
     */
    async read(alone: <R>(work: () => Promise<R>) => Promise<R> = work => work()): Promise<T | null> {
      try {
        const found = await look(path)
        if (found && 'value' in found) {
          if (copy === 'same' && !compared.has(path)) {
            compared.add(path)
            await inTurn(path, renewCopy).catch(() => {})
          }
          return found.value
        }
        if (!found && !(copy && (await look(copyPath)))) return null
        return await alone(() => inTurn(path, repair))
      } catch (cause) {
        if (cause instanceof Failure) throw cause
        const sentence = cause instanceof LaterVersion ? `${name}由更高版本的程序保存，请更新程序后再使用` : closed
        throw new Failure(sentence, { cause })
      }
    },

    /** Replaces the content. Read it first: what can't be read must not be written over. */
    write: (...change: Parameters<typeof write>): Promise<void> => inTurn(path, () => write(...change)),

    /** The copy goes first: left alone, it would bring the store back. */
    remove: (): Promise<void> =>
      inTurn(path, async () => {
        for (const file of [copyPath, path]) await retryWhileLocked(() => rm(file, { force: true }))
      }),
  }
}

export type StoredFile<T> = ReturnType<typeof storedFile<T>>
