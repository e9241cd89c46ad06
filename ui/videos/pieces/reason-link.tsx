import { Link } from '@tanstack/react-router'
import { Button } from '#ui/kit/parts/index.ts'

type ReasonLinkProps = { to: '/creation-result' | '/commerce-director'; children: string }

/** Behind the reason why nothing can be changed now: the way to what is going on. */
export const ReasonLink = ({ to, children }: ReasonLinkProps) => (
  <Button variant="link" asChild>
    <Link to={to}>{children}</Link>
  </Button>
)
