import { randomBytes } from 'node:crypto'
import { Failure } from '#common/failure.ts'
import { within } from '#common/waiting.ts'
import type { Handler } from '../serving/server.ts'
import type { Browser } from './launch.ts'
import type { Session } from './protocol.ts'

/** A browser window without controls that is still empty: one of the program's pages will be loaded into it. */
export type BlankWindow = { session: Session; targetId: string }

/**
 * The host of the blank page. It isn't secret, as it stands in the browser's command line. It belongs to the same site
 * as the program's pages, so that these reuse its renderer process.
 */
const HOST = 'window'
/** Where views begin: another site than that of the program's pages, so that each has a process of its own. */
export const VIEW_ORIGIN = `http://${HOST}.view.localhost`
export const isBlankHost = (host: string) => /^window\.[\w-]+\.localhost$/.test(host)

/** Serves the blank page, with the title from its URL and the background colour of the program's pages. */
export const serveBlank: Handler = async (_, url) => {
  const [, title = ''] = new URL(url).pathname.split('/')
  const shown = decodeURIComponent(title).replace(/[<&]/g, letter => `&#${letter.charCodeAt(0)};`)
  // Escape would cancel the navigation to the program's page.
  const deaf = '<script>onkeydown = event => event.preventDefault()</script>'
  const page = `<!doctype html><meta charset="utf-8"><title>${shown}</title>${deaf}<body style="background: #f7f7f7">`
  return new Response(page, { headers: { 'content-type': 'text/html' } })
}

/**
 * A URL of the blank page with a unique token. The browser keeps settings for each host and path, so the token stands
 * behind them.
 */
export function blankAddress(scheme: string, title: string): { token: string; url: string } {
  const token = randomBytes(8).toString('hex')
  return { token, url: `http://${HOST}.${scheme}.localhost/${encodeURIComponent(title)}?${token}` }
}

/** The browser may first show a dialog of its own and wait for the user. */
const OPEN_MS = 60_000

/** Waits for the window with the blank page of this token and attaches to it. */
export async function findBlankWindow(browser: Browser, token: string): Promise<BlankWindow> {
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
  return { session: await browser.attach(targetId), targetId }
}
