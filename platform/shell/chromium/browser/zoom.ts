import { mkdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { isRecord } from '#common/checks.ts'
import { readTextIfExists, writeAtomic } from '#platform/node/index.ts'

/**
 * Sets the zoom of all pages that the user hasn't zoomed by himself. The browser has no command for it: it reads its
 * preferences at its start.
 */
export async function setZoom(profile: string, zoom: number): Promise<void> {
  const file = join(profile, 'Default/Preferences')
  await mkdir(dirname(file), { recursive: true, mode: 0o700 })
  const known: unknown = JSON.parse((await readTextIfExists(file)) ?? '{}')
  if (!isRecord(known)) return
  const partition = isRecord(known.partition) ? known.partition : {}
  // The browser counts in steps of a fifth; "x" is the profile's own storage.
  const level = { x: Math.log(zoom) / Math.log(1.2) }
  await writeAtomic(file, JSON.stringify({ ...known, partition: { ...partition, default_zoom_level: level } }))
}
