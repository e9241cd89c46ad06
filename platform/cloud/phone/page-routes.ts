import { join } from 'node:path'
import { phoneNumber } from '../core/accounts.ts'
import type { Core } from '../core/core.ts'
import { type Call, file, json, Reply, type Route, refusal, route } from '../core/route.ts'
import { mediaTypeOf } from '../facts/index.ts'
import type { PhoneState, PhoneVideo } from './client.ts'
import type { createDesktops } from './desktops.ts'
import { type createVisitors, refuseForeign } from './visitors.ts'

const types: Record<string, string> = {
  html: 'text/html; charset=utf-8',
  js: 'text/javascript; charset=utf-8',
  css: 'text/css; charset=utf-8',
}

/** The page as a browser runs it, by file name. Few runs of the cloud ever need it, so it is made when first asked for. */
async function buildPage(folder: string): Promise<Map<string, string | Uint8Array>> {
  const { build } = await import('vite')
  const built = await build({
    configFile: false,
    logLevel: 'error',
    publicDir: false,
    root: folder,
    base: '/~phone/',
    build: {
      write: false,
      target: 'es2020',
      modulePreload: false,
      cssCodeSplit: false,
      assetsInlineLimit: 1_000_000,
      rolldownOptions: {
        input: { page: join(folder, 'index.html'), 'web-view': join(folder, 'web-view.ts') },
        output: { entryFileNames: '[name].js', chunkFileNames: '[name].js', assetFileNames: '[name][extname]' },
      },
    },
  })
  if (!('output' in built)) throw new Error('The build has no output')
  return new Map(built.output.map(made => [made.fileName, made.type === 'chunk' ? made.code : made.source]))
}

/** The phone's own page: it stands in for an app. */
export function pageRoutes({
  core: { accounts, assets, root },
  desktops,
  visitors,
}: {
  core: Core
  desktops: ReturnType<typeof createDesktops>
  visitors: ReturnType<typeof createVisitors>
}): Route[] {
  let built: ReturnType<typeof buildPage> | null = null

  async function part(name: string): Promise<Reply> {
    built ??= buildPage(join(root, 'platform/cloud/phone/page'))
    const content = (await built).get(name)
    const type = types[name.split('.').pop() ?? '']
    if (content === undefined || !type) throw refusal(404, '页面不存在')
    return file(type, Buffer.from(content))
  }

  /** Only this page itself may ask. */
  const own =
    <Answer>(handle: (call: Call) => Answer) =>
    (call: Call) => {
      refuseForeign(call.headers)
      return handle(call)
    }
  const withCookie = (cookie: string) => {
    const { status, headers, body } = json(200, {})
    return new Reply(status, { ...headers, 'Set-Cookie': cookie }, body)
  }

  return [
    route({ method: 'GET', path: '/~phone', open: true, handle: own(() => part('index.html')) }),
    route({
      method: 'GET',
      path: '/~phone/state',
      open: true,
      handle: own(({ headers }): PhoneState => {
        const user = visitors.byCookie(headers)?.user ?? null
        const desktop = user && desktops.find(user.id)
        return { user, desktop: desktop ? { name: desktop.name } : null }
      }),
    }),
    route({
      method: 'GET',
      path: '/~phone/videos',
      open: true,
      handle: own(({ headers }): PhoneVideo[] => {
        const { id: owner } = visitors.userOf(headers)
        const films = assets.list(owner).filter(({ format }) => mediaTypeOf(format).startsWith('video/'))
        return films.map(({ id, name }) => ({ id, name, still: assets.ticket(owner, id).still }))
      }),
    }),
    route({
      method: 'POST',
      path: '/~phone/code',
      open: true,
      handle: own(({ body }) => accounts.sendCode(phoneNumber(body.phone))),
    }),
    route({
      method: 'POST',
      path: '/~phone/sign-in',
      open: true,
      handle: own(({ body }) => {
        const phone = phoneNumber(body.phone)
        accounts.spendCode(phone, body.challenge_id, body.code)
        return withCookie(visitors.add(accounts.withPhone(phone)))
      }),
    }),
    route({
      method: 'POST',
      path: '/~phone/sign-out',
      open: true,
      handle: own(({ headers }) => withCookie(visitors.remove(headers))),
    }),
    route({
      method: 'GET',
      path: '/~phone/<file>',
      open: true,
      handle({ headers, params }) {
        refuseForeign(headers)
        return part(params.file)
      },
    }),
  ]
}
