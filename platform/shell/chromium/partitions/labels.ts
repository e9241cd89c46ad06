import { createHash, randomBytes } from 'node:crypto'
import { readdirSync, readFileSync, statSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { codeOf } from '#common/failure.ts'
import { privateFolder, writeAtomic } from '#platform/node/index.ts'

const SECRET = /^[0-9a-f]{32}$/
const LABEL = /^[0-9a-f]{24}$/
/** The folder of a page's database: the browser names it after the page's origin. */
const DATABASE = /^http_[\w.-]+\.([0-9a-f]{24})\.[\w-]+\.localhost_\d+\.indexeddb\.leveldb$/

/** Reads a file; null when it's missing or invalid, undefined when it can't be read now. */
function stored(file: string, pattern: RegExp): string | null | undefined {
  try {
    const text = readFileSync(file, 'utf8')
    return pattern.test(text) ? text : null
  } catch (error) {
    return codeOf(error) === 'ENOENT' ? null : undefined
  }
}

/** Saves a file in the background. A failure is only logged: the next run recovers the label from the profile. */
const keep = (file: string, text: string) =>
  void privateFolder(dirname(file))
    .then(() => writeAtomic(file, text, { damaged: true }))
    .catch(error => console.warn(`The shell could not write ${file}`, error))

/** The secret from which the labels are derived, stored in two copies. */
function secretIn(userData: string): string {
  const copies = ['shell-origin', 'shell-origin.bak'].map(name => {
    const file = join(userData, name)
    return { file, text: stored(file, SECRET) }
  })
  const secret = copies.find(({ text }) => text)?.text ?? randomBytes(16).toString('hex')
  for (const { file, text } of copies) if (text !== undefined && text !== secret) keep(file, secret)
  return secret
}

/** The labels under which a profile's pages have stored data, the latest first. */
function labelsIn(profile: string): string[] {
  const folder = join(profile, 'Default', 'IndexedDB')
  try {
    const databases = readdirSync(folder).flatMap(name => {
      const label = DATABASE.exec(name)?.[1]
      return label ? [{ label, usedAt: statSync(join(folder, name)).mtimeMs }] : []
    })
    return databases.sort((a, b) => b.usedAt - a.usedAt).map(({ label }) => label)
  } catch {
    // No page of this profile has stored data yet.
    return []
  }
}

/**
 * The secret labels in the origins of the partitions' pages. Browser storage belongs to the origin, so a different
 * label would lose the user's drafts and open payments. If the secret was lost, and a profile has data under other
 * labels only, it keeps the latest of them.
 */
export function createLabels(userData: string) {
  const secret = secretIn(userData)
  return (partition: string, profile?: string): string => {
    const own = createHash('sha256').update(`${secret}:${partition}`).digest('hex').slice(0, 24)
    if (!profile) return own
    const file = join(userData, profile, 'shell-label')
    const kept = stored(file, LABEL)
    if (kept) return kept
    const used = labelsIn(join(userData, profile))
    const [last] = used
    if (!last || used.includes(own)) return own
    keep(file, last)
    return last
  }
}
