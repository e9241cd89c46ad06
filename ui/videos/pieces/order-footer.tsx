import { Link } from '@tanstack/react-router'
import { ChevronUp } from 'lucide-react'
import type { ReactNode } from 'react'
import { isRecord } from '#common/checks.ts'
import { generationFailureMessage, isPortraitAuthorizationRequired } from '#ui/creation/model/requests/settling.ts'
import { READING } from '#ui/creation/pieces/index.ts'
import type { CreationGeneration } from '#ui/creation/whole-videos/use-creation-generation.ts'
import { useWorkspaceValue } from '#ui/creation/workspace/creation-workspace.tsx'
import { Button, Popover, PopoverContent, PopoverTrigger, StepFooter } from '#ui/kit/parts/index.ts'

type Props = {
  generation: CreationGeneration
  /** What is missing in the form. A pending order can be looked up all the same. */
  issues: readonly string[]
  /** The text of the button. */
  label: string
  /** Media that belong to the next order are still being read. */
  reading: boolean
  disabled?: boolean
  /** A line above the order's status. */
  children?: ReactNode
}

/** The footer of a form that orders a video: the status of the order, and the next step. */
export function OrderFooter({ generation, issues, label, reading, disabled = false, children }: Props) {
  const { status, running, pending, generate } = generation
  const project = useWorkspaceValue('active')
  const lacks = issues.length > 0 && !pending
  const waits = reading && !running && !pending
  const isMade = project?.outputs.some(({ role }) => role === 'source') ?? false
  /** The video is ready: the next step is to look at it, and not to pay for another. */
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
          disabled={disabled || !project || lacks || waits}
          onClick={() => void generate()}
        >
          {waits ? READING : label}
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

/** Lists what is missing, in a popover beside the disabled button. */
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

/** The status of the order, unless the banner about a missing authorisation shows the same message. */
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

/** A link to what is running, behind the reason why nothing can be changed now. */
export const ReasonLink = ({ to, children }: ReasonLinkProps) => (
  <Button variant="link" asChild>
    <Link to={to}>{children}</Link>
  </Button>
)
