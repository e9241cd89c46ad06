import { isRecord } from '#common/checks.ts'
import { FILE_ACCESS_DENIED } from '#common/failure.ts'
import type { WorkflowArtifact } from '../workflow/state.ts'

type ExportItem = {
  status: 'missing' | 'waiting' | 'submitted' | 'cancelled' | 'failed' | 'saved'
  path?: string
  error?: string
}

/** The progress of exporting a finished video for another platform. */
export type ExportState = {
  copied: boolean
  coverPresent: boolean
  /** The user has declined to save the video a second time. */
  repeatCancelled: boolean
  cover: ExportItem
  video: ExportItem
}

export const newExportState = (): ExportState => ({
  copied: false,
  coverPresent: false,
  repeatCancelled: false,
  cover: { status: 'missing' },
  video: { status: 'missing' },
})

export const exportComplete = ({ copied, repeatCancelled, coverPresent, cover, video }: ExportState) =>
  copied && !repeatCancelled && video.status === 'saved' && (!coverPresent || cover.status === 'saved')

export function exportStatusText({ status, error }: ExportItem, kind: 'cover' | 'video'): string {
  switch (status) {
    case 'missing':
      return '无可下载素材'
    case 'waiting':
      return '尚未下载'
    case 'submitted':
      return '下载请求已提交，尚未确认保存'
    case 'cancelled':
      return '已取消'
    case 'failed':
      return error || '素材保存失败'
    case 'saved':
      return kind === 'video' ? '下载已完成' : '已保存'
  }
}

/** The error message for a result that couldn't be saved. */
export function exportErrorMessage(error: unknown): string {
  const { status, code, message } = isRecord(error) ? error : {}
  if (status === 410) return '素材已过期，请重新生成'
  if (status === 403) return '当前账号无权下载此素材'
  const text = String(message)
  const isDenied = code === 'EACCES' || code === 'EPERM' || /\b(?:EACCES|EPERM)\b/.test(text)
  return isDenied || text.includes(FILE_ACCESS_DENIED) ? '保存位置无写入权限' : '素材保存失败，请重试'
}

type ExportKind = 'cover' | 'video'
type ExportInput = { title: string } & Partial<Record<ExportKind, WorkflowArtifact>>
type ExportNeeds = {
  /** Copies the text to the clipboard; resolves to whether that succeeded. */
  copy(text: string): Promise<boolean>
  copied?(): void
  /** The ids of videos that were saved before; shared between exporters. */
  downloadedVideos: Set<string>
  /** Asks whether to save a video again. */
  confirmRepeat(): Promise<boolean>
  /** The URL of a result, or where its copy was saved because the cloud no longer has it. */
  media(artifact: WorkflowArtifact): Promise<{ url: string } | { path: string }>
  download(input: {
    url: string
    suggestedName: string
    artifactId: string
    automatic?: boolean
  }): Promise<{ canceled: boolean; path?: string }>
}

const exportNames = { cover: 'Morvia封面.png', video: 'Morvia视频.mp4' }

/** Copies the text for publishing, then saves cover and video. One run at a time, none after `dispose`. */
export function exportResult(needs: ExportNeeds, onBusy: (busy: boolean) => void) {
  const { downloadedVideos } = needs
  let running = false
  let disposed = false
  let stop = () => {}
  const stopped = new Promise<false>(resolve => {
    stop = () => resolve(false)
  })

  async function save(kind: ExportKind, artifact: WorkflowArtifact): Promise<ExportItem | undefined> {
    try {
      const found = await needs.media(artifact)
      if (disposed) return undefined
      if ('path' in found) return { status: 'saved', path: found.path }
      // The cover is saved to the download folder without a dialog.
      const automatic = kind === 'cover' && { automatic: true }
      const wanted = { ...found, suggestedName: exportNames[kind], artifactId: artifact.id, ...automatic }
      const outcome = await needs.download(wanted)
      if (outcome.canceled) return { status: 'cancelled' }
      return outcome.path?.trim() ? { status: 'saved', path: outcome.path } : { status: 'submitted' }
    } catch (error) {
      return { status: 'failed', error: exportErrorMessage(error) }
    }
  }

  async function take({ title, ...given }: ExportInput): Promise<ExportState | undefined> {
    const planned = (['cover', 'video'] as const).flatMap(kind =>
      given[kind]?.downloadable ? [{ kind, artifact: given[kind] }] : [],
    )
    const state = { ...newExportState(), coverPresent: given.cover !== undefined }
    for (const { kind } of planned) state[kind] = { status: 'waiting' }
    state.copied = await needs.copy(title.trim()).catch(() => false)
    if (disposed || !state.copied) return state
    needs.copied?.()
    if (planned.some(({ kind, artifact }) => kind === 'video' && downloadedVideos.has(artifact.id))) {
      const again = await Promise.race([needs.confirmRepeat().catch(() => false), stopped])
      if (!again) return { ...state, repeatCancelled: true }
    }
    for (const { kind, artifact } of planned) {
      const item = await save(kind, artifact)
      if (disposed || !item) return undefined
      state[kind] = item
      if (item.status === 'failed') break
      if (kind === 'video' && item.status === 'saved') downloadedVideos.add(artifact.id)
    }
    return state
  }

  return {
    /** Returns undefined while another run is active, and after `dispose`. */
    async run(input: ExportInput): Promise<ExportState | undefined> {
      if (disposed || running) return undefined
      running = true
      onBusy(true)
      try {
        const state = await take(input)
        return disposed ? undefined : state
      } finally {
        running = false
        if (!disposed) onBusy(false)
      }
    },
    dispose() {
      disposed = true
      stop()
    },
  }
}
