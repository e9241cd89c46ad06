/*
 * One button lets the user choose the original clip, and a second one brings back the clip of the
 * last result. Both ways end in bring(), which marks the wait, runs the read and puts the clip
 * into the draft. The file input itself is out of sight and is opened by the button through a ref.
 */
import { Film, RefreshCw, Upload } from 'lucide-react'
import { type ChangeEvent, useRef } from 'react'
import type { LibraryAsset } from '#common/creation/media.ts'
import { cleanBridgeError } from '#common/failure.ts'
import type { HeartfeltOptions } from '#common/heartfelt/options.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { creationApi } from '#ui/creation/cloud/creation-api.ts'
import { useWorkspaceValue } from '#ui/creation/workspace/creation-workspace.tsx'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, Spinner } from '#ui/kit/parts/index.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { heartfeltSourceAsset } from '../stage/layout.ts'
import type { Make } from '../use-heartfelt-video.ts'

/** The draft keeps neither the address, which ends, nor the picture, which is large. */
const keptOf = ({ url: _, poster: __, ...asset }: LibraryAsset): HeartfeltOptions['asset'] => asset

/** The clip that the subtitles are laid over. */
export function SourcePart({ make }: { make: Make }) {
  const { draft, change, playback, busy, bringing, setBringing, run } = make
  const { user, generation } = useSession()
  const project = useWorkspaceValue('active')
  const chooser = useRef<HTMLInputElement>(null)
  const { asset } = draft
  // Needs an active project that the draft's last output was made in; otherwise there is no
  // earlier clip to offer.
  const last = project ? heartfeltSourceAsset(project, draft) : undefined
  const previous = last && last.id !== asset?.id ? last : undefined

  // The texts are passed in because the two ways differ only in what they read and say: an upload
  // succeeds silently and explains its error, a restore confirms itself and has one fixed failure
  // text.
  async function bring(read: () => Promise<LibraryAsset>, done: string, failed: (error: unknown) => string) {
    setBringing(true)
    await run(
      read(),
      brought => {
        // A start within the former clip means nothing in the new one, so both the draft and the
        // playback go back to 0.
        change({ asset: keptOf(brought), clip_start: 0 })
        playback.seek(0)
        if (done) toast.success(done)
      },
      error => toast.error(failed(error)),
    )
    setBringing(false)
  }
  function take({ target }: ChangeEvent<HTMLInputElement>) {
    const [file] = target.files ?? []
    // Lets the same file be chosen again, for instance after a failed upload; an unchanged input
    // would fire no event. The file must be read out before this.
    target.value = ''
    // A cancelled dialog gives no file, and an upload needs an owner.
    if (!file || !user) return
    const upload = () => creationApi.upload('live_video', file, { ownerId: user.id, generation })
    void bring(upload, '', error => cleanBridgeError(error, '素材选择失败'))
  }
  // Keeps the earlier fields as a base and lays the newly fetched ones over them, above all the
  // URL, which doesn't last.
  const restore = (earlier: LibraryAsset) =>
    bring(
      async () => ({ ...earlier, ...(await cloudApi.media(earlier.id)).asset }),
      '已换回原始素材',
      () => '原素材暂不可用，请重新选择无字幕的原视频',
    )

  const place = asset?.id.startsWith('local-') ? '本机素材' : '已上传素材'
  return (
    <fieldset className="make-part" disabled={busy}>
      <header>
        <h3>原始视频素材</h3>
        <small className="quiet">视频需不少于 10 秒</small>
      </header>
      <button
        type="button"
        className="make-choice"
        title="请选择未添加字幕的原始视频"
        aria-busy={bringing}
        onClick={() => chooser.current?.click()}
      >
        {bringing ? <Spinner /> : asset ? <Film className="icon" /> : <Upload className="icon" />}
        <span className="words">
          <b className="cut">{asset?.name ?? '选择无字幕原视频'}</b>
          <small className="quiet cut">
            {asset ? `${(asset.duration ?? 0).toFixed(1)}秒 · ${place}` : '门店、工厂或日常原片，最大256MB'}
          </small>
        </span>
        {asset && <RefreshCw className="icon quiet" />}
      </button>
      {previous && (
        <Button variant="link" className="earlier" onClick={() => void restore(previous)}>
          用回上次原素材
        </Button>
      )}
      <input
        ref={chooser}
        type="file"
        className="only-spoken"
        tabIndex={-1}
        aria-label="选择原始视频"
        accept="video/mp4,video/quicktime,video/webm"
        onChange={take}
      />
    </fieldset>
  )
}
