import type { Ask } from '../../index.ts'
import type { Browser } from '../browser/launch.ts'
import type { Protocol, Session } from '../browser/protocol.ts'
import type { Partition } from '../partitions/partitions.ts'
import { documentHeaders, FULLSCREEN_HEADER } from '../serving/server.ts'

type Wish = Pick<Ask, 'name' | 'media'>

const PERMISSIONS: { name: string; ask: Wish }[] = [
  { name: 'microphone', ask: { name: 'media', media: ['audio'] } },
  { name: 'camera', ask: { name: 'media', media: ['video'] } },
  { name: 'clipboard-write', ask: { name: 'clipboard-write' } },
  { name: 'clipboard-read', ask: { name: 'clipboard-read' } },
  { name: 'notifications', ask: { name: 'notifications' } },
  { name: 'geolocation', ask: { name: 'geolocation' } },
]

/**
 * Sets all permissions of a document before it loads, since the browser can't ask this process when the page requests
 * one. Returns whether the document may use fullscreen, which its headers control.
 */
export async function permitDocument(
  { browser, partition, url, around }: { browser: Browser; partition: Partition; url: string; around?: string },
  allows: (wish: Wish) => boolean | Promise<boolean>,
): Promise<boolean> {
  const own = new URL(partition.addresses.toBrowser(url)).origin
  // The permissions of a view belong to both pages. A browser that doesn't know the second member yet gives them to the
  // window's page only.
  const place = around ? { origin: new URL(around).origin, embeddedOrigin: own } : { origin: own }
  const browserContextId = await partition.contextIn(browser)
  await Promise.all(
    PERMISSIONS.map(async ({ name, ask }) =>
      browser.send('Browser.setPermission', {
        ...place,
        browserContextId,
        permission: { name },
        setting: (await allows(ask)) ? 'granted' : 'denied',
      }),
    ),
  )
  return allows({ name: 'fullscreen' })
}

type Paused = Protocol.Events['Fetch.requestPaused']

/** The path of the bridge's synchronous calls. */
const ASK_PATH = '/~ask/'

export type RequestRules = {
  partition: Partition
  mainFrame: string
  /** Resolves when the page is ready for its first document. */
  prepared(): Promise<unknown>
  /** Whether the page may navigate there. Redirects of the program's own loads are checked, too. */
  mayNavigate(url: string, redirected: boolean): boolean
  /** Sets the permissions of a document before it loads; true when it may use fullscreen. */
  permit(url: string): Promise<boolean>
  answer(channel: string, mainFrame: boolean): Promise<unknown>
}

/**
 * Intercepts the requests of a page, or of a frame in its own process, and applies the rules to them. Only documents
 * are intercepted, unless the partition has a filter: an intercepted upload would be kept in memory.
 */
export async function watchRequests(session: Session, rules: RequestRules): Promise<void> {
  const { partition, mainFrame } = rules

  async function decide(event: Paused): Promise<void> {
    const { requestId, request, frameId, resourceType } = event
    const url = partition.addresses.toProgram(request.url + (request.urlFragment ?? ''))
    const isTop = frameId === mainFrame && resourceType === 'Document'
    if (event.responseErrorReason) return session.tell('Fetch.continueRequest', { requestId })
    if (event.responseStatusCode !== undefined) {
      await rules.prepared()
      if (partition.addresses.isOwn(request.url)) return session.tell('Fetch.continueRequest', { requestId })
      return answerForeign(event, url, isTop)
    }

    const path = new URL(request.url).pathname
    // Only scripts may call: the URL of a picture or a frame can come from any text.
    if (resourceType === 'XHR' && path.startsWith(ASK_PATH)) {
      const answer = await rules.answer(decodeURIComponent(path.slice(ASK_PATH.length)), frameId === mainFrame)
      return session.tell('Fetch.fulfillRequest', {
        requestId,
        responseCode: 200,
        responseHeaders: [{ name: 'content-type', value: 'application/json' }],
        body: Buffer.from(partition.addresses.toBrowser(JSON.stringify(answer ?? null))).toString('base64'),
      })
    }
    if (partition.rules.filter && !(await partition.rules.filter(url))) {
      return session.tell('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' })
    }
    if (isTop && !rules.mayNavigate(url, event.redirectedRequestId !== undefined)) {
      // With this reason the current document stays; others would show an error page.
      return session.tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    }
    if (resourceType !== 'Document') return session.tell('Fetch.continueRequest', { requestId })

    if (!partition.addresses.isOwn(request.url)) {
      return session.tell('Fetch.continueRequest', { requestId, interceptResponse: true })
    }
    const headers = Object.entries(request.headers).map(([name, value]) => ({ name, value }))
    if (isTop && (await rules.permit(url))) headers.push({ name: FULLSCREEN_HEADER, value: '1' })
    return session.tell('Fetch.continueRequest', { requestId, headers, interceptResponse: isTop })
  }

  /** Replaces the response of a foreign document: the browser ignores a sandbox that is only added to its headers. */
  async function answerForeign(event: Paused, url: string, isTop: boolean) {
    const { requestId, responseStatusCode: responseCode = 200 } = event
    const own: Record<string, string> = {}
    for (const { name, value } of event.responseHeaders ?? []) {
      const key = name.toLowerCase()
      // Several policies, separated by commas, apply together.
      own[key] = own[key] === undefined ? value : `${own[key]}, ${value}`
    }
    const isPage = /^(text\/html|application\/xhtml\+xml)/.test(own['content-type'] ?? '')
    if (
      !isPage ||
      own['content-disposition']?.startsWith('attachment') ||
      (responseCode >= 300 && responseCode < 400)
    ) {
      return session.tell('Fetch.continueRequest', { requestId })
    }
    const { body, base64Encoded } = await session.send('Fetch.getResponseBody', { requestId })
    // The browser has already decompressed the body and stored the cookies.
    for (const name of ['content-length', 'content-encoding', 'transfer-encoding', 'set-cookie']) delete own[name]
    const written = documentHeaders({ ...own, ...partition.headersFor(url, own) }, isTop && (await rules.permit(url)))
    return session.tell('Fetch.fulfillRequest', {
      requestId,
      responseCode,
      responseHeaders: Object.entries(written).flatMap(([name, values]) =>
        [values].flat().map(value => ({ name, value })),
      ),
      body: base64Encoded ? body : Buffer.from(body).toString('base64'),
    })
  }

  session.on('Fetch.requestPaused', event => {
    decide(event).catch(() => session.tell('Fetch.failRequest', { requestId: event.requestId, errorReason: 'Failed' }))
  })
  const patterns = partition.rules.filter
    ? [{ urlPattern: '*' }]
    : [
        { urlPattern: '*', resourceType: 'Document' as const },
        { urlPattern: `*${ASK_PATH}*`, resourceType: 'XHR' as const },
      ]
  await session.send('Fetch.enable', { patterns })
}
