import { Check } from 'lucide-react'
import { Slot } from 'radix-ui'
import type { ComponentProps, CSSProperties, ReactNode } from 'react'
import { classes } from './classes.ts'
import { oneStop } from './fields/one-stop.ts'

export type PageHeadProps = {
  title: ReactNode
  description?: ReactNode
  actions?: ReactNode
  /** Before the title: the back button. */
  lead?: ReactNode
  /** Beside the title: tabs of the screen's views, a badge. */
  children?: ReactNode
}

/** The top of every screen: its title, a short description, and at the right the buttons for the whole screen. */
export const PageHead = ({ title, description, actions, lead, children }: PageHeadProps) => (
  <header className="page-head">
    {lead}
    <div className="heading">
      <h1 className="cut" title={typeof title === 'string' ? title : undefined}>
        {title}
      </h1>
      {description && <p className="quiet">{description}</p>}
    </div>
    {children}
    {actions && <div className="beside push">{actions}</div>}
  </header>
)

export type StepFooterProps = {
  /** Why the next step can't be pressed yet. */
  reason?: ReactNode
  /** The buttons, the next step last. */
  children: ReactNode
}

/** The footer of a step, with its buttons at the right. */
export const StepFooter = ({ reason, children }: StepFooterProps) => (
  <footer className="step-footer">
    {reason && <div className="reason">{reason}</div>}
    {children}
  </footer>
)

export type MediaCardProps = Omit<ComponentProps<'button'>, 'title' | 'children'> & {
  /** Fills the place that `ratio` reserves. */
  picture: ReactNode
  /** Width by height, such as "3 / 4". */
  ratio?: string
  title: ReactNode
  text?: ReactNode
  /** Lies in the picture's lower left corner. */
  badge?: ReactNode
  /** Left out where a click opens the card instead of choosing it. */
  chosen?: boolean
  /** Separate buttons in the picture's upper right corner. */
  tools?: ReactNode
}

/** A picture with its name below, to be chosen or opened. */
export function MediaCard(props: MediaCardProps) {
  const { picture, ratio = '3 / 4', title, text, badge, chosen, tools, className, ...rest } = props
  return (
    <div className={classes('media-card', className)}>
      <button type="button" aria-pressed={chosen} {...rest}>
        <span className="media" style={{ aspectRatio: ratio }}>
          {picture}
          {badge && <span className="badge">{badge}</span>}
          {chosen && <Check className="icon tick" />}
        </span>
        <span className="name cut" title={typeof title === 'string' ? title : undefined}>
          {title}
        </span>
        {text && <small className="quiet">{text}</small>}
      </button>
      {tools && <div className="tools">{tools}</div>}
    </div>
  )
}

export type MediaGridProps = ComponentProps<'div'> & {
  label: string
  /** The smallest width of a card, in pixels. */
  least?: number
}

/** Media cards in as many columns as fit. Tab stops at one of them, and the arrow keys lead to the others. */
export const MediaGrid = ({ label, least = 132, className, style, ...rest }: MediaGridProps) => (
  <Slot.Root ref={oneStop}>
    {/* biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a grid with a hidden legend */}
    <div
      role="group"
      aria-label={label}
      {...rest}
      className={classes('media-grid', className)}
      style={{ '--least': `${least}px`, ...style } as CSSProperties}
    />
  </Slot.Root>
)
