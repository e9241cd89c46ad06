import type { ComponentProps } from 'react'
import { Button } from './buttons.tsx'
import { classes } from './classes.ts'

/** A table of records; number columns carry the class `number`. */
export const Table = ({ className, ...rest }: ComponentProps<'table'>) => (
  <table {...rest} className={classes('table', className)} />
)

export type PagerProps = { page: number; pages: number; onPage(page: number): void }

/** Leafs through a long list; pages count from 1. */
export const Pager = ({ page, pages, onPage }: PagerProps) => (
  <nav className="pager" aria-label="分页">
    <Button variant="ghost" size="sm" disabled={page <= 1} onClick={() => onPage(page - 1)}>
      上一页
    </Button>
    <span aria-live="polite">
      {page} / {pages}
    </span>
    <Button variant="ghost" size="sm" disabled={page >= pages} onClick={() => onPage(page + 1)}>
      下一页
    </Button>
  </nav>
)
