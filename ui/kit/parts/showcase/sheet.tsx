/*
 * Frames children as a titled section, with an extra class when wide.
 */
import type { ReactNode } from 'react'

export const Sheet = ({ title, wide, children }: { title: string; wide?: boolean; children: ReactNode }) => (
  <section className={wide ? 'sheet wide' : 'sheet'}>
    <h2>{title}</h2>
    {children}
  </section>
)
