import type { ReactNode } from 'react'

/** The keyboard goes on from here when a step comes up. */
const focusHeading = (heading: HTMLElement | null) => heading?.focus({ preventScroll: true })

type StepHeadProps = { title: string; children?: ReactNode; unfocused?: boolean }

export const StepHead = ({ title, children, unfocused }: StepHeadProps) => (
  <header className="staff-step-head">
    <h1 ref={unfocused ? undefined : focusHeading} tabIndex={-1}>
      {title}
    </h1>
    {children}
  </header>
)
