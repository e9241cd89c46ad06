/*
 * Opens a window for a page and returns the browser target, its session and, unless the browser is
 * headless, its X11 window. A window with a screen starts with a blank page that has a random
 * token in its title and address. The token is the one link between the three, because both the
 * target and the system window are searched by it.
 */
import { randomBytes } from 'node:crypto'
import type { Browser } from '../browser/launch.ts'
import type { Session } from '../browser/protocol.ts'
import type { Partition } from '../partitions/partition.ts'
import { findSystemWindow, type SystemWindow } from './x11.ts'

export type Target = { browser: Browser; session: Session; targetId: string; system: SystemWindow | null }

/** An empty page whose title tells its window from all others. */
const blankPage = (token: string, background = '#F7F7F7') =>
  `data:text/html,<title>${token}</title><body bgcolor=${encodeURIComponent(background)}>`

/** Blank windows of the browser, without its controls, in which the program's pages open. */
export function createTargets() {
  // The first `open` for the default partition waits for this token, so the browser has to be
  // started with `firstPage`.
  const firstToken = randomBytes(8).toString('hex')
  let firstTaken = false

  /** The target that shows the token, now or soon. */
  function targetWith(browser: Browser, token: string): Promise<string> {
    return new Promise((resolve, reject) => {
      const check = ({ targetInfo }: { targetInfo: { type: string; url: string; targetId: string } }) => {
        if (targetInfo.type === 'page' && targetInfo.url.includes(token)) resolve(targetInfo.targetId)
      }
      browser.on('Target.targetCreated', check)
      browser.on('Target.targetInfoChanged', check)
      // The list is requested after the listeners are set, so a target that appears in between
      // isn't missed. One that is found twice does no harm, as a promise settles once.
      browser.send('Target.getTargets').then(({ targetInfos }) => {
        for (const targetInfo of targetInfos) check({ targetInfo })
      }, reject)
    })
  }

  async function shown(browser: Browser, token: string): Promise<Target> {
    const targetId = await targetWith(browser, token)
    const [session, system] = await Promise.all([
      browser.attach(targetId),
      browser.headless ? null : findSystemWindow(token),
    ])
    return { browser, session, targetId, system }
  }

  return {
    firstPage: blankPage(firstToken),
    async open(browser: Browser, partition: Partition, background?: string): Promise<Target> {
      const browserContextId = await partition.contextIn(browser)
      // The start window belongs to the default context, so no other partition may take it.
      // Nothing is awaited between the test and the assignment: two calls at once can't both get
      // it.
      if (!firstTaken && browser.partition === '' && browserContextId === undefined) {
        firstTaken = true
        return shown(browser, firstToken)
      }
      if (!browser.headless) {
        const token = randomBytes(8).toString('hex')
        browser.openWindow(blankPage(token, background))
        return shown(browser, token)
      }
      // No token is needed here, since the answer names the target.
      const { targetId } = await browser.send('Target.createTarget', {
        url: 'about:blank',
        browserContextId,
        newWindow: true,
      })
      return { browser, session: await browser.attach(targetId), targetId, system: null }
    },
  }
}
