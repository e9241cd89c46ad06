/*
 * Lets the user pick note cards from the chosen account's catalog and lists the picked ones by
 * name below. The options join the catalog with picked cards it doesn't contain, and the choice
 * itself is held by the parent.
 */
import { CardCatalogNotice, useCardCatalog } from '#ui/console/shared/card-catalog.tsx'
import { ChecklistPicker } from '#ui/kit/parts/index.ts'
import type { ReferenceKnowledge } from './reference.ts'

const MOST_CARDS = 20

type NoteCardFieldProps = {
  channelId: string
  value: readonly string[]
  /** What the chosen cards were called when the reference was read. */
  known: ReferenceKnowledge['data']['cards']
  disabled: boolean
  onChange(ids: string[]): void
}

/** Picks note cards of an account, and names those that are chosen. */
export function NoteCardField({ channelId, value, known = [], disabled, onChange }: NoteCardFieldProps) {
  const catalog = useCardCatalog({
    path: '/task-note-catalog',
    group: 'task-note-catalog',
    type: 'note_card',
    oneType: true,
    channelId,
  })
  const { data } = catalog
  // Empty while nothing is loaded and when the service isn't configured. The picked ids then all
  // count as ended, so they stay visible and can be removed.
  const cards = (data?.configured !== false && data?.items) || []
  const isThere = !channelId || (data && data.configured !== false)
  // The catalog comes before `known`, so a current name wins over the stored one; the fixed text
  // is for an id found in neither.
  const nameOf = (id: string) => [...cards, ...known].find(card => card.id === id)?.name ?? '笔记卡片（请核对授权）'
  // What has ended on the account can still be taken out.
  const ended = value.filter(id => !cards.some(card => card.id === id)).map(id => ({ id, name: nameOf(id) }))
  return (
    <>
      <ChecklistPicker
        key={channelId}
        label="请选择笔记卡片"
        placeholder="请选择笔记卡片"
        summary={`已选择 ${value.length} 条笔记卡片`}
        searchLabel="搜索笔记卡片"
        searchHint="搜索..."
        empty="没有找到选项"
        notice={
          !isThere && (
            <CardCatalogNotice catalog={catalog} loading="正在读取笔记卡片…" unconfigured="该账号的卡片服务尚未配置" />
          )
        }
        options={[...cards, ...ended]}
        most={MOST_CARDS}
        value={value}
        disabled={disabled}
        onChange={onChange}
      />
      {value.length > 0 && (
        <ul className="chosen-cards">
          {value.map(id => (
            <li key={id} className="small quiet">
              {nameOf(id)}
            </li>
          ))}
        </ul>
      )}
    </>
  )
}
