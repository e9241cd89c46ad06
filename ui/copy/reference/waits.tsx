/*
 * Shows what the user is waiting for, or what went wrong, on the reference screen. `Trouble` sits
 * in the page with the last error and an unfinished search; `Waits` lays dialogs or a status line
 * over it. Both read the screen's state and change it only through `screen`, while `Wait` is the
 * common frame of the two dialogs.
 */
import { History } from 'lucide-react'
import type { ReactNode } from 'react'
import {
  AlertDialog,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogTitle,
  Button,
  Failure,
  Progress,
  Spinner,
} from '#ui/kit/parts/index.ts'
import { IdeaDrawing, ReferenceDrawing } from '../drawings.tsx'
import type { View } from './screen/index.ts'

/** The error of the last search, and the button that resumes an unfinished one. */
export function Trouble({ screen, state, status, busy, withoutError }: View & { withoutError?: boolean }) {
  // `withoutError` hides the error alone, so the unfinished search can still be resumed. Its note
  // disappears during a search or a transcription, and its button searches for the pending keyword
  // again.
  const { error, pending, transcribing } = state
  return (
    <>
      {error && !withoutError && <Failure title="还没有拿到文案" cause={error} />}
      {pending && status !== 'loading' && !transcribing && (
        <div className="sheet reference-note" role="status">
          <History className="icon" />
          <b>可继续查询上一条请求的结果</b>
          <span className="quiet cut">{pending}</span>
          <Button
            variant="secondary"
            size="sm"
            className="push"
            disabled={busy}
            onClick={() => screen.searchFor(pending)}
          >
            继续查询原结果
          </Button>
        </div>
      )}
    </>
  )
}

/** The dialogs and the status line that are shown while a video is transcribed or a text is written. */
export function Waits({ screen, state: { transcribing, rewriteWait }, busy }: View) {
  // Leaving means different things here: for a transcription it stops the waiting, for a rewrite
  // it only collapses the dialog into the status line, from where it can be opened again. Other
  // writing has no `rewriteWait` and gets the status line without that link. The checks in
  // `onLeave` ignore a close that is reported after the wait has ended, which could otherwise set
  // `collapsed` with nothing running.
  return (
    <>
      <Wait
        open={transcribing}
        title="视频文案提取中"
        text="正在读取视频内容，完成后自动进入文案确认"
        leave="收起提取等待"
        onLeave={() => transcribing && screen.stopWaiting()}
      >
        <ReferenceDrawing />
      </Wait>
      <Wait
        open={rewriteWait === 'expanded'}
        title="根据爆款文案仿写中..."
        text="收起后继续处理，完成后可确认使用。"
        leave="收起等待"
        onLeave={() => rewriteWait && screen.set({ rewriteWait: 'collapsed' })}
      >
        <IdeaDrawing />
      </Wait>
      {(rewriteWait === 'collapsed' || (busy && !rewriteWait)) && (
        <div className="reference-working">
          <p className="toast" role="status">
            <Spinner />
            {rewriteWait ? '正在处理原文案，请勿重复提交' : '正在生成文案...'}
            {rewriteWait && (
              <Button variant="link" onClick={() => screen.set({ rewriteWait: 'expanded' })}>
                查看等待进度
              </Button>
            )}
          </p>
        </div>
      )}
    </>
  )
}

type WaitProps = { open: boolean; title: string; text: string; leave: string; onLeave(): void; children: ReactNode }

/**
 * The dialog follows `open`, so leaving takes effect only once `onLeave` has changed the state
 * behind it.
 */
const Wait = ({ open, title, text, leave, onLeave, children }: WaitProps) => (
  <AlertDialog open={open} onOpenChange={onLeave}>
    <AlertDialogContent className="reference-wait">
      <svg className="drawing" viewBox="0 0 240 180" aria-hidden="true">
        {children}
      </svg>
      <AlertDialogTitle>{title}</AlertDialogTitle>
      <AlertDialogDescription>{text}</AlertDialogDescription>
      <Progress label={title} />
      <AlertDialogCancel>{leave}</AlertDialogCancel>
    </AlertDialogContent>
  </AlertDialog>
)
