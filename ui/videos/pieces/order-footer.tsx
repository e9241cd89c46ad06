import { Link } from '@tanstack/react-router'
import { ChevronUp } from 'lucide-react'
import type { ReactNode } from 'react'
import { isRecord } from '#common/checks.ts'
import { generationFailureMessage, isPortraitAuthorizationRequired } from '#ui/creation/model/requests/settling.ts'
import type { CreationGeneration } from '#ui/creation/whole-videos/use-creation-generation.ts'
import { useWorkspaceValue } from '#ui/creation/workspace/creation-workspace.tsx'
import { Button, Popover, PopoverContent, PopoverTrigger, StepFooter } from '#ui/kit/parts/index.ts'

type Props = {
  generation: CreationGeneration
  /** What the form still lacks. An open order can be asked about all the same. */
  issues: readonly string[]
  /** What the button does now. */
  label: string
  disabled?: boolean
  /** A line above the order's state. */
  children?: ReactNode
}

/** The foot of a form that orders a video: what has become of the order, and what comes next. */
export function OrderFooter({ generation, issues, label, disabled = false, children }: Props) {
  const { status, running, pending, generate } = generation
  const project = useWorkspaceValue('active')
  const lacks = issues.length > 0 && !pending
  const isMade = project?.outputs.some(({ role }) => role === 'source') ?? false
  /** The video is there: what comes next is to look at it, and not to pay for another. */
  const goesOn = isMade && !running && !pending
  return (
    <footer>
      {children}
      <OrderStatus status={status} />
      <StepFooter reason={lacks && <MissingList items={issues} />}>
        <Button
          size="lg"
          variant={goesOn ? 'outline' : 'default'}
          busy={running}
          disabled={disabled || !project || lacks}
          onClick={() => void generate()}
        >
          {label}
        </Button>
        {isMade && (
          <Button size="lg" variant={goesOn ? 'default' : 'outline'} asChild>
            <Link to="/creation-result">前往生成预览</Link>
          </Button>
        )}
      </StepFooter>
    </footer>
  )
}

/** Beside a button that can't be pressed yet: what is still to be done, opened on request. Nothing when all is there. */
const MissingList = ({ items }: { items: readonly string[] }) =>
  items.length > 0 && (
    <Popover>
      <PopoverTrigger asChild>
        <Button variant="link">
          还有 {items.length} 项待完善
          <ChevronUp className="icon" />
        </Button>
      </PopoverTrigger>
      <PopoverContent side="top" aria-label="待完善">
        <ul className="stack">
          {items.map(item => (
            <li key={item}>{item}</li>
          ))}
        </ul>
      </PopoverContent>
    </Popover>
  )

/** What has become of the order, unless the banner about a missing agreement says it already. */
function OrderStatus({ status }: { status: string }) {
  const failure = useWorkspaceValue('active')?.draft.generationFailure
  const code = isRecord(failure) ? String(failure.code) : undefined
  const isSaid = isPortraitAuthorizationRequired(code) && status === generationFailureMessage(code)
  return (
    <p role="status" className="small">
      {!isSaid && status}
    </p>
  )
}

type ReasonLinkProps = { to: '/creation-result' | '/commerce-director'; children: string }

/** Behind the reason why nothing can be changed now: the way to what is going on. */
export const ReasonLink = ({ to, children }: ReasonLinkProps) => (
  <Button variant="link" asChild>
    <Link to={to}>{children}</Link>
  </Button>
)
