import type { ReactNode } from 'react'
import { classes } from '#ui/kit/parts/index.ts'
import type { OpenMenu, ScriptEditor } from '../model/editor.ts'

export type MenuProps = { menu: OpenMenu; editor: ScriptEditor; speechProfile: string }

/** The entry that removes a mark stands last, below the fields, and belongs to the menu all the same. */
export const REMOVE_ITEM = 'remove-annotation'

/** The menu proper: it may hold entries only, so the fields stand beside it. */
export const Items = ({ menu, children }: Pick<MenuProps, 'menu'> & { children: ReactNode }) => (
  <div role="menu" aria-label="文案标注选项" aria-owns={menu.mark && REMOVE_ITEM}>
    {children}
  </div>
)

type ItemProps = { id?: string; onPress(): void; danger?: boolean; children: ReactNode }

export const Item = ({ id, onPress, danger, children }: ItemProps) => (
  <button id={id} type="button" role="menuitem" className={classes('row', danger && 'danger')} onClick={onPress}>
    {children}
  </button>
)
