/*
 * Registers one web route for each portrait in `appearances.json` and installs the two remote
 * services that the phone calls. `apply` asks for each host service through `inject` and uses it
 * only inside that callback. Both remote services get the same kit of platform classes.
 */
import { readFile } from 'node:fs/promises'
import type { ConfigShape } from '#common/agent/context.ts'
import type { HostContext } from '#platform/agent/contract.ts'
import { Remote, RemoteError, TypertRemoteService } from '#platform/agent/index.ts'
import appearances from './appearances.json' with { type: 'json' }
import { mobileConversationsService } from './mobile-conversations.ts'
import { mobileSearchService } from './mobile-search-control.ts'

export const name = 'morvia-brand'
export const Config: ConfigShape = {
  appearance: {
    type: 'text',
    enum: appearances.items.map(({ id }) => id),
    default: appearances.default,
    hidden: true,
  },
}

/** Serves one fixed picture: no value of a request becomes part of the path. */
const portraitHandler =
  (id: string) =>
  async ({ method }: Request): Promise<Response> => {
    if (method !== 'GET' && method !== 'HEAD')
      return new Response(null, { status: 405, headers: { Allow: 'GET, HEAD' } })
    const picture = await readFile(new URL(`./portraits/${id}.png`, import.meta.url))
    // HEAD gets the same headers as GET, including the picture's real length, so the file is read
    // for both and only the body differs.
    const headers = {
      'Content-Type': 'image/png',
      'Content-Length': String(picture.length),
      'Cache-Control': 'public, max-age=3600',
      'X-Content-Type-Options': 'nosniff',
    }
    return new Response(method === 'GET' ? picture : null, { headers })
  }

/** The product's branding on the helper's page, the portraits to choose from, and the phone's services. */
export function apply(ctx: HostContext): void {
  ctx.inject(['settings'], scope => scope.use('settings').configure({ auto: false }))
  // The ids come from the bundled list, which is why the handler can put them into a file name.
  ctx.inject(['webServer'], scope => {
    for (const { id } of appearances.items)
      scope.use('webServer').register({
        kind: 'exact',
        path: `/morvia-brand/portraits/${id}.png`,
        handler: portraitHandler(id),
      })
  })
  // The service modules import the platform as types only, so they need the actual classes handed
  // in.
  const kit = { TypertRemoteService, Remote, RemoteError }
  ctx.plugin(mobileConversationsService(kit))
  ctx.inject(['environment'], scope => {
    scope.plugin(mobileSearchService(kit, scope.use('environment').home))
  })
}
