import { assetsChanged } from '../asset-events.ts'
import { openDeferredMediaDatabase } from './database.ts'
import { describeMediaFile } from './describe.ts'
import { createDeferredMedia } from './store.ts'

/** The media that are only on this machine, kept by the browser. */
export const createBrowserDeferredMedia = (
  parts: Pick<Parameters<typeof createDeferredMedia>[0], 'session' | 'upload'>,
) =>
  createDeferredMedia({
    ...parts,
    store: openDeferredMediaDatabase(),
    describe: describeMediaFile,
    createURL: file => URL.createObjectURL(file),
    revokeURL: url => URL.revokeObjectURL(url),
    changed: () => assetsChanged(),
  })
