import { Ellipsis, Plus } from 'lucide-react'
import type { AiStaff } from '#common/staff/records.ts'
import { formatLocalDateTime } from '#ui/kit/dates.ts'
import { Button, Menu, MenuContent, MenuItem, MenuTrigger } from '#ui/kit/parts/index.ts'
import type { KnowledgeSpace } from './spaces.ts'
import { StaffInitial } from './staff-initial.tsx'

export const CreateSpaceCard = ({ onCreate }: { onCreate(): void }) => (
  // Whoever presses the way back twice meets this card with the second press.
  <button type="button" className="space-card new" onClick={({ detail }) => detail < 2 && onCreate()}>
    <Plus className="icon" />
    <b>创建知识库</b>
    <span className="small quiet">导入您自己的业务知识</span>
  </button>
)

type KnowledgeSpaceCardProps = {
  space: KnowledgeSpace
  /** Who answers from it. */
  staff: readonly AiStaff[]
  onOpen(): void
  onRename(): void
  onStaff(): void
  onDelete(): void
}

/** What the menu does is its own; it lies in the card for React also where it is drawn elsewhere. */
const isOfMenu = (target: EventTarget) => target instanceof Element && target.closest('.menu, [aria-haspopup]') !== null

export const KnowledgeSpaceCard = ({ space, staff, ...on }: KnowledgeSpaceCardProps) => (
  // biome-ignore lint/a11y/useKeyWithClickEvents: its name does the same
  <article className="space-card" onClick={event => isOfMenu(event.target) || on.onOpen()}>
    <h2 title={space.name}>
      <button type="button" aria-label={`打开${space.name}`}>
        {space.name}
      </button>
    </h2>
    <p className="small quiet staff">
      关联 AI 员工{' '}
      {staff.map(({ id, name }) => (
        <StaffInitial key={id} name={name} titled />
      ))}
    </p>
    <p className="small quiet">更新时间 {formatLocalDateTime(space.updated_at)}</p>
    <Menu>
      <MenuTrigger asChild>
        <Button variant="ghost" size="icon" aria-label={`${space.name}操作`}>
          <Ellipsis className="icon" />
        </Button>
      </MenuTrigger>
      <MenuContent align="end">
        <MenuItem onSelect={on.onRename}>编辑名称</MenuItem>
        <MenuItem onSelect={on.onStaff}>关联 AI</MenuItem>
        <MenuItem destructive onSelect={on.onDelete}>
          删除
        </MenuItem>
      </MenuContent>
    </Menu>
  </article>
)
