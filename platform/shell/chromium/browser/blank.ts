import { randomBytes } from 'node:crypto'
import { Failure } from '#common/failure.ts'
import { within } from '#common/waiting.ts'
import type { Handler } from '../serving/server.ts'
import type { Browser } from './launch.ts'
import type { Session } from './protocol.ts'
import { findSystemWindow, type SystemWindow } from './x11.ts'

/** A window of the browser, without its controls, that waits for one of the program's pages. */
export type BlankWindow = { session: Session; targetId: string; system: SystemWindow | null }

/**
 * Everybody may see this address, as it stands in the browser's command line. It's of the same site as the program's
 * pages, so that they go on in the process that is there already.
 */
const HOST = 'window'
export const isBlankHost = (host: string) => /^window\.[\w-]+\.localhost$/.test(host)

/**
 * An empty page. Where its window is hidden until it's wanted, the title tells it from all others; else the user sees
 * the title that the address names, and the ground of the pages to come.
 */
export const serveBlank: Handler = async (_, url) => {
  const [token = '', title] = new URL(url).pathname.split('/').reverse()
  const shown = decodeURIComponent(title || token).replace(/[<&]/g, letter => `&#${letter.charCodeAt(0)};`)
  // Escape would stop the page that is on its way.
  const deaf = '<script>onkeydown = event => event.preventDefault()</script>'
  const page = `<!doctype html><meta charset="utf-8"><title>${shown}</title>${deaf}<body style="background: #f7f7f7">`
  return new Response(page, { headers: { 'content-type': 'text/html' } })
}

/** `title`: for a window that is seen from the beginning. */
export function blankAddress(scheme: string, title: string): { token: string; url: string } {
  const token = randomBytes(8).toString('hex')
  const path = title ? `${encodeURIComponent(title)}/${token}` : token
  return { token, url: `http://${HOST}.${scheme}.localhost/${path}` }
}

/** A browser may have something of its own to show first, and wait for the user. */
const OPEN_MS = 60_000

/**
 * Takes hold of the window that shows the address, now or soon, and hides it until it's wanted, if the system lets
 * anybody do that.
 */
export async function findBlankWindow(browser: Browser, token: string, hides: boolean): Promise<BlankWindow> {
  const found = new Promise<string>((resolve, reject) => {
    type Event = { targetInfo: { type: string; url: string; targetId: string } }
    const check = ({ targetInfo }: Event) => {
      if (targetInfo.type === 'page' && targetInfo.url.endsWith(token)) resolve(targetInfo.targetId)
    }
    browser.on('Target.targetCreated', check)
    browser.on('Target.targetInfoChanged', check)
    browser.gone.then(() => reject(new Error('The browser has ended')))
    browser
      .send('Target.getTargets')
      .then(({ targetInfos }) => {
        for (const targetInfo of targetInfos) check({ targetInfo })
      })
      .catch(reject)
  })
  const late = () => new Failure('浏览器没有打开程序的窗口。请先单独打开一次浏览器，完成它的设置，再重试。')
  const targetId = await within(OPEN_MS, found, late)
  const [session, system] = await Promise.all([browser.attach(targetId), hides ? findSystemWindow(token) : null])
  await system?.hide()
  return { session, targetId, system }
}
