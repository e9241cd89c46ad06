import { Link } from '@tanstack/react-router'
import type { ReactNode } from 'react'
import type { CreationGeneration } from '#ui/creation/whole-videos/use-creation-generation.ts'
import { useWorkspaceValue } from '#ui/creation/workspace/creation-workspace.tsx'
import { Button, StepFooter } from '#ui/kit/parts/index.ts'
import { MissingList } from './missing-list.tsx'
import { OrderStatus } from './order-status.tsx'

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
