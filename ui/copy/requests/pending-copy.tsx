import { History } from 'lucide-react'
import type { ReactNode } from 'react'
import { openingOf } from './keeping.ts'
import './pending-copy.css'

export const PENDING_COPY = '上次生成结果待确认'

/** Shows that a request for a text is pending, which may be paid for. `text` is its input, `lookUp` the button. */
export const PendingCopy = ({ text, lookUp }: { text: string; lookUp: ReactNode }) => (
  <div className="sheet pending-copy beside" role="status">
    <History className="icon" />
    <b>{PENDING_COPY}</b>
    <span className="quiet cut">{openingOf(text, 100)}</span>
    {lookUp}
  </div>
)
