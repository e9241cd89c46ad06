import { randomBytes } from 'node:crypto'
import type { Browser } from '../browser/launch.ts'
import type { Session } from '../browser/protocol.ts'
import type { Handler } from '../serving/server.ts'
import { findSystemWindow, type SystemWindow } from './x11.ts'

/** A window of the browser, without its controls, that waits for one of the program's pages. */
export type BlankWindow = { session: Session; targetId: string; system: SystemWindow | null }

/**
 * Everybody may see this address, as it stands in the browser's command line. It's of the same site as the program's
 * pages, so that they go on in the process that is there already.
 */
const HOST = 'window'
export const isBlankHost = (host: string) => /^window\.[\w-]+\.localhost$/.test(host)

/** An empty page whose title tells its window from all others. */
export const serveBlank: Handler = async (_, url) => {
  const token = /\/([0-9a-f]+)$/.exec(url)?.[1] ?? ''
  return new Response(`<title>${token}</title>`, { headers: { 'content-type': 'text/html' } })
}

export function blankAddress(scheme: string): { token: string; url: string } {
  const token = randomBytes(8).toString('hex')
  return { token, url: `http://${HOST}.${scheme}.localhost/${token}` }
}

/** Takes hold of the window that shows the address, now or soon, and hides it until it's wanted. */
export async function findBlankWindow(browser: Browser, token: string): Promise<BlankWindow> {
  const targetId = await new Promise<string>((resolve, reject) => {
    type Event = { targetInfo: { type: string; url: string; targetId: string } }
    const check = ({ targetInfo }: Event) => {
      if (targetInfo.type === 'page' && targetInfo.url.endsWith(token)) resolve(targetInfo.targetId)
    }
    browser.on('Target.targetCreated', check)
    browser.on('Target.targetInfoChanged', check)
    browser.gone.then(() => reject(new Error('The browser has ended')))
    browser.send('Target.getTargets').then(({ targetInfos }) => {
      for (const targetInfo of targetInfos) check({ targetInfo })
    }, reject)
  })
  const [session, system] = await Promise.all([
    browser.attach(targetId),
    browser.headless ? null : findSystemWindow(token),
  ])
  await system?.hide()
  return { session, targetId, system }
}
