/*
 * Three form parts edit one shared draft, which arrives in the make prop together with the
 * functions that change it. SourcePart brings in a clip, by upload or by restoring the source of
 * the last result; StylePart picks a subtitle style from samples laid over the clip's first frame;
 * LayoutPart sets screens, duration and position. None of them keeps its own copy of the draft: a
 * choice goes out through change(). While busy is set the fieldsets are disabled, so the draft
 * can't be edited from here during other work.
 */
import { Film, RefreshCw, Upload } from 'lucide-react'
import { type ChangeEvent, useCallback, useEffect, useRef, useState } from 'react'
import type { SessionScope } from '#common/account.ts'
import type { LibraryAsset } from '#common/creation/media.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { HEARTFELT_DURATIONS, type HeartfeltOptions } from '#common/heartfelt/options.ts'
import { HEARTFELT_STYLES, type HeartfeltStyle } from '#common/heartfelt/styles.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import { creationApi } from '#ui/creation/cloud/creation-api.ts'
import { useWorkspaceValue } from '#ui/creation/workspace/creation-workspace.tsx'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, ChoiceDialog, MediaCard, MediaGrid, NativeSelect, Segments, Spinner } from '#ui/kit/parts/index.ts'
import { releaseVideoElement } from '#ui/kit/parts/player/playback.ts'
import { useSession } from '#ui/kit/session/session-context.ts'
import { usePicked } from '#ui/kit/store.ts'
import { atPosition, heartfeltSourceAsset } from './stage/layout.ts'
import type { Make } from './use-heartfelt-video.ts'

/** Without the URL, which expires, and the poster, which is large. */
const keptOf = ({ url: _, poster: __, ...asset }: LibraryAsset): HeartfeltOptions['asset'] => asset

/** The clip that the subtitles are laid over. */
export function SourcePart({ make }: { make: Make }) {
  const { draft, change, playback, busy, bringing, setBringing, run } = make
  const { user, generation } = useSession()
  const project = useWorkspaceValue('active')
  const chooser = useRef<HTMLInputElement>(null)
  const { asset } = draft
  // A clip is found only if the draft's output snapshot names the active project and a reference
  // in it, so without an earlier result there is nothing to go back to.
  const last = project ? heartfeltSourceAsset(project, draft) : undefined
  // Compared by id: the way back is offered only while the draft holds another clip, or none at
  // all.
  const previous = last && last.id !== asset?.id ? last : undefined

  // Upload and restore share this path. The draft changes only in the success callback, so a
  // failed read leaves the clip that was there.
  async function bring(read: () => Promise<LibraryAsset>, done: string, failed: (error: unknown) => string) {
    setBringing(true)
    await run(
      read(),
      brought => {
        // The start belongs to the clip it was chosen in, so a new clip begins at 0, and the
        // playback is moved there too.
        change({ asset: keptOf(brought), clip_start: 0 })
        playback.seek(0)
        // An empty text means that success is not announced, as for uploads.
        if (done) toast.success(done)
      },
      error => toast.error(failed(error)),
    )
    setBringing(false)
  }
  function take({ target }: ChangeEvent<HTMLInputElement>) {
    const [file] = target.files ?? []
    // Browsers fire no change event when the same file is picked twice in a row, so the input is
    // emptied. The file is taken out first, because this empties the list as well.
    target.value = ''
    if (!file || !user) return
    async function pick(picked: File, scope: SessionScope) {
      const asset = await creationApi.upload('live_video', picked, scope)
      // The videos that were made of the same clip name it so.
      return { ...asset, id: await cloudApi.orderedId(asset.id) }
    }
    // Fixed at the moment of choosing, so the upload keeps this owner and generation even if the
    // session changes while it runs.
    const scope = { ownerId: user.id, generation }
    void bring(
      () => pick(file, scope),
      '',
      error => cleanBridgeError(error, '素材选择失败'),
    )
  }
  // The media is asked for again because its URL may have expired. Fresh fields win over the
  // earlier ones, and those that the answer lacks stay.
  const restore = (earlier: LibraryAsset) =>
    bring(
      async () => ({ ...earlier, ...(await cloudApi.media(earlier.id)).asset }),
      '已换回原始素材',
      () => '原素材暂不可用，请重新选择无字幕的原视频',
    )

  // Without a clip this yields the second label, which is then not shown.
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
        accept="video/mp4,video/quicktime,video/webm,.mov"
        onChange={take}
      />
    </fieldset>
  )
}

/**
 * The order of the styles matters to the short list. A chosen style in fifth place gives the
 * first, second and fifth; one of the first three gives just those three, so the row doesn't
 * shift. The filter drops the gap if there are fewer than three styles.
 */
const { styles } = HEARTFELT_STYLES

/** The first two styles, and the chosen one. */
const shortList = (chosen: string) =>
  [...styles.slice(0, 2), styles.slice(3).find(({ id }) => id === chosen) ?? styles[2]].filter(style => !!style)

/** The style of the subtitles. */
export function StylePart({ make }: { make: Make }) {
  const { draft, change, subtitles, drawStyles, source, busy } = make
  const [choosing, setChoosing] = useState(false)
  const samples = usePicked(subtitles.store, state => state.samples)
  const frame = useFirstFrame(source.url)

  // Takes the ratio first, so that the row and the dialog can map the same card over their styles.
  // The sample image lies over the frame, and either may be missing while it loads.
  const card =
    (ratio: string) =>
    ({ id, name }: HeartfeltStyle) => (
      <MediaCard
        key={id}
        title={name}
        ratio={ratio}
        chosen={id === draft.style}
        picture={
          <span className="style-sample">
            {frame && <FirstFrame picture={frame} />}
            {samples[id] && <img src={samples[id]} alt="" draggable={false} />}
          </span>
        }
        disabled={busy}
        onClick={() => {
          change({ style: id })
          setChoosing(false)
        }}
      />
    )
  function openAll() {
    // Asks for the samples only when the whole list is wanted; they arrive through the subtitles'
    // store, and the open dialog fills in as they do.
    drawStyles()
    setChoosing(true)
  }
  return (
    <fieldset className="make-part" disabled={busy}>
      <header>
        <h3>字幕样式</h3>
        <Button variant="ghost" size="sm" onClick={openAll}>
          查看全部 {styles.length}款
        </Button>
      </header>
      <MediaGrid label="字幕样式" className="style-row">
        {shortList(draft.style).map(card('4 / 3'))}
      </MediaGrid>
      {choosing && (
        <ChoiceDialog title="字幕样式" onClose={() => setChoosing(false)}>
          <MediaGrid label="全部字幕样式" least={156}>
            {styles.map(card('1 / 1'))}
          </MediaGrid>
        </ChoiceDialog>
      )}
    </fieldset>
  )
}

/**
 * Only the width is given to createImageBitmap, which then keeps the proportions: a video of 1080
 * by 1920 becomes 360 by 640.
 */
const WIDTH = 360

/**
 * The first frame of a video, scaled down; until it has loaded, that of the video before. It is only drawn and never
 * read, because the video may come from another origin.
 */
function useFirstFrame(url: string | undefined): ImageBitmap | undefined {
  // Nothing resets this when the URL changes or goes away, which is what keeps the former frame on
  // show.
  const [frame, setFrame] = useState<ImageBitmap>()
  useEffect(() => {
    if (!url) return
    const video = document.createElement('video')
    // Belongs to one run of the effect. A bitmap that is finished after the URL has changed is
    // dropped, so a slow old video can't replace the frame of a newer one.
    let isWanted = true
    video.muted = true
    video.preload = 'auto'
    video.onloadeddata = async () => {
      // Without a frame the samples have a plain ground.
      const picture = await createImageBitmap(video, { resizeWidth: WIDTH }).catch(() => undefined)
      if (isWanted && picture) setFrame(picture)
      // The bitmap holds its own pixels, so the video can go. The cleanup may release the same
      // element again, so releasing has to bear repetition.
      releaseVideoElement(video)
    }
    video.src = url
    return () => {
      isWanted = false
      releaseVideoElement(video)
    }
  }, [url])
  return frame
}

function FirstFrame({ picture }: { picture: ImageBitmap }) {
  // React calls a ref callback again when its identity changes. Tied to the picture, it redraws
  // for a new bitmap and not on every render.
  const draw = useCallback(
    (canvas: HTMLCanvasElement | null) => {
      if (!canvas) return
      // The size comes before the drawing, because setting it clears a canvas.
      canvas.width = picture.width
      canvas.height = picture.height
      canvas.getContext('2d')?.drawImage(picture, 0, 0)
    },
    [picture],
  )
  return <canvas ref={draw} />
}

const screens = [
  { value: '1', label: '一屏' },
  { value: '2', label: '两屏' },
] as const
const positions = [
  { value: 'top', label: '上方' },
  { value: 'middle', label: '中间' },
  { value: 'bottom', label: '下方' },
  { value: 'custom', label: '自定义' },
] as const

/** The number of screens, the duration, and the position of the subtitles. */
export function LayoutPart({ make: { draft, preview, change, busy } }: { make: Make }) {
  // Segments and the select deal in strings, so screens and duration are turned back into numbers
  // for the draft. The position is changed by a function of the current draft, since atPosition
  // must read the place to remember: leaving "自定义" at x 0.4, y 0.6 stores it in custom, and
  // choosing it again brings it back.
  return (
    <fieldset className="make-part make-layout" disabled={busy}>
      <div>
        <h3>排版</h3>
        <Segments
          label="排版"
          value={draft.pages === 2 ? '2' : '1'}
          options={screens}
          onChange={pages => change({ pages: pages === '2' ? 2 : 1 })}
        />
      </div>
      <div>
        <h3>时长</h3>
        <NativeSelect
          aria-label="视频时长"
          value={draft.duration}
          onChange={event => change({ duration: Number(event.target.value) })}
        >
          {HEARTFELT_DURATIONS.map(seconds => (
            <option key={seconds} value={seconds}>
              {seconds}秒
            </option>
          ))}
        </NativeSelect>
      </div>
      <div>
        <h3>位置</h3>
        <Segments
          label="位置"
          value={draft.position}
          options={positions}
          onChange={position => change(now => atPosition(now, position, preview))}
        />
      </div>
    </fieldset>
  )
}
