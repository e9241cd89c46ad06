/*
 * Draws a reference picture as a tile with three actions: a click inserts its number into the
 * text, a tool removes it, and a select changes its role. The tile changes nothing itself but
 * reports to its parent, by number for inserting and by id for the other two.
 */
import { X } from 'lucide-react'
import { memo } from 'react'
import { type MaterialRole, materialRoleLabels } from '#common/creation/models.ts'
import { useFreshUrl } from '#ui/creation/media/use-fresh-url.ts'
import type { Material } from '#ui/creation/model/form/form.ts'
import { LazyPicture, NativeSelect, Tool } from '#ui/kit/parts/index.ts'

type PictureTileProps = {
  picture: Material
  /** By which prompts name it. */
  number: number
  /**
   * The current role may be missing from this list, for instance after a change of model; the
   * select then shows it as an extra option marked as needing adjustment.
   */
  allowed: readonly MaterialRole[]
  onInsert(number: number): void
  onRole(id: string, role: MaterialRole): void
  onRemove(id: string): void
}

/** One reference picture: what it is for, and the way into the text. */
export const PictureTile = memo(function PictureTile(props: PictureTileProps) {
  const { picture, number, allowed, onInsert, onRole, onRemove } = props
  const { id, name, role } = picture
  // When the image fails to load, `renew` is called. An empty address is passed on as undefined,
  // so that no `src` is set.
  const { url, renew } = useFreshUrl(picture)
  return (
    <li className="picture-tile">
      <button type="button" title={name} onClick={() => onInsert(number)}>
        <LazyPicture src={url || undefined} alt={name} ratio="1" onError={() => void renew()} />
        <span className="badge">@图片{number}</span>
      </button>
      <Tool className="filled" label={`移除参考图 ${number}`} onClick={() => onRemove(id)}>
        <X className="icon" />
      </Tool>
      <NativeSelect
        aria-label={`参考图 ${number} 用途`}
        value={role}
        onChange={event => {
          // Narrows the select's string to a role, and ignores a value that isn't allowed.
          const chosen = allowed.find(each => each === event.target.value)
          if (chosen) onRole(id, chosen)
        }}
      >
        {!allowed.includes(role) && <option value={role}>{materialRoleLabels[role]} · 需调整</option>}
        {allowed.map(each => (
          <option key={each} value={each}>
            {materialRoleLabels[each]}
          </option>
        ))}
      </NativeSelect>
    </li>
  )
})
