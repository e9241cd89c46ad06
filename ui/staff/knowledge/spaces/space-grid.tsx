import { useState } from 'react'
import type { AiStaff } from '#common/staff/records.ts'
import { useRowInQuestion } from '#ui/console/shared/lists/use-paged-list.ts'
import { useRecordCatalog } from '#ui/console/shared/requests/catalog.ts'
import { useRecordWrites } from '#ui/console/shared/requests/use-record-writes.ts'
import { ConfirmDialog, useLastShown } from '#ui/kit/parts/index.ts'
import { CreateSpaceCard, KnowledgeSpaceCard } from './space-cards.tsx'
import { SpaceNameDialog } from './space-name-dialog.tsx'
import { SpaceStaffDialog } from './space-staff-dialog.tsx'
import { type KnowledgeSpace, staffOfSpace } from './spaces.ts'

type SpaceGridProps = { spaces: readonly KnowledgeSpace[] | undefined; onOpen(space: KnowledgeSpace): void }

type Dialog = { about: 'name' | 'staff'; space: KnowledgeSpace | null }

/** All knowledge spaces, and what can be done with each. */
export function SpaceGrid({ spaces, onOpen }: SpaceGridProps) {
  const staff = useRecordCatalog<AiStaff>('staff').data?.items ?? []
  const writes = useRecordWrites({ rule: 'standard', deleted: '删除成功' })
  const [dialog, setDialog] = useState<Dialog | null>(null)
  const [deleting, setDeleting] = useRowInQuestion(spaces ?? [])
  // It stays as it is while it fades.
  const space = useLastShown(dialog)?.space ?? null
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
          if (deleting && (await writes.remove('knowledge_space', deleting))) setDeleting(null)
        }}
      />
    </>
  )
}
