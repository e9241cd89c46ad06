import { History } from 'lucide-react'
import type { ReactNode } from 'react'
import { GIVE_UP } from '#ui/creation/cloud/give-up.ts'
import { openingOf } from '#ui/creation/model/workflow/copy-history.ts'
import { Button } from '#ui/kit/parts/index.ts'
import './pending-copy.css'

export const PENDING_COPY = '上次生成结果待确认'

type WaysProps = {
  /** Missing where the request is another screen's, which alone can take its text in. */
  onLookUp?: (() => void) | undefined
  onGiveUp(): void
  disabled?: boolean
}

/** The ways on from a pending request for a text. */
export const PendingWays = ({ onLookUp, onGiveUp, disabled }: WaysProps) => (
  <>
    {onLookUp && (
      <Button variant="outline" size="sm" className="push" disabled={disabled} onClick={onLookUp}>
        查询本次结果
      </Button>
    )}
    <Button variant={onLookUp ? 'ghost' : 'outline'} size="sm" disabled={disabled} onClick={onGiveUp}>
      {GIVE_UP}
    </Button>
  </>
)

/** Shows that a request for a text is pending, which may be paid for. `text` is its input. */
export const PendingCopy = ({ text, ways }: { text: string; ways: ReactNode }) => (
  <div className="sheet pending-copy beside" role="status">
    <History className="icon" />
    <b>{PENDING_COPY}</b>
    <span className="quiet cut">{openingOf(text, 100)}</span>
    {ways}
  </div>
)
