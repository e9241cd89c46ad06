import { readdir, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { isRecord, type PlainRecord } from '#common/checks.ts'
import { ifExists, privateFolder, readTextIfExists, retryWhileLocked, writeAtomic } from '#platform/node/index.ts'

/**
 * By default the browser stores what the user types, passwords included, offers it to the next account, and asks its
 * maker's servers about it.
 */
const FORGETFUL = {
  autofill: { profile_enabled: false, credit_card_enabled: false },
  credentials_enable_service: false,
  credentials_enable_autosignin: false,
  profile: { password_manager_leak_detection: false },
  spellcheck: { use_spelling_service: false },
}
/** The databases of typed texts and of passwords, with their journals, and the open pages with their fields. */
const REMEMBERED = /^(((Account )?Web|Login) Data|Sessions)/

/** A deep copy of `known` with the members of `wanted`. */
const merged = (known: unknown, wanted: PlainRecord): PlainRecord => {
  const kept = isRecord(known) ? known : {}
  const changed = Object.entries(wanted).map(([key, value]) => [
    key,
    isRecord(value) ? merged(kept[key], value) : value,
  ])
  return { ...kept, ...Object.fromEntries(changed) }
}

/** The preferences in a file; null when it's damaged. */
function parse(text: string): PlainRecord | null {
  try {
    const value: unknown = JSON.parse(text)
    return isRecord(value) ? value : null
  } catch {
    return null
  }
}

/** Deletes what the browser has remembered. */
async function forget(folder: string) {
  const names = ((await ifExists(readdir(folder))) ?? []).filter(name => REMEMBERED.test(name))
  await Promise.all(names.map(name => retryWhileLocked(() => rm(join(folder, name), { recursive: true, force: true }))))
}

async function setPreferences(folder: string, wanted: PlainRecord) {
  const file = join(folder, 'Preferences')
  const text = await readTextIfExists(file)
  if (text === null) {
    await privateFolder(folder)
    // A first start doesn't wait for the disk: after a power cut the next one writes the file again.
    return writeFile(file, JSON.stringify(wanted), { mode: 0o600 })
  }
  const known = parse(text)
  const changed = JSON.stringify(merged(known, wanted))
  // The browser, too, begins anew when its preferences are damaged.
  if (changed !== JSON.stringify(known)) await writeAtomic(file, changed, { damaged: known === null })
}

/**
 * Prepares a profile for the next start of its browser, which reads its preferences only then and has no commands for
 * these. What is typed into pages isn't remembered, and what was is deleted. Failures are only logged: the program
 * starts nevertheless.
 */
export async function prepareProfile(profile: string): Promise<void> {
  const folder = join(profile, 'Default')
  const told = (step: Promise<void>) =>
    step.catch(error => console.warn('The browser’s profile could not be prepared', error))
  await Promise.all([forget(folder), setPreferences(folder, FORGETFUL)].map(told))
}

/**
 * Whether a browser has started with a prepared profile: an earlier one that was still ending may have written its own
 * preferences last. What can't be read counts as prepared.
 */
export async function isPrepared(profile: string): Promise<boolean> {
  const text = await readTextIfExists(join(profile, 'Default', 'Preferences')).catch(() => null)
  const known = text === null ? null : parse(text)
  return known === null || JSON.stringify(merged(known, FORGETFUL)) === JSON.stringify(known)
}
