import { CircleAlert, RefreshCw } from 'lucide-react'
import type { ReactElement, ReactNode } from 'react'
import { Drawing, type DrawingName } from '../drawings/drawing.tsx'
import { Button, Spinner } from './buttons.tsx'
import { classes } from './classes.ts'

/** Progress in per cent; without a value it is indeterminate. `text` says the same in words. */
export const Progress = ({ value, label, text }: { value?: number; label: string; text?: string }) => (
  <progress className="progress" max={100} value={value} aria-label={label} aria-valuetext={text} />
)

export type EmptyFaceProps = {
  drawing?: DrawingName | ReactElement
  title: ReactNode
  text?: ReactNode
  action?: ReactNode
}

/** Shown in place of an empty list. */
export const EmptyFace = ({ drawing = 'empty', title, text, action }: EmptyFaceProps) => (
  <section className="face">
    {typeof drawing === 'string' ? <Drawing name={drawing} /> : drawing}
    <h2>{title}</h2>
    {text && <p>{text}</p>}
    {action}
  </section>
)

/** Shown while content is loading. With `onCancel` the user can give the wait up. */
export const LoadingFace = ({ label = '正在加载', onCancel }: { label?: string; onCancel?(): void }) => (
  <section className="face loading" role="status">
    <Spinner />
    <p>{label}</p>
    {onCancel && (
      <Button variant="outline" onClick={onCancel}>
        取消
      </Button>
    )}
  </section>
)

export type FailedFaceProps = { title: ReactNode; text?: ReactNode; retryLabel?: string; onRetry?(): void }

/** Shown in place of content that couldn't be loaded: a headline, the cause as `text`, and a way to retry. */
export const FailedFace = ({ title, text, retryLabel = '重试', onRetry }: FailedFaceProps) => (
  <section className="face" role="alert">
    <Drawing name="failed" />
    <h2>{title}</h2>
    {text && <p>{text}</p>}
    {onRetry && (
      <Button variant="secondary" onClick={onRetry}>
        <RefreshCw className="icon" />
        {retryLabel}
      </Button>
    )}
  </section>
)

export type FailureProps = {
  title: ReactNode
  cause?: ReactNode
  /** What to do next: a small button. */
  action?: ReactNode
  /** `status` for a standing state, which isn't announced as news. */
  role?: 'alert' | 'status'
  className?: string
}

/** An error beside the thing that it concerns; where it replaces the whole thing, use a `FailedFace`. */
export const Failure = ({ title, cause, action, role = 'alert', className }: FailureProps) => (
  <div className={classes('failure', className)} role={role}>
    <CircleAlert className="icon" />
    <div>
      <b>{title}</b>
      {cause && <p>{cause}</p>}
    </div>
    {action}
  </div>
)
