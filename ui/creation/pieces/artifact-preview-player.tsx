/*
 * Shows one workflow result in a frame of its own proportions, either on the page or in a
 * full-screen dialog, with buttons for full screen and download. The artifact's kind decides
 * between a video player and a picture, and its signed address feeds both. Once the media has
 * loaded, its real size replaces an assumed one. `useDownload` stands apart from the player state
 * and can be used without it.
 */
import { Download, Maximize, Minimize, Play } from 'lucide-react'
import { type CSSProperties, useRef, useState } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import { getDesktopBridge } from '#ui/kit/desktop/bridge.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Dialog, DialogContent, DialogTitle } from '#ui/kit/parts/index.ts'
import { createPlaybackMemory, MediaStage, VideoPlayer } from '#ui/kit/parts/player/index.ts'
import { COPIED_HERE, linkOrSavedCopy } from '../cloud/saved-copy.ts'
import { aspectOf } from '../media/aspect.ts'
import { AspectFitFrame } from '../media/aspect-fit-frame.tsx'
import { useSignedMediaUrl } from '../media/media-url.ts'
import type { WorkflowArtifact } from '../model/workflow/state.ts'
import { downloadFileName } from '../model/works/works.ts'
import { untilSaved } from '../works/downloads/downloads.ts'
import { useCreationWorkspace } from '../workspace/creation-workspace.tsx'
import { IconButton } from './layout/controls.tsx'
import './artifact.css'

type ArtifactPreviewPlayerProps = {
  /** The name of what is shown. */
  label: string
  artifact?: WorkflowArtifact | null
  /** Shows the controls of a picture, not of a video, while there is no result yet. */
  cover?: boolean
  /** Landscape until the size is known; fills the given height. */
  horizontal?: boolean
  /** Shows the playback times, and the full-screen button in the corner. */
  effectsChrome?: boolean
  /** Larger, for a page with this result as its main content. */
  roomy?: boolean
  /**
   * Called by the video player only; a picture reports neither state.
   */
  onPlaybackStateChange?(state: 'ready' | 'error'): void
}

/**
 * An artifact of a kind in neither list gets no media address and appears as an empty video stage.
 */
const videos = ['video', 'avatar', 'source']
const pictures = ['cover', 'outfit']

/** Shows a result of the workflow: a video with its controls, or a picture. */
export const ArtifactPreviewPlayer = (props: ArtifactPreviewPlayerProps) => (
  <Player key={props.artifact?.id ?? ''} {...props} />
)

/**
 * Its parent sets the artifact's id as key, so another artifact starts with fresh state: full
 * screen closed, no measured size, new playback memory.
 */
function Player(props: ArtifactPreviewPlayerProps) {
  const { label, artifact, cover = false, horizontal, effectsChrome, roomy, onPlaybackStateChange } = props
  const isVideo = videos.includes(artifact?.kind ?? '')
  const isPicture = pictures.includes(artifact?.kind ?? '')
  const { source, revision, recover } = useSignedMediaUrl(isVideo || isPicture ? artifact : null)
  const [whole, setWhole] = useState(false)
  // Kept with the source it was measured from, so that a size can't be applied to other media.
  const [size, setSize] = useState<{ source?: string; width: number; height: number }>()
  // Made once and held here, since the video player is unmounted whenever the stage moves between
  // page and dialog.
  const [memory] = useState(() => createPlaybackMemory())
  const { downloading, download } = useDownload()
  const wholeButton = useRef<HTMLButtonElement>(null)
  // A measured size counts only for the present source. If 1080 × 1920 was measured and the source
  // then changes, the frame falls back to 16:9 with `horizontal`, or else 9:16, until the new
  // media reports its size.
  const dimensions =
    size?.source === source && size ? size : horizontal ? { width: 16, height: 9 } : { width: 9, height: 16 }

  // Appears in one place at a time, so the ref has a single owner: in the corner with
  // `effectsChrome` outside full screen, otherwise among the tools.
  const wholeSize = (
    <IconButton
      ref={wholeButton}
      label={whole ? '退出全屏' : '全屏预览'}
      disabled={!source}
      onClick={() => setWhole(!whole)}
    >
      {whole ? <Minimize className="icon" /> : <Maximize className="icon" />}
    </IconButton>
  )
  const tools = (
    <>
      {(whole || !effectsChrome) && wholeSize}
      <IconButton
        label="下载媒体"
        busy={downloading}
        disabled={!artifact?.downloadable || !source}
        onClick={() => artifact && void download(artifact)}
      >
        <Download className="icon" />
      </IconButton>
    </>
  )
  // Without a source, an artifact that exists is marked as awaited, while a missing one just shows
  // the empty stage.
  const over = (
    <>
      {!source && (
        <div className={artifact ? 'media-empty awaited' : 'media-empty'}>
          <Play className="icon" />
          <b>{label}</b>
          <span className="small">演示预览 · 无媒体源</span>
        </div>
      )}
      {effectsChrome && !whole && <div className="media-corner">{wholeSize}</div>}
    </>
  )

  // `cover` matters only when the kind doesn't decide: a video artifact gets the video player even
  // with `cover` set, and no artifact with `cover` gets the picture stage.
  const stage = (
    <AspectFitFrame dimensions={dimensions} label={`${label}预览`}>
      {isVideo || !(isPicture || cover) ? (
        <VideoPlayer
          label={label}
          revision={revision}
          memory={memory}
          tools={tools}
          recover={recover}
          src={source}
          times={effectsChrome}
          onSize={found => setSize({ source, ...found })}
          onReady={() => onPlaybackStateChange?.('ready')}
          onError={() => onPlaybackStateChange?.('error')}
        >
          {over}
        </VideoPlayer>
      ) : (
        <MediaStage bar={tools}>
          {source && (
            <img
              src={source}
              alt={label}
              draggable={false}
              onLoad={({ currentTarget: { naturalWidth: width, naturalHeight: height } }) =>
                setSize({ source, width, height })
              }
              onError={() => void recover()}
            />
          )}
          {over}
        </MediaStage>
      )}
    </AspectFitFrame>
  )
  // The first that applies wins: `horizontal` before `roomy` before `effectsChrome`. With none of
  // them the attribute is left out.
  const height = (horizontal && 'given') || (roomy && 'roomy') || (effectsChrome && 'effects')
  // The stage is mounted either on the page or in the dialog, never in both, so two players can't
  // run side by side.
  return (
    <div className="artifact-player" data-height={height || undefined}>
      {!whole && stage}
      <Dialog open={whole} onOpenChange={setWhole}>
        <DialogContent
          className="whole-media"
          style={{ '--ratio': aspectOf(dimensions, 1) } as CSSProperties}
          aria-describedby={undefined}
          onCloseAutoFocus={event => {
            // The button that opened the dialog was unmounted with the page's stage. Focus
            // therefore goes to the one now in the ref, without scrolling the page.
            event.preventDefault()
            wholeButton.current?.focus({ preventScroll: true })
          }}
        >
          <DialogTitle className="only-spoken">全屏媒体预览</DialogTitle>
          {whole && stage}
        </DialogContent>
      </Dialog>
    </div>
  )
}

/** Downloads a result to a place that the user chooses, named `name` or after its project; one at a time. */
export function useDownload() {
  const { active } = useCreationWorkspace()
  // A ref changes at once, whereas the state shows only after the next render, so a quick second
  // click would get past a check of `downloading`.
  const running = useRef(false)
  const [downloading, setDownloading] = useState(false)

  async function download(artifact: WorkflowArtifact, name?: string) {
    if (running.current) return
    running.current = true
    setDownloading(true)
    try {
      // Yields either a saved copy with its `path`, for which a message is enough, or a link that
      // the desktop bridge downloads.
      const found = await linkOrSavedCopy(artifact)
      if ('path' in found) toast.success(COPIED_HERE)
      else {
        const suggestedName = name ?? downloadFileName(artifact, active?.name ?? '')
        // `useSuggestedName` is true only when the caller gave no name and the one made from the
        // project is used.
        const wanted = { ...found, artifactId: artifact.id, suggestedName, useSuggestedName: name === undefined }
        const { canceled } = await untilSaved(getDesktopBridge().downloadArtifact(wanted))
        toast.info(canceled ? '已取消下载' : '下载已开始')
      }
    } catch (error) {
      toast.error(cleanBridgeError(error, '下载失败'))
    }
    // Reached after success, cancellation and failure alike, because the `catch` above doesn't
    // throw again. Without the reset, no further download could start.
    running.current = false
    setDownloading(false)
  }
  return { downloading, download }
}
