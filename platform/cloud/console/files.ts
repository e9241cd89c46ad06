/*
 * Stores uploads, samples and shipped pictures as assets owned by a workspace and reads them back
 * as metadata, bytes or both. The ways of adding share `described`, which sets the owner and the
 * name, and differ in where the bytes and the format come from. Reading goes through `get` and
 * `bytes`, which pass the workspace id along with the asset id.
 */
import { readFileSync } from 'node:fs'
import type { PlainRecord } from '#common/checks.ts'
import { pictureType } from '#common/pictures.ts'
import { pictureSize } from '#platform/node/index.ts'
import type { Asset } from '../core/assets.ts'
import type { Core } from '../core/core.ts'
import { refusal } from '../core/route.ts'
import { sha256 } from '../core/secrets.ts'
import { mediaTypeOf } from '../facts/index.ts'
import type { Workspace } from './records.ts'

/** The pictures and files of a workspace. They are assets that the workspace owns, so no user's library lists them. */
export function createFiles({ assets }: Pick<Core, 'assets'>) {
  // The workspace id stands where an owner is expected, so later lookups must pass the same id.
  // What goes into `more` becomes part of the asset, such as the `media_type` and `scope` that
  // `view` reads.
  const described = ({ id }: Workspace, name: string, more: Partial<Asset>) => ({
    owner: id,
    kind: 'console',
    name,
    listed: false,
    more,
  })

  const get = ({ id }: Workspace, asset: unknown): Asset => assets.get(id, String(asset))
  /** A file's metadata as answers carry it. */
  const view = ({ id, name, created_at, format, width, height, size, scope, media_type }: Asset) => ({
    id,
    name,
    version: 1,
    created_at,
    updated_at: created_at,
    data: { mime: mediaTypeOf(format), media_type, width, height, bytes: size, scope },
  })

  const bytes = ({ id }: Workspace, asset: unknown) => readFileSync(assets.file(id, asset))

  return {
    /** Detects the format from the bytes and refuses what is no picture. */
    async picture(workspace: Workspace, { filename, content_base64, scope }: PlainRecord): Promise<Asset> {
      // Node's base64 decoder skips characters it doesn't know instead of throwing, so broken
      // input shows only in the checks of format and size below.
      const bytes = Buffer.from(String(content_base64), 'base64')
      // Both GIF versions, GIF87a and GIF89a, begin with these four bytes.
      const isGif = bytes.toString('latin1', 0, 4) === 'GIF8'
      const format = isGif ? 'gif' : pictureType(bytes)
      const size = await pictureSize({
        size: bytes.length,
        // Gives `pictureSize` the range it asks for out of memory. If reading the size fails, the
        // result becomes null and ends in the same 422 as an unknown format.
        bytes: async (at, length) => bytes.subarray(at, at + length),
      }).catch(() => null)
      if (!format || !size) throw refusal(422, '图片无法读取，请重新选择')
      const more = { media_type: 'image', scope }
      return assets.fromBytes(bytes, described(workspace, String(filename), more), { format, duration: 0, ...size })
    },
    file(workspace: Workspace, { filename, content_base64, media_type }: PlainRecord): Asset {
      const bytes = Buffer.from(String(content_base64), 'base64')
      const name = String(filename)
      // The format comes from the name, not the bytes: `Menu.PDF` gives `pdf`. Without a dot,
      // `lastIndexOf` gives -1 and the whole name in lower case is used.
      const format = name.slice(name.lastIndexOf('.') + 1).toLowerCase()
      return assets.fromBytes(bytes, described(workspace, name, { media_type }), { format, duration: 0 })
    },
    /** A sample picture, in place of one from outside. */
    sample: (workspace: Workspace, sample: string, name: string, more: Partial<Asset> = {}) =>
      assets.fromSample(sample, described(workspace, name, { media_type: 'image', ...more })),
    /** One of the program's own pictures. */
    shipped: (workspace: Workspace, path: string, name: string, more: Partial<Asset>) =>
      assets.fromBytes(
        readFileSync(assets.shipped(path)),
        described(workspace, name, { media_type: 'image', ...more }),
        { format: path.slice(path.lastIndexOf('.') + 1), duration: 0 },
      ),
    get,
    bytes,
    remove: ({ id }: Workspace, asset: unknown) => assets.remove(id, String(asset)),
    view,
    /** The metadata with the content. */
    whole(workspace: Workspace, id: string) {
      // The metadata is looked up before the content is read. The hash is taken over the raw
      // bytes, not over their base64 text.
      const known = view(get(workspace, id))
      const content = bytes(workspace, id)
      return { ...known, content_base64: content.toString('base64'), data: { ...known.data, sha256: sha256(content) } }
    },
  }
}

export type Files = ReturnType<typeof createFiles>
