import { randomBytes, timingSafeEqual } from 'node:crypto'
import { existsSync, linkSync, mkdirSync, readdirSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { singleFlight } from '#common/queues.ts'
import { type MediaFacts, mediaFacts, mediaTypeOf } from '../facts/index.ts'
import type { Counts } from './core.ts'
import { invalidMedia } from './jobs.ts'
import { refusal } from './route.ts'
import { newId, signatureOf } from './secrets.ts'
import type { Store } from './store.ts'

/** An asset as the client reads it; times in Unix seconds. Families may add members. */
export type Asset = {
  id: string
  kind: string
  name: string
  size: number
  duration: number
  format: string
  width?: number
  height?: number
  created_at: number
  expires_at?: number
  [more: string]: unknown
}

type Row = {
  id: string
  owner: string
  /** Uploads are in the user's library; results belong to their job. */
  listed: boolean
  /** Set when the bytes are one of the samples. */
  sample?: string
  asset: Asset
}

/** A file that can be served. */
export type OpenFile = { file: string; size: number; format: string }

type NewAsset = { owner: string; kind: string; name: string; listed: boolean; more?: Partial<Asset> }

const LINK_SECONDS = 300
/** The owner of assets that all users may use and none may remove. */
const SHARED = ''

/** Files with their metadata: uploads and results, and signed links to download them. */
export async function createAssets(needs: {
  store: Store
  folder: string
  samples: string
  clock: () => number
  counts: Counts
}) {
  const { store, folder, samples, clock, counts } = needs
  const rows = store.table<Row>('assets')
  const secrets = store.table<{ id: string; value: string }>('secrets')
  const secret = (secrets.get('links') ?? secrets.put({ id: 'links', value: randomBytes(32).toString('hex') })).value
  mkdirSync(folder, { recursive: true })
  const known = new Map<string, MediaFacts>()
  for (const name of readdirSync(samples)) {
    const facts = await mediaFacts(join(samples, name))
    if (facts) known.set(name, facts)
  }

  function sampleFacts(name: string): MediaFacts {
    const facts = known.get(name)
    if (!facts) throw new Error(`There is no sample ${name}`)
    return facts
  }

  const seconds = () => Math.floor(clock() / 1000)
  const isOver = ({ expires_at }: Asset) => expires_at !== undefined && expires_at <= seconds()
  const fileOf = ({ id, sample }: Row) => (sample === undefined ? join(folder, id) : join(samples, sample))

  const isFilm = (row?: Row) => row !== undefined && mediaTypeOf(row.asset.format).startsWith('video/')
  const deriving = singleFlight()

  function drop(row: Row) {
    rows.remove(row.id)
    if (row.sample === undefined) rmSync(fileOf(row), { force: true })
    rmSync(join(folder, `${row.id}.jpg`), { force: true })
  }

  type Facts = Omit<MediaFacts, 'family'> & { family?: string }
  function add(id: string, { owner, kind, name, listed, more }: NewAsset, facts: Facts, sample?: string): Asset {
    counts.assets++
    const { family: _, ...members } = facts
    const asset = { id, kind, name, ...members, created_at: seconds(), ...more }
    return rows.put({ id, owner, listed, sample, asset }).asset
  }

  function alive(row: Row | undefined): Row {
    if (!row) throw refusal(404, '素材不存在或已删除')
    if (isOver(row.asset)) throw refusal(410, '素材已过期')
    return row
  }
  const ownRow = (owner: string, id: string) => {
    const row = rows.get(id)
    return row?.owner === owner ? row : undefined
  }
  const usableRow = (owner: string, id: string) => ownRow(owner, id) ?? ownRow(SHARED, id)

  return {
    /** Stores an uploaded file: it is moved, not copied. */
    async store(file: string, details: NewAsset, accepts: readonly MediaFacts['family'][]): Promise<Asset> {
      const facts = await mediaFacts(file)
      if (!facts || !accepts.includes(facts.family)) throw refusal(422, '素材格式不支持，请重新选择')
      const id = newId()
      renameSync(file, join(folder, id))
      return add(id, details, facts)
    },

    /** A result whose bytes are one of the samples. */
    fromSample: (sample: string, details: NewAsset) => add(newId(), details, sampleFacts(sample), sample),
    /** A result with bytes of its own. */
    fromBytes(bytes: Uint8Array, details: NewAsset, facts: Omit<Facts, 'size'>): Asset {
      const id = newId()
      writeFileSync(join(folder, id), bytes)
      return add(id, details, { ...facts, size: bytes.length })
    },
    /** A result with the sound of another asset of the user; without one, with that of the sample voice. */
    fromSound(source: string, details: NewAsset): Asset {
      const row = ownRow(details.owner, source)
      const isSound = row && !isOver(row.asset) && mediaTypeOf(row.asset.format).startsWith('audio/')
      if (!isSound) return add(newId(), details, sampleFacts('voice.wav'), 'voice.wav')
      const { size, duration, format } = row.asset
      const id = newId()
      if (row.sample === undefined) linkSync(fileOf(row), join(folder, id))
      return add(id, details, { size, duration, format }, row.sample)
    },

    /** Makes a file of common/assets available to all users. */
    share(id: string, path: string, asset: Pick<Asset, 'kind' | 'name' | 'size' | 'duration' | 'format'>): void {
      const sample = join('../../../common/assets', path)
      rows.put({ id, owner: SHARED, listed: false, sample, asset: { id, ...asset, created_at: 0 } })
    },

    /** The path of an asset's file, for a job that reads it. Fails when the user no longer has it. */
    file(owner: string, id: unknown): string {
      const row = usableRow(owner, String(id))
      if (!row || isOver(row.asset)) throw invalidMedia()
      return fileOf(row)
    },
    /** Fails with 404 or 410 when the user no longer has it. */
    get: (owner: string, id: string) => alive(usableRow(owner, id)).asset,
    has(owner: string, id: string): boolean {
      const row = usableRow(owner, id)
      return row !== undefined && !isOver(row.asset)
    },
    isFilm: (owner: string, id: unknown) => isFilm(usableRow(owner, String(id))),
    /** The user's library, newest first. */
    list: (owner: string) =>
      rows
        .all()
        .filter(entry => entry.owner === owner && entry.listed && !isOver(entry.asset))
        .map(({ asset }) => asset)
        .reverse(),

    /** The present state of an asset from a stored copy of its metadata; `available` is false once it is gone. */
    recall(asset: Asset) {
      const row = rows.get(asset.id)
      const { expires_at = null, ...now } = row?.asset ?? asset
      return { ...now, expires_at, available: row !== undefined && !isOver(row.asset) }
    },

    remove: (owner: string, id: string) => drop(alive(ownRow(owner, id))),

    /** Removes results, expired ones too, and returns their ids. Assets of the user's library stay. */
    removeResults(owner: string, ids: readonly string[]): string[] {
      const results = ids.flatMap(id => ownRow(owner, id) ?? []).filter(({ listed }) => !listed)
      results.forEach(drop)
      return results.map(({ id }) => id)
    },

    /** A signed link that expires after some minutes; `still` is one to a frame of a film. */
    ticket(owner: string, id: string) {
      const row = alive(usableRow(owner, id))
      const until = seconds() + LINK_SECONDS
      const query = `until=${until}&signature=${signatureOf(`${id}:${until}`, secret)}`
      return {
        asset: row.asset,
        path: `/media/${id}?${query}`,
        still: isFilm(row) ? `/media/${id}/still?${query}` : undefined,
        ticket_expires_at: until,
        expires_at: row.asset.expires_at ?? null,
      }
    },

    /** A sample's own file. */
    sample: (name: string): OpenFile => ({ file: join(samples, name), ...sampleFacts(name) }),

    /** The path of a file of common/assets. */
    shipped: (path: string) => join(samples, '../../../common/assets', path),

    /** A file made on first request and cached. A JPEG with an asset's id as its name is removed with the asset. */
    derived: (name: string, format: string, make: () => Promise<Uint8Array>): Promise<OpenFile> =>
      deriving(`${name}.${format}`, async () => {
        const file = join(folder, `${name}.${format}`)
        if (!existsSync(file)) {
          writeFileSync(`${file}.part`, await make())
          renameSync(`${file}.part`, file)
        }
        return { file, size: statSync(file).size, format }
      }),

    /** The file behind a signed link. */
    open(id: string, until: string | null, signature: string | null): OpenFile & { isFilm: boolean } {
      const wanted = Buffer.from(signatureOf(`${id}:${until}`, secret))
      const given = Buffer.from(signature ?? '')
      const genuine = given.length === wanted.length && timingSafeEqual(given, wanted)
      if (!genuine || Number(until) <= seconds()) throw refusal(403, '下载地址已失效')
      const entry = alive(rows.get(id))
      const { size, format } = entry.asset
      return { file: fileOf(entry), size, format, isFilm: isFilm(entry) }
    },

    expire(id: string): boolean {
      const entry = rows.get(id)
      if (entry) rows.put({ ...entry, asset: { ...entry.asset, expires_at: seconds() } })
      return entry !== undefined
    },
  }
}
