import type { ReactNode } from 'react'
import { Checkbox } from '#ui/kit/parts/index.ts'

/** A rule that always holds, shown so that the user knows of it. */
export const FixedRule = ({ label }: { label: ReactNode }) => (
  <Checkbox label={label} checked disabled onChange={() => {}} />
)
