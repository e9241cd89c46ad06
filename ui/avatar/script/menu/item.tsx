import type { ReactNode } from 'react'
import { classes } from '#ui/kit/parts/index.ts'
import type { OpenMenu, ScriptEditor } from '../model/editor.ts'

export type MenuProps = { menu: OpenMenu; editor: ScriptEditor; speechProfile: string }

type ItemProps = { onPress(): void; danger?: boolean; children: ReactNode }

export const Item = ({ onPress, danger, children }: ItemProps) => (
  <button type="button" role="menuitem" className={classes('row', danger && 'danger')} onClick={onPress}>
    {children}
  </button>
)
