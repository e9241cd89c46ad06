import { rmSync } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { placeUnderFreeName } from '#platform/node/index.ts'
import type { Off, Page } from '../../index.ts'
import type { Browser } from '../browser/launch.ts'
import type { Partition } from '../partitions/partitions.ts'

/** The folders into which the browsers write, by browser context: the pages of one context can't have several. */
const folders = new WeakMap<Browser, Map<string | undefined, Promise<string>>>()

function folderOf(browser: Browser, browserContextId: string | undefined): Promise<string> {
  const known = folders.get(browser) ?? new Map<string | undefined, Promise<string>>()
  folders.set(browser, known)
  const folder = known.get(browserContextId) ?? mkdtemp(join(tmpdir(), 'shell-downloads-'))
  known.set(browserContextId, folder)
  return folder
}

/** Saves a page's downloads to the paths that `rule` returns. The browser first writes them into a temporary folder. */
export async function watchDownloads(
  { browser, partition, targetId }: { browser: Browser; partition: Partition; targetId: string },
  ...[rule, saved]: Parameters<Page['onDownload']>
): Promise<Off> {
  const browserContextId = await partition.contextIn(browser)
  const folder = await folderOf(browser, browserContextId)
  browser.ended.then(() => rmSync(folder, { recursive: true, force: true }))
  const wanted = new Map<string, Promise<string | null>>()
  const offs = [
    browser.on('Browser.downloadWillBegin', async ({ frameId, guid, suggestedFilename }) => {
      if (frameId !== targetId) return
      const path = Promise.resolve(suggestedFilename).then(rule)
      // When the rule fails there is no path for the file, which is reported.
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
      // Without a target the download was cancelled; otherwise null reports a failure.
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
  }
}
