import type { Ask } from '../../index.ts'
import type { Browser } from '../browser/launch.ts'
import type { Partition } from '../partitions/partition.ts'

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
 * The browser can't ask this process at the moment when a page wants a permission. So the program's rule is asked for
 * all of them before a document loads. Returns whether the document may fill the screen, which its headers decide.
 */
export async function permitDocument(
  browser: Browser,
  partition: Partition,
  url: string,
  allows: (wish: Wish) => boolean | Promise<boolean>,
): Promise<boolean> {
  const { origin } = new URL(partition.addresses.toBrowser(url))
  const browserContextId = await partition.contextIn(browser)
  await Promise.all(
    PERMISSIONS.map(async ({ name, ask }) =>
      browser.send('Browser.setPermission', {
        origin,
        browserContextId,
        permission: { name },
        setting: (await allows(ask)) ? 'granted' : 'denied',
      }),
    ),
  )
  return allows({ name: 'fullscreen' })
}
