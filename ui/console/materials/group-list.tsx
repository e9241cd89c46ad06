/*
 * Shows a list of groups as a navigation column in which one can be chosen, edited or deleted.
 * Loading, failure and rows are drawn independently, so rows that the list still holds stay usable
 * beside an error and its retry button. Nothing is kept here: choices and row actions go to the
 * parent through callbacks.
 */
import type { Material } from '#common/console/materials.ts'
import { Button, LoadingFace } from '#ui/kit/parts/index.ts'
import type { ListState } from '../shared/lists/use-paged-list.ts'
import { RowMenu } from './row-menu.tsx'

export type GroupListProps = {
  name: string
  list: ListState<Material>
  /**
   * Compared with the id of each group; where they differ the marker is undefined, which leaves
   * the attribute out altogether.
   */
  chosen: string
  onChoose(id: string): void
  onEdit(row: Material): void
  onDelete(row: Material): void
}

export const GroupList = ({ name, list, chosen, onChoose, onEdit, onDelete }: GroupListProps) => (
  <nav className="material-groups" aria-label={name}>
    <h2>{name}</h2>
    {list.loading && <LoadingFace />}
    {list.failure && (
      <p className="small trouble" role="alert">
        {list.failure}
        <Button variant="link" className="small" onClick={list.retry}>
          重试
        </Button>
      </p>
    )}
    <ul>
      {list.rows.map(group => (
        <li key={group.id} className="beside">
          <button
            type="button"
            className="row"
            aria-current={group.id === chosen || undefined}
            title={group.name}
            onClick={() => onChoose(group.id)}
          >
            <span className="cut">{group.name}</span>
          </button>
          <RowMenu row={group} onEdit={onEdit} onDelete={onDelete} />
        </li>
      ))}
    </ul>
  </nav>
)
