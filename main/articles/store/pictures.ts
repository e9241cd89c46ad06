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

/** How a picture stands in the JSON: an object that holds this and nothing else. */
const REFERENCE = '$pictureFile'
const referenceTo = (value: unknown): string | null => {
  const name = isRecord(value) ? value[REFERENCE] : undefined
  return typeof name === 'string' && fileName.test(name) ? name : null
}

/** Stands for a picture whose file can't be read. It passes for an outside picture, and never leads anywhere. */
const LOST = 'https://lost-picture.invalid/'
export const isLostPicture = (src: string) => src.startsWith(LOST)

const isPicture = (member: unknown): member is string =>
  typeof member === 'string' && (member.startsWith('data:image/') || isLostPicture(member))

/** Whether JSON may hold pictures that `keep` takes out of it. */
export const mayHoldPictures = (json: string) => json.includes('"data:image/') || json.includes(`"${LOST}`)

/** How many characters of pictures stay in memory: a few articles' worth. */
const MOST_REMEMBERED = 48_000_000

type Holder = Record<string, unknown>
type Found = { holder: Holder; key: string; text: string }

/**
 * Keeps the pictures of a store's records out of its JSON, each once in a file named by its SHA-256. Whoever holds the
 * records sees whole data addresses; a file is read when its picture is first looked at, so a store of hundreds of
 * megabytes opens at once. Files never change and are never removed: the history may still name them.
 */
export function createPictureFiles(folder: string) {
  const remembered = new Map<string, string>()
  let size = 0
  /** Files that are known to be there. */
  const kept = new Set<string>()
  /** While true, pictures show themselves as references. Only ever during one synchronous pass. */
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
    const here = remembered.get(name)
    if (here !== undefined) return remember(name, here)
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

  /** Puts a picture in its place: a member that is read from the file, and may be replaced like any other. */
  function hang(holder: Holder, key: string, name: string): void {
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

  /** The file's name of a picture, which is on the disk when this resolves; null for one that stays in the JSON. */
  async function fileOf(text: string): Promise<string | null> {
    if (isLostPicture(text)) {
      const name = text.slice(LOST.length)
      return fileName.test(name) ? name : null
    }
    // The page sends an article's pictures with every save.
    const [known = ''] = [...remembered].find(([, earlier]) => earlier === text) ?? []
    if (kept.has(known)) return known
    const [start = '', type = ''] = dataUrl.exec(text.slice(0, 40)) ?? []
    const ending = types.get(type)
    if (!ending) return null
    const encoded = text.slice(start.length)
    const bytes = Buffer.from(encoded, 'base64')
    // What isn't written in the usual way wouldn't come back as it was.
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
        hang(holder, key, name)
        return false
      })
    },

    /** Takes new pictures of these records into files. Whoever holds the records doesn't notice. */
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
        if (name !== null && !Object.isFrozen(holder)) hang(holder, key, name)
      }
    },

    /** Closes nested records and lists to changes. Their pictures stay unread. */
    freeze: (value: unknown): void => duringReferences(() => freeze(value)),

    /** The JSON text of records, with references in the place of the pictures that `keep` has taken. */
    stringify: (value: unknown): string => duringReferences(() => JSON.stringify(value)),
  }
}

export type PictureFiles = ReturnType<typeof createPictureFiles>

/** Shows every member of nested records and lists; false keeps out of what that member holds. */
function visit(value: unknown, see: (holder: Holder, key: string, member: unknown) => boolean): void {
  if (typeof value !== 'object' || value === null) return
  const holder = value as Holder
  for (const key of Object.keys(holder)) {
    const member = holder[key]
    if (see(holder, key, member) && typeof member === 'object') visit(member, see)
  }
}

/** What is frozen here is so to its depth. */
function freeze(value: unknown): void {
  if (typeof value !== 'object' || value === null || Object.isFrozen(value)) return
  Object.freeze(value)
  for (const member of Object.values(value)) freeze(member)
}
