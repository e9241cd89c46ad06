import { isId, isRecord, type PlainRecord } from '#common/checks.ts'
import type {
  PortraitCatalog,
  PortraitGroup,
  PortraitGroupRequest,
  PortraitItem,
  PortraitLookRequest,
} from '#common/creation/persons.ts'
import type { PhotoMedia, PortraitPhoto } from '../rules.ts'

/** The photos that the caller has given. */
export type GivenPhotos = { photo?: PortraitPhoto; photos?: readonly PortraitPhoto[] }

export type LibraryState = GivenPhotos & {
  /** Null until it has loaded. */
  catalog: PortraitCatalog | null
  media: PhotoMedia
  /** The person whose photos are shown; empty for the whole library. */
  groupId: string
  /** The last record of a person that came or was chosen. */
  current: PortraitGroup | null
  /** The ready-made person whose looks are shown. */
  presetKey: string
  /** The person whose code was scanned, as the user says. */
  scannedId: string
  /** The id of the photo that was chosen among several given ones. */
  photoId: string
  error: string
  busy: boolean
  /** The name for the next person. */
  name: string
}

export const freshLibrary = {
  catalog: null,
  media: new Map(),
  groupId: '',
  presetKey: '',
  scannedId: '',
  photoId: '',
  error: '',
  current: null,
  busy: false,
} satisfies Partial<LibraryState>

/** The photo that is to be authorised. */
export const photoInQuestion = ({ photo, photos = [], photoId }: LibraryState): PortraitPhoto | undefined =>
  photo ?? photos.find(({ id }) => id === photoId) ?? (photos.length === 1 ? photos[0] : undefined)

/** The person whose photos are shown. */
export const shownGroup = ({ catalog, groupId, current }: LibraryState): PortraitGroup | undefined =>
  groupId ? (catalog?.groups.find(({ id }) => id === groupId) ?? current ?? undefined) : undefined

/** A person's photo, as callers get it; undefined while it has no URL. */
export function photoOf({ media }: Pick<LibraryState, 'media'>, { id, asset_id, status }: PortraitItem) {
  const photo = media.get(asset_id)
  return photo && { ...photo, portrait_id: id, portrait_status: status }
}

/** Requests for a person or a photo are stored in the project's draft, so that nothing is created twice. */

export const storedGroupRequest = ({ commercePortraitRequest: request }: PlainRecord) =>
  isRecord(request) && isId(request.id) && typeof request.name === 'string'
    ? (request as PortraitGroupRequest)
    : undefined

export const storedLookRequest = ({ commercePortraitUpload: request }: PlainRecord) =>
  isRecord(request) && isId(request.id) && typeof request.group_id === 'string' && typeof request.name === 'string'
    ? (request as PortraitLookRequest)
    : undefined
