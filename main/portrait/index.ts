import type { SnapshotSource } from '#common/account.ts'
import type { SaveOutcome } from '#common/bridge/index.ts'
import type { DesktopShell, Window } from '#platform/shell/index.ts'
import type { CloudClient } from '../cloud/index.ts'
import type { MediaSource } from '../media/tickets.ts'
import { notYet } from '../neighbours/not-yet.ts'

export type PortraitService = {
  reset(): Promise<void>
  /** Called after every upload; keeps what later previews can use. */
  rememberUpload(input: unknown, asset: unknown): Promise<void>
  current(input: unknown): Promise<{ id: string; name: string }>
  prepare(input: unknown): Promise<{ assetId: string }>
  choose(): Promise<{ id: string; name: string } | null>
  preview(input: unknown): Promise<unknown>
  clip(input: unknown): Promise<unknown>
  activity(): { state: string }
  render(input: unknown): Promise<{ id: string }>
  status(id: unknown): Promise<unknown>
  cancel(id: unknown): Promise<{ state: string }>
  save(id: unknown): Promise<SaveOutcome>
}

export type PortraitOptions = {
  shell: DesktopShell
  window(): Window | null
  snapshot: SnapshotSource
  /** The portrait scripts, the Python runtime and its packages. */
  root: string
  pythonRoot: string
  siteRoot: string
  onSaved(path: string): void
  media: MediaSource
  readMedia(value: string, assetId: string): Promise<Uint8Array>
  upload: CloudClient['upload']
}

export function createPortrait(_: PortraitOptions): PortraitService {
  const closed = notYet('本机人像美化')
  return {
    reset: async () => {},
    rememberUpload: async () => {},
    current: closed,
    prepare: closed,
    choose: closed,
    preview: closed,
    clip: closed,
    activity: () => ({ state: 'idle' }),
    render: closed,
    status: closed,
    cancel: closed,
    save: closed,
  }
}
