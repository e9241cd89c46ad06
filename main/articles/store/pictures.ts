import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { isRecord } from '#common/checks.ts'
import { privateFolder, usableFile, writeAtomic } from '#platform/node/index.ts'
import { sha256 } from '../../sha256.ts'

const types = new Map([
  ['png', 'png'],
  ['jpeg', 'jpg'],
  ['webp', 'webp'],
  ['gif', 'gif'],
])
const dataUrl = /^data:image\/([a-z]+);base64,/
const fileName = /^[0-9a-f]{64}\.(png|jpg|webp|gif)$/

/** The only member of the object that stands for a picture in the JSON. */
const REFERENCE = '$pictureFile'
const referenceTo = (value: unknown): string | null => {
  const name = isRecord(value) ? value[REFERENCE] : undefined
  return typeof name === 'string' && fileName.test(name) ? name : null
}

/**
 * The placeholder URL of a picture whose file can't be read. It passes validation like an outside picture, and
 * never resolves.
 */
const LOST = 'https://lost-picture.invalid/'
export const isLostPicture = (src: string) => src.startsWith(LOST)

const isPicture = (member: unknown): member is string =>
  typeof member === 'string' && (member.startsWith('data:image/') || isLostPicture(member))

/** Whether this JSON may contain pictures that `keep` would move to files. */
export const mayHoldPictures = (json: string) => json.includes('"data:image/') || json.includes(`"${LOST}`)

/** The size of the memory cache in characters: a few articles' pictures. */
const MOST_REMEMBERED = 48_000_000

type Holder = Record<string, unknown>
type Found = { holder: Holder; key: string; text: string }

/**
 * Keeps pictures out of the store's JSON, each in one file named by its SHA-256. In memory the records show data
 * URLs through getters that read the file lazily, so a store of hundreds of megabytes opens at once. Files are
 * never changed or removed, because the history may still refer to them.
 */
export function createPictureFiles(folder: string) {
  const remembered = new Map<string, string>()
  let size = 0
  /** Files that exist for certain. */
  const kept = new Set<string>()
  /** While true, the getters return references instead of pictures. Only set during one synchronous pass. */
  let asReferences = false

  function remember(name: string, text: string): string {
    if (remembered.delete(name)) size -= text.length
    remembered.set(name, text)
    size += text.length
    for (const [oldest, { length }] of remembered) {
      if (size <= MOST_REMEMBERED || oldest === name) break
      remembered.delete(oldest)
      size -= length
    }
    return text
  }

  function textOf(name: string): string {
    const cached = remembered.get(name)
    if (cached !== undefined) return remember(name, cached)
    try {
      const type = name.endsWith('.jpg') ? 'jpeg' : name.split('.')[1]
      const bytes = readFileSync(join(folder, name))
      kept.add(name)
      return remember(name, `data:image/${type};base64,${bytes.toString('base64')}`)
    } catch (error) {
      kept.delete(name)
      console.warn('文章图片无法读取', error)
      return LOST + name
    }
  }

  /** Defines a member whose getter reads the picture from its file, and which can be assigned like any other. */
  function defineLazyPicture(holder: Holder, key: string, name: string): void {
    const place = { enumerable: true, configurable: true }
    Object.defineProperty(holder, key, {
      ...place,
      get: () => (asReferences ? { [REFERENCE]: name } : textOf(name)),
      set: value => void Object.defineProperty(holder, key, { ...place, writable: true, value }),
    })
  }

  function duringReferences<T>(work: () => T): T {
    asReferences = true
    try {
      return work()
    } finally {
      asReferences = false
    }
  }

  /** Writes a picture to its file and returns the name; null for one that stays in the JSON. */
  async function fileOf(text: string): Promise<string | null> {
    if (isLostPicture(text)) {
      const name = text.slice(LOST.length)
      return fileName.test(name) ? name : null
    }
    // Looked up first, because the page sends all pictures of an article with every save.
    const [known = ''] = [...remembered].find(([, earlier]) => earlier === text) ?? []
    if (kept.has(known)) return known
    const [start = '', type = ''] = dataUrl.exec(text.slice(0, 40)) ?? []
    const ending = types.get(type)
    if (!ending) return null
    const encoded = text.slice(start.length)
    const bytes = Buffer.from(encoded, 'base64')
    // Non-canonical Base64 would come back changed.
    if (bytes.length === 0 || bytes.toString('base64') !== encoded) return null
    const name = `${sha256(bytes)}.${ending}`
    if (!kept.has(name)) {
      const path = join(await privateFolder(folder), name)
      if ((await usableFile(path))?.size !== bytes.length) await writeAtomic(path, bytes)
      kept.add(name)
    }
    remember(name, text)
    return name
  }

  return {
    /** Puts the pictures back into freshly parsed records. */
    restore(value: unknown): void {
      visit(value, (holder, key, member) => {
        const name = referenceTo(member)
        if (name === null) return true
        defineLazyPicture(holder, key, name)
        return false
      })
    },

    /** Moves new pictures of these records into files. Holders of the records still read the same data URLs. */
    async keep(value: unknown): Promise<void> {
      const found: Found[] = []
      duringReferences(() =>
        visit(value, (holder, key, member) => {
          if (isPicture(member)) found.push({ holder, key, text: member })
          return referenceTo(member) === null
        }),
      )
      const names = new Map<string, string | null>()
      for (const { holder, key, text } of found) {
        const name = names.get(text) ?? (await fileOf(text))
        names.set(text, name)
        if (name !== null && !Object.isFrozen(holder)) defineLazyPicture(holder, key, name)
      }
    },

    /** Deep-freezes records without reading their pictures. */
    freeze: (value: unknown): void => duringReferences(() => freeze(value)),

    /** The JSON text of records, with references in place of the pictures that `keep` has moved to files. */
    stringify: (value: unknown): string => duringReferences(() => JSON.stringify(value)),
  }
}

export type PictureFiles = ReturnType<typeof createPictureFiles>

/** Visits every member of nested records and lists; `see` answers false to skip what a member holds. */
function visit(value: unknown, see: (holder: Holder, key: string, member: unknown) => boolean): void {
  if (typeof value !== 'object' || value === null) return
  const holder = value as Holder
  for (const key of Object.keys(holder)) {
    const member = holder[key]
    if (see(holder, key, member) && typeof member === 'object') visit(member, see)
  }
}

/** Deep freeze; a frozen value is taken to be frozen in its whole depth. */
function freeze(value: unknown): void {
  if (typeof value !== 'object' || value === null || Object.isFrozen(value)) return
  Object.freeze(value)
  for (const member of Object.values(value)) freeze(member)
}
