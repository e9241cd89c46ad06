import { channel, subscribe } from 'node:diagnostics_channel'
import { copyFile, link, readFile, rename, rm } from 'node:fs/promises'
import { isRecord, type PlainRecord } from '#common/checks.ts'
import { Failure } from '#common/failure.ts'
import { type Content, ifExists, placeUnderFreeName, readCapped, retryWhileLocked, writeAtomic } from './index.ts'

/** How a store is parsed, and how it recovers from a damaged or missing file. */
export type Upkeep<T> = {
  /** What is stored, in the user's words: the beginning of every message about it. */
  name: string
  /**
   * Parses the content; throws when it is damaged. `refuseLater` marks content of a later program version, which isn't
   * damaged. A thrown `Failure` is shown to the user when nothing can recover the store.
   */
  parse(text: string): T
  /** A file with more bytes than this counts as damaged. */
  most?: number
  /**
   * A backup copy beside the file. `same` writes everything twice, for what must never be lost, such as the idempotency
   * keys of paid requests. `previous` keeps the file from before the last write, which costs next to nothing.
   */
  copy?: 'same' | 'previous'
  /**
   * Lets the store start empty when neither file can be read, and tells the user what that means. Without it reading
   * fails: an empty store could mean a second payment, or the user's work lost for good.
   */
  anew?: string
  /** The message when the store can't be read for any other reason. */
  closed?: string
}

class LaterVersion extends Error {}

/** Throws for content of a later version than this program knows. Such a file isn't treated as damaged. */
export function refuseLater(version: unknown, latest: number): void {
  if (typeof version === 'number' && version > latest) throw new LaterVersion()
}

/** Parses any JSON object; its members are validated where they are used. */
export function parseRecord(text: string): PlainRecord {
  const value: unknown = JSON.parse(text)
  if (!isRecord(value)) throw new Error('Not a record')
  return value
}

/** A diagnostics channel: separately bundled parts of the program share it, but no variable. */
const DAMAGE = 'stored-file:damage'

/** Listens for messages to the user about damaged stores. */
export const onStoredDamage = (tell: (sentence: string) => void): void =>
  subscribe(DAMAGE, sentence => tell(String(sentence)))
export const tellStoredDamage = (sentence: string): void => channel(DAMAGE).publish(sentence)

const turns = new Map<string, Promise<unknown>>()

/** Serialises the writes and repairs of a file: a repair must never undo a write that came in between. */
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

/** Moves a damaged file to a free name, where it may be rescued by hand. */
async function setAside(path: string): Promise<void> {
  const kept = await placeUnderFreeName(path, `${path}.damaged`)
  try {
    await retryWhileLocked(() => rm(path, { force: true }))
  } catch (error) {
    // The next read tries again; each attempt would leave one more copy.
    await rm(kept, { force: true })
    throw error
  }
}

/** Saves the present file under a second name. A hard link is enough, since files are never changed in place. */
async function isKeptAs(path: string, name: string): Promise<boolean> {
  try {
    // A killed process may have left one.
    await rm(name, { force: true })
    await link(path, name).catch(() => copyFile(path, name))
    return true
  } catch {
    return false
  }
}

/** Stores that run on their copy, since the file can't be repaired now. Every read retries; the user is told once. */
const onCopyAlone = new Set<string>()

/** Files whose copy has been compared in this run. */
const compared = new Set<string>()

type WriteOptions = Parameters<typeof writeAtomic>[2] & {
  /** Writes this content into the copy, too, as it holds the key of a request that is about to be paid. */
  twice?: boolean
}

type Found<T> = { text: string; value: T } | { damage: unknown } | null

/**
 * A file that is read and written as a whole. When its content is damaged, it is kept as "<path>.damaged", the copy
 * takes its place, and the user is told. When it is locked or of a later version, reading fails and nothing is changed.
 */
export function storedFile<T>(path: string, upkeep: Upkeep<T>) {
  const { name, parse, most, copy, anew, closed = `${name}暂时无法读取，请稍后重试` } = upkeep
  const copyPath = `${path}.bak`

  async function look(file: string): Promise<Found<T>> {
    const bytes = () => (most === undefined ? readFile(file) : readCapped(file, most))
    // A file with too many bytes counts as empty, which is damaged, too.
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

  /** Updates an outdated copy. A program version without copies may have written the file, as after a failed update. */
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
    // The copy first: if that fails, nothing has changed.
    if (copy && !isKept) await writeAtomic(copyPath, content, options)
    await writeAtomic(path, content, options)
    onCopyAlone.delete(path)
    // Last: until now both names were one file, which a damage would hit at once. If it fails, the older copy stays.
    if (isKept) await retryWhileLocked(() => rename(previous, copyPath)).catch(() => {})
  }

  return {
    /**
     * Reads the store; null when it is empty or has just started anew. `alone` locks the file during a repair, when
     * other processes write it, too.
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

    /** Replaces the content. Read first: a file that can't be read must not be overwritten. */
    write: (...change: Parameters<typeof write>): Promise<void> => inTurn(path, () => write(...change)),

    /** Removes the copy first: a remaining copy would restore the store. */
    remove: (): Promise<void> =>
      inTurn(path, async () => {
        for (const file of [copyPath, path]) await retryWhileLocked(() => rm(file, { force: true }))
      }),
  }
}

export type StoredFile<T> = ReturnType<typeof storedFile<T>>
