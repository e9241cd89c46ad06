import { mkdir } from 'node:fs/promises'
import { basename, join, parse } from 'node:path'
import type { FileOrImage } from '#common/agent/draft.ts'
import type { RemoteMethods } from '#common/agent/wire.ts'
import { Failure } from '#common/failure.ts'
import { shownFileName } from '#common/file-names.ts'
import { MAX_MODEL_PICTURE_BYTES } from '#common/pictures.ts'
import { createFile, underFreeName } from '#platform/node/index.ts'
import type { HostPlugin } from '../../contract.ts'
import { RemoteError } from '../../remote.ts'
import { workspacePath } from '../access/paths.ts'
import { extensionOf, MAX_FILE_BYTES, pictureOf, unseenBecause, withFile } from './kinds.ts'

const folder = 'attachments'

type Upload = RemoteMethods['session/attach'][0]

/** A file name that is valid on every system. A long one is shortened and keeps its extension. */
function safeName(wanted: string): string {
  const { name, ext } = parse(
    basename(shownFileName(wanted).replaceAll('\\', '/')).replace(/[\0-\x1f\x7f<>:"|?*]/g, '_'),
  )
  const reserved = /^(con|prn|aux|nul|com\d|lpt\d)$/i.test(name) ? `${name}_` : name
  return `${[...reserved].slice(0, 80).join('').trim().replace(/^\.+$/, '') || '附件'}${ext.slice(0, 16).replace(/[. ]+$/, '')}`
}

/** Saves data in a workspace's attachments under a free name, and returns its path. */
async function keep(workspace: string, name: string, data: Uint8Array): Promise<string> {
  if (data.length === 0) throw new Failure('这个文件是空的，没有添加')
  if (data.length > MAX_FILE_BYTES) throw new Failure('每个文件不能超过 20 MB，没有添加')
  return withFile(name, async () => {
    await mkdir(join(workspace, folder), { recursive: true })
    return underFreeName(join(workspace, folder, safeName(name)), target => createFile(target, data, { shared: true }))
  })
}

/** Stores files that the user attaches in the composer, and pictures from the program's tools. */
export const attachments: HostPlugin = {
  name: 'attachments',
  inject: ['environment'],
  apply(ctx) {
    ctx.provide('attachments', () => ({
      saveImages: images =>
        Promise.all(
          images.map(async ({ data, mediaType, name }) => {
            if (data.length > MAX_MODEL_PICTURE_BYTES) throw new Failure('这张图片太大，生意帮手看不了，请换一张较小的')
            const ending = mediaType.replace('image/', '.').replace('jpeg', 'jpg')
            const whole = extensionOf(name) === ending ? name : `${name}${ending}`
            const path = await keep(join(ctx.use('environment').home, 'workspace'), whole, data)
            return { path, mediaType, name }
          }),
        ),
    }))

    ctx.inject(['typert', 'sessions', 'sessionQuery'], scope => {
      async function store({ sessionId, name, mediaType, data }: Upload): Promise<FileOrImage> {
        await scope.use('sessionQuery').readSession(sessionId)
        const session = scope
          .use('sessions')
          .list()
          .find(({ id }) => id === sessionId)
        if (!session) throw new RemoteError('session/attachment-invalid', '这段对话已经关闭，请重新打开后再添加')
        const bytes = Buffer.from(data, 'base64')
        try {
          // Otherwise a new folder would be made in its place.
          await workspacePath(session)
          const path = await keep(session.workspace, name, bytes)
          // A picture that the model would refuse goes as a plain file: only its name is sent.
          const picture = (await unseenBecause(bytes)) ? null : pictureOf(bytes)
          const file = { path: `${folder}/${basename(path)}`, name: basename(path) }
          return picture ? { type: 'image', ...file, mediaType: picture } : { type: 'file', ...file, mediaType }
        } catch (error) {
          if (error instanceof Failure) throw new RemoteError('session/attachment-invalid', error.message)
          throw error
        }
      }

      /** The stored files by `requestId`, for a page that sends one again because it has lost the answer. */
      const stored = new Map<string, Promise<FileOrImage>>()
      scope.use('typert').expose('session', {
        attach(request): Promise<FileOrImage> {
          const upload = request as Upload
          const { requestId } = upload
          if (!requestId) return store(upload)
          const storing = stored.get(requestId) ?? store(upload)
          stored.set(requestId, storing)
          storing.catch(() => stored.delete(requestId))
          return storing
        },
      })
    })
  },
}
