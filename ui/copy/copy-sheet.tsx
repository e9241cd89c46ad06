import { type ComponentProps, type ReactNode, useId } from 'react'
import { Progress } from '#ui/kit/parts/index.ts'
import './copy-sheet.css'

type Props = Omit<ComponentProps<'textarea'>, 'onChange' | 'children'> & {
  /** Stands above the text and names it; without it, give an `aria-label`. */
  label?: string
  onChange(text: string): void
  /** What is being done with the text; the accessible name of the progress bar. */
  working?: string
  /** The line below the text. */
  children?: ReactNode
}

/** A large text field, set so that a copy is good to read. */
export function CopySheet({ label, onChange, working, children, ...field }: Props) {
  const id = useId()
  return (
    <section className="sheet text-sheet copy-sheet">
      {working && <Progress label={working} />}
      {label && <label htmlFor={id}>{label}</label>}
      <textarea id={id} spellCheck={false} {...field} onChange={event => onChange(event.target.value)} />
      {children && <footer className="beside">{children}</footer>}
    </section>
  )
}
