/*
 * Offers editing and deleting for one row, in a menu behind an ellipsis button.
 */
import { Ellipsis } from 'lucide-react'
import type { Material } from '#common/console/materials.ts'
import { Button, Menu, MenuContent, MenuItem, MenuTrigger } from '#ui/kit/parts/index.ts'

/**
 * The menu only hands the row back. Asking before a deletion is up to the owner of onDelete, as
 * MaterialsPage does.
 */
export type RowMenuProps = { row: Material; onEdit(row: Material): void; onDelete(row: Material): void }

export const RowMenu = ({ row, onEdit, onDelete }: RowMenuProps) => (
  <Menu>
    <MenuTrigger asChild>
      <Button variant="ghost" size="icon" aria-label={`${row.name}操作`}>
        <Ellipsis className="icon" />
      </Button>
    </MenuTrigger>
    <MenuContent align="end">
      <MenuItem onSelect={() => onEdit(row)}>编辑</MenuItem>
      <MenuItem destructive onSelect={() => onDelete(row)}>
        删除
      </MenuItem>
    </MenuContent>
  </Menu>
)
