import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { placeUnderFreeName } from '#platform/node/index.ts'
import type { Off, Page } from '../../index.ts'
import type { Browser } from '../browser/launch.ts'
import type { Partition } from '../partitions/partitions.ts'

/** Puts what a page downloads where its rule wants it; without a rule the browser has a folder of its own for it. */
export async function watchDownloads(
  { browser, partition, targetId }: { browser: Browser; partition: Partition; targetId: string },
  ...[rule, saved]: Parameters<Page['onDownload']>
): Promise<Off> {
  const folder = await mkdtemp(join(tmpdir(), 'shell-downloads-'))
  const browserContextId = await partition.contextIn(browser)
  const wanted = new Map<string, Promise<string | null>>()
  const offs = [
    browser.on('Browser.downloadWillBegin', async ({ frameId, guid, suggestedFilename }) => {
      if (frameId !== targetId) return
      const path = Promise.resolve(suggestedFilename).then(rule)
      // A rule that fails has no place for the file, and the page is to hear of that.
      const place = path.catch(() => {
        saved(null)
        return null
      })
      wanted.set(guid, place)
      if ((await place) === null) browser.tell('Browser.cancelDownload', { guid, browserContextId })
    }),
    browser.on('Browser.downloadProgress', async ({ guid, state }) => {
      const path = wanted.get(guid)
      if (!path || state === 'inProgress') return
      wanted.delete(guid)
      const target = await path
      const source = join(folder, guid)
      const placed =
        state === 'completed' && target !== null ? await placeUnderFreeName(source, target).catch(() => null) : null
      await rm(source, { force: true }).catch(() => {})
      // The user cancelled or refused what has no target; anything else went wrong.
      if (target !== null) saved(placed)
    }),
  ]
  await browser.send('Browser.setDownloadBehavior', {
    behavior: 'allowAndName',
    browserContextId,
    downloadPath: folder,
    eventsEnabled: true,
  })
  return () => {
    for (const off of offs) off()
    rm(folder, { recursive: true, force: true }).catch(() => {})
  }
}
