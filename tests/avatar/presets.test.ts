/*
 * Compares the digest of each shipped preset picture, read from the shared assets folder, with the
 * digest listed for it.
 */
import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { photoEditPresetImages, photoEditPresets } from '#ui/avatar/person/photo-presets.ts'

const library = new URL('../../common/assets/photo-edit/', import.meta.url)

test('every preset ships a picture of its own, the one that its digest names', () => {
  const shipped = Object.keys(photoEditPresetImages).map(path => [
    path,
    createHash('sha256')
      .update(readFileSync(new URL(path, library)))
      .digest('hex'),
  ])
  const listed = photoEditPresets.items.map(({ file, sha256 }) => [file, sha256])

  expect(Object.fromEntries(shipped)).toEqual(Object.fromEntries(listed))
  // The comparison above would still pass if two entries listed the same picture, so the digests
  // must also differ from one another.
  expect(new Set(photoEditPresets.items.map(({ sha256 }) => sha256)).size).toBe(listed.length)
})
