import { useRef, useState } from 'react'
import type { AiStaff } from '#common/staff/records.ts'
import type { SmartTask } from '#common/staff/tasks.ts'
import { useConsoleRefresh } from '#ui/console/shared/requests/catalog.ts'
import { AiStaffEditor, type EditorStart } from './editor/ai-staff-editor.tsx'
import { StaffListPage } from './list/index.tsx'
import { AiStaffWizard } from './wizard/index.tsx'

type Place = { at: 'list' } | { at: 'wizard' } | { at: 'editor'; record: AiStaff; start?: EditorStart }

type AiStaffPageProps = {
  /** Opens this task in the library of public tasks. */
  onEditPublic(task: SmartTask): void
}

/** The AI staff screen: the list, the wizard for a new one, or the editor. */
export function AiStaffPage({ onEditPublic }: AiStaffPageProps) {
  const [place, setPlace] = useState<Place>({ at: 'list' })
  const refresh = useConsoleRefresh()
  const toList = () => setPlace({ at: 'list' })
  /**
   * The record from the last save. After a save the list can briefly show an older version, which couldn't be saved
   * again.
   */
  const saved = useRef<AiStaff>(null)
  function open(record: AiStaff, start?: EditorStart) {
    const isOld = saved.current?.id === record.id && saved.current.version > record.version
    setPlace({ at: 'editor', record: (isOld && saved.current) || record, start })
  }

  if (place.at === 'wizard')
    return (
      <AiStaffWizard
        onClose={toList}
        onCreated={(record, startGuide) => {
          open(record, startGuide ? 'guide' : undefined)
          void refresh()
        }}
      />
    )
  if (place.at === 'list')
    return (
      <StaffListPage
        onCreate={() => setPlace({ at: 'wizard' })}
        onSelect={record => open(record)}
        onBlank={record => open(record, 'blank')}
      />
    )
  return (
    <AiStaffEditor
      record={place.record}
      start={place.start}
      onClose={toList}
      onSaved={record => {
        saved.current = record
        // The user may have left the editor while it was saving.
        setPlace(now => (now.at === 'editor' && now.record.id === record.id ? { ...now, record } : now))
        void refresh()
      }}
      onEditPublic={onEditPublic}
    />
  )
}
