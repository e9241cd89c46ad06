import { CircleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { classes } from '../classes.ts'

export type FailureProps = {
  title: ReactNode
  cause?: ReactNode
  /** What to do next: a small button. */
  action?: ReactNode
  /** `status` where it is a standing state, and no news. */
  role?: 'alert' | 'status'
  className?: string
}

/** Trouble beside the thing that it concerns; where it takes the thing's whole place, a `FailedFace`. */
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
