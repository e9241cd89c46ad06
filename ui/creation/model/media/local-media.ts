import { isLocalMediaId } from '#common/creation/media.ts'

const submissions = [
  /^\/v1\/jobs$/,
  /^\/v1\/creation\/(?:quote|jobs)$/,
  /^\/v1\/(?:photo-edit|avatar\/image)\/quote$/,
  /^\/v1\/voice\/references$/,
  /^\/v1\/commerce\/portraits$/,
  /^\/v1\/remix\/(?:jobs|analyze|transcribe|script)$/,
  /^\/v1\/creation\/projects\/[0-9a-f]{32}\/source$/,
  /^\/v1\/remix\/jobs\/[0-9a-f]{32}\/adjust$/,
  /^\/v1\/templates\/[\w-]+\/apply$/,
]

/** Whether a request uses media, so that local ones must be uploaded first. */
export const isMediaSubmission = (method: string, path: string) =>
  method === 'POST' && submissions.some(pattern => pattern.test(path))

/** Whether a value contains ids of local media: a cheap check before their code is loaded. */
export const mentionsLocalMedia = (value: unknown) => /local-[0-9a-f]{32}/.test(JSON.stringify(value) ?? '')

/** Collects the ids of local media in a value, in order and without duplicates. */
export function collectLocalMediaIds(value: unknown, found = new Set<string>()): Set<string> {
  if (isLocalMediaId(value)) found.add(value)
  else if (typeof value === 'object' && value !== null)
    for (const member of Object.values(value)) collectLocalMediaIds(member, found)
  return found
}

/** A deep copy of the value with ids replaced; keys stay. */
export function replaceMediaIds<Value>(value: Value, ids: ReadonlyMap<string, string>): Value {
  const replace = (part: unknown): unknown => {
    if (typeof part === 'string') return ids.get(part) ?? part
    if (Array.isArray(part)) return part.map(replace)
    if (typeof part !== 'object' || part === null) return part
    return Object.fromEntries(Object.entries(part).map(([name, member]) => [name, replace(member)]))
  }
  return replace(value) as Value
}

const limits = new Map([
  ['pip_image', 3],
  ['voice_source', 64],
  ['photo', 10],
  ['reference_image', 10],
  ['outfit_material', 10],
  ['background_material', 10],
  ['pip_video', 100],
])

/** The size limit of a picked file in MiB. */
export const localMediaLimit = (kind: string) => limits.get(kind) ?? 256

const isType = (entry: string, file: { name: string; type: string }) => {
  const wanted = entry.trim().toLowerCase()
  if (wanted === 'image/*') return file.type.startsWith('image/')
  if (wanted.startsWith('.')) return file.name.toLowerCase().endsWith(wanted)
  return wanted !== '' && wanted === file.type.toLowerCase()
}

/** Whether a file matches the `accept` attribute of a file input. */
export const fileMatchesAccept = (accept: string, file: { name: string; type: string }) =>
  accept.split(',').some(entry => isType(entry, file))
