/*
 * Lays out the knowledge spaces as cards behind a card that creates one, and owns the dialogs
 * those cards ask for. A card only reports what was pressed; SpaceGrid binds the space to each
 * callback and keeps it in dialog or deleting. These two states decide which dialog is open, and
 * closing one means setting its state back to null. Opening a space is left to the parent through
 * onOpen.
 */
import { Ellipsis, Plus } from 'lucide-react'
import { useState } from 'react'
import type { AiStaff } from '#common/staff/records.ts'
import { useRowInQuestion } from '#ui/console/shared/lists/use-paged-list.ts'
import { useRecordCatalog } from '#ui/console/shared/requests/catalog.ts'
import { useRecordWrites } from '#ui/console/shared/requests/use-record-writes.ts'
import { formatLocalDateTime } from '#ui/kit/dates.ts'
import { Button, ConfirmDialog, Menu, MenuContent, MenuItem, MenuTrigger, useLastShown } from '#ui/kit/parts/index.ts'
import { SpaceNameDialog } from './space-name-dialog.tsx'
import { SpaceStaffDialog, StaffInitial } from './space-staff-dialog.tsx'
import { type KnowledgeSpace, staffOfSpace } from './spaces.ts'

/**
 * While spaces is undefined, the grid is marked busy and shows just the card for creating; an
 * empty array shows the same card without the busy mark.
 */
type SpaceGridProps = { spaces: readonly KnowledgeSpace[] | undefined; onOpen(space: KnowledgeSpace): void }

/**
 * A null space occurs with 'name' alone and means creating; 'staff' comes with the space of the
 * pressed card.
 */
type Dialog = { about: 'name' | 'staff'; space: KnowledgeSpace | null }

/** All knowledge spaces with their actions. */
export function SpaceGrid({ spaces, onOpen }: SpaceGridProps) {
  // Falls back to an empty list, so the cards appear before the staff are there and show no
  // initials until then.
  const staff = useRecordCatalog<AiStaff>('staff').data?.items ?? []
  const writes = useRecordWrites({ rule: 'standard', deleted: '删除成功' })
  // One state serves both dialogs, so at most one of them is open.
  const [dialog, setDialog] = useState<Dialog | null>(null)
  const [deleting, setDeleting] = useRowInQuestion(spaces ?? [])
  // Keeps the last space while the dialog fades out.
  const space = useLastShown(dialog)?.space ?? null
  // Clears the dialog state alone: space still holds the last one, so SpaceStaffDialog stays
  // mounted with open set to false.
  const close = () => setDialog(null)
  const isOpen = (about: Dialog['about']) => dialog?.about === about

  return (
    <>
      <div className="space-grid scrolls" aria-busy={!spaces || undefined}>
        <CreateSpaceCard onCreate={() => setDialog({ about: 'name', space: null })} />
        {spaces?.map(each => (
          <KnowledgeSpaceCard
            key={each.id}
            space={each}
            staff={staffOfSpace(staff, each)}
            onOpen={() => onOpen(each)}
            onRename={() => setDialog({ about: 'name', space: each })}
            onStaff={() => setDialog({ about: 'staff', space: each })}
            onDelete={() => setDeleting(each)}
          />
        ))}
      </div>
      <SpaceNameDialog open={isOpen('name')} space={space} onClose={close} />
      {space && <SpaceStaffDialog open={isOpen('staff')} space={space} onClose={close} />}
      <ConfirmDialog
        open={deleting !== null}
        title="确认删除"
        text={`您确定要删除"${deleting?.name}"知识库吗？此操作无法撤销。`}
        confirmLabel="确认删除"
        destructive
        busy={writes.busy}
        onCancel={() => setDeleting(null)}
        onConfirm={async () => {
          // Closes after a successful removal only; otherwise the question stays for another try
          // or for cancelling.
          if (deleting && (await writes.remove('knowledge_space', deleting))) setDeleting(null)
        }}
      />
    </>
  )
}

/**
 * detail counts the clicks: 1 for a single click and 0 for the keyboard both pass, 2 for the
 * second press doesn't.
 */
export const CreateSpaceCard = ({ onCreate }: { onCreate(): void }) => (
  // Ignores the second click of a double click: one on "back" would otherwise end here and create a space.
  <button type="button" className="space-card new" onClick={({ detail }) => detail < 2 && onCreate()}>
    <Plus className="icon" />
    <b>创建知识库</b>
    <span className="small quiet">导入您自己的业务知识</span>
  </button>
)

type KnowledgeSpaceCardProps = {
  space: KnowledgeSpace
  /** The staff who use this space. */
  staff: readonly AiStaff[]
  onOpen(): void
  onRename(): void
  onStaff(): void
  onDelete(): void
}

/** React events bubble from the menu's portal to the card, so clicks in the menu must not open the space. */
const isOfMenu = (target: EventTarget) => target instanceof Element && target.closest('.menu, [aria-haspopup]') !== null

/**
 * The button in the heading has no handler of its own: its click, also from the keyboard, bubbles
 * to the article, which calls onOpen. A second handler on the button would open the space twice.
 */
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
