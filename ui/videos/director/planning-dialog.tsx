/*
 * Shows a modal dialog with the stage that the planning of a script has reached. `PlanningDialog`
 * keeps the fields of the dialog for itself and hands the rest on to `DirectorProgress`, which
 * draws everything from two flags and the list of pictures. Nothing here holds state or a timer:
 * the view moves from the first stage to the second when the caller passes `writing` as true.
 * Leaving and giving up are separate callbacks, so closing the dialog by any route ends in
 * `onBack`.
 */
import { ImageIcon } from 'lucide-react'
import type { CSSProperties } from 'react'
import { GIVE_UP } from '#ui/creation/cloud/give-up.ts'
import {
  Button,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogTitle,
  LazyPicture,
  Progress,
} from '#ui/kit/parts/index.ts'

/**
 * The fields of `DirectorProgressProps` are mixed in because the dialog forwards them untouched as
 * `progress`; a field added there reaches the animation without a change in the dialog.
 */
type PlanningDialogProps = DirectorProgressProps & {
  /**
   * Controlled by the caller: a wish to close only calls `onBack`, and the dialog stays until this
   * turns false.
   */
  open: boolean
  /** Why the progress can't be read now. */
  message?: string
  /**
   * Called by the button and by every other way of closing the dialog, so it must do no more than
   * leave the page.
   */
  onBack(): void
  /** Missing while the wait is still short. */
  onGiveUp?: (() => void) | undefined
}

/** Shown while the script is being planned. Closing it doesn't cancel the plan. */
export const PlanningDialog = ({ open, message, onBack, onGiveUp, ...progress }: PlanningDialogProps) => (
  <Dialog open={open} onOpenChange={stays => !stays && onBack()}>
    <DialogContent className="planning-dialog">
      <DialogTitle className="only-spoken">
        {progress.store ? '探店引流脚本精心编排中' : '商品视频脚本精心编排中'}
      </DialogTitle>
      <DialogDescription className="only-spoken">
        正在理解素材、编排镜头与台词。完成后会自动显示脚本，也可返回素材页稍后查看原策划进度。
      </DialogDescription>
      <DirectorProgress {...progress} />
      {message && (
        <p className="small trouble" role="status">
          {message}
        </p>
      )}
      <DialogFooter>
        {onGiveUp && (
          <Button variant="ghost" onClick={onGiveUp}>
            {GIVE_UP}
          </Button>
        )}
        <Button variant="outline" onClick={onBack}>
          返回素材页，稍后查看
        </Button>
      </DialogFooter>
    </DialogContent>
  </Dialog>
)

/**
 * An asset without a `url` still takes its place in the animation, with an icon instead of the
 * picture. No more than the first three are drawn.
 */
type DirectorProgressProps = {
  /** The pictures that the video is about. */
  assets: readonly { id: string; url?: string }[]
  /** The pictures have been analysed, and the script is being written. */
  writing: boolean
  /**
   * True for a video about a store, false for one about a product; it changes the titles and the
   * first status line, not the stages.
   */
  store: boolean
}

/**
 * The texts that differ between the two stages, kept side by side so that `part`, `phase` and
 * `progress` can't disagree. The keys are the ones that `DirectorProgress` picks by its `writing`
 * flag.
 */
const wording = {
  looking: {
    text: '正在阅读你的信息与图片，为这条视频寻找合适的讲述角度。',
    progress: '正在理解素材',
    part: '1 / 2',
    phase: '资料与图片理解',
  },
  writing: {
    text: '把你提供的信息与素材串成故事，安排画面、节奏和台词。',
    progress: '素材理解完成，正在编排脚本',
    part: '2 / 2',
    phase: '镜头与台词编排',
  },
}

/**
 * Exactly one step is the current one. With `writing` false that is the first, and the second
 * waits; with true the first is done and the second is current. The third is never current, as the
 * dialog is about the time before there is a script to confirm.
 */
const stepsOf = (writing: boolean) => [
  { name: '理解素材', state: writing ? '已完成' : '正在理解', isNow: !writing },
  { name: '编排脚本', state: writing ? '正在编排' : '等待处理', isNow: writing },
  { name: '等待你确认', state: '脚本完成后可编辑', isNow: false },
]

/** The animated progress: the user's own pictures are analysed, and become shots. */
function DirectorProgress({ assets, writing, store }: DirectorProgressProps) {
  // The one flag picks all four texts at once. It also sets `data-writing`, which is left out
  // altogether when false, so a style can test for the mere presence of the attribute.
  const { text, progress, part, phase } = wording[writing ? 'writing' : 'looking']
  // Used only in the first stage; once the script is being written, the status line has a fixed
  // text for stores and products alike.
  const topic = store ? '正在理解门店空间与陈设' : '正在理解商品外观与细节'
  return (
    <div className="director-progress" data-writing={writing || undefined}>
      <ol className="director-steps" aria-label="脚本策划步骤">
        {stepsOf(writing).map(({ name, state, isNow }) => (
          <li key={name} aria-current={isNow ? 'step' : undefined}>
            <b>{name}</b>
            <span className="small">{state}</span>
          </li>
        ))}
      </ol>

      <div className="director-scene" aria-hidden="true">
        <div className="materials">
          {assets.slice(0, 3).map(({ id, url }, index) => (
            <figure key={id} style={{ '--at': index } as CSSProperties}>
              {url ? <LazyPicture src={url} alt="" /> : <ImageIcon className="icon" />}
              <figcaption>素材 {index + 1}</figcaption>
            </figure>
          ))}
        </div>
        <div className="drafts">
          {[0, 1, 2].map(index => (
            <figure key={index} style={{ '--at': index } as CSSProperties}>
              <span className="still" />
              <i />
              <i />
              <i />
              <figcaption>镜头 {index + 1}</figcaption>
            </figure>
          ))}
        </div>
        <span className="scan" />
      </div>

      <div className="director-words">
        <h2>
          {store ? '探店引流脚本精心编排中' : '商品视频脚本精心编排中'}
          <span className="dots" aria-hidden="true">
            •••
          </span>
        </h2>
        <p role="status">{writing ? '正在编排镜头与口播' : topic}</p>
        <p className="quiet">{text}</p>
      </div>

      <div className="director-phase">
        <Progress label="脚本策划进度" text={progress} />
        <p className="small">
          <b>阶段 {part}</b>
          <span>{phase}</span>
        </p>
        <p className="small quiet">进度随原策划保存，离开页面后可回来查看。</p>
      </div>
    </div>
  )
}
