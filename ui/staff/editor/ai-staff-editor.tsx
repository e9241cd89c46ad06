/*
 * Edits one staff member through six sections that share a single draft held by useStaffEditor,
 * where sections get the data and report edits through change. The place state says which section
 * is shown and which skill is opened. Moves made by the user go through navigate from the editor
 * guard, which may hold back the move while changes are unsaved, whereas a jump to unfinished
 * input goes straight there. The preview saves first, because its dialog gets the record and not
 * the draft. Saved versions leave through onSaved, and the parent hands them back as the record
 * prop.
 */
import { useQuery } from '@tanstack/react-query'
import { ArrowLeft, Pencil } from 'lucide-react'
import { type ReactNode, useRef, useState } from 'react'
import type { AiStaff } from '#common/staff/records.ts'
import type { StaffSkillId } from '#common/staff/skills.ts'
import type { SmartTask } from '#common/staff/tasks.ts'
import { useEditorGuard } from '#ui/console/shared/editors/editor-guard.tsx'
import { consoleKey } from '#ui/console/shared/requests/catalog.ts'
import { customerRequest } from '#ui/console/shared/requests/request.ts'
import { StaffPortrait } from '#ui/kit/drawings/index.ts'
import { Button, Checkbox, PageHead, Tool } from '#ui/kit/parts/index.ts'
import { StaffPreviewDialog } from '../preview/index.tsx'
import { mayReceive, type Unfinished } from '../shared/blanks.ts'
import { catalogueOf, useCatalogue } from '../shared/form.tsx'
import { StaffSkillsCanvas } from '../skills/index.tsx'
import { StaffTaskTab } from '../tasks/staff-task-tab.tsx'
import { STAFF_EDITOR_SECTIONS, STAFF_TOUR_STEPS, type StaffEditorSection } from './places.ts'
import { StaffEditorTour } from './staff-editor-tour.tsx'
import { StaffInfoDialog } from './staff-info-dialog.tsx'
import { StaffKnowledgeSection } from './staff-knowledge-section.tsx'
import { StaffPauseSection } from './staff-pause-section.tsx'
import { StaffPersonaSection } from './staff-persona-section.tsx'
import { StaffScopeSection } from './staff-scope-section.tsx'
import { useStaffEditor } from './use-staff-editor.ts'
import './staff-editor.css'

/** `guide` starts the tour. `blank` selects the placeholder that a template left in the greeting. */
export type EditorStart = 'guide' | 'blank'

type AiStaffEditorProps = {
  /** As stored. */
  record: AiStaff
  start?: EditorStart
  onClose(): void
  /** Called with every newer version of the record. */
  onSaved(record: AiStaff): void
  onEditPublic(task: SmartTask): void
}

/** What the editor shows: a section and, in "技能矩阵", the skill whose panel opens. */
type EditorPlace = { section: StaffEditorSection; skill?: StaffSkillId }

/**
 * With retry off, a failed request counts as an error at once instead of being repeated first.
 */
const useCustomerFields = () =>
  catalogueOf(
    useQuery({
      queryKey: consoleKey('records', 'staff-field-catalog'),
      queryFn: () => customerRequest('GET', '/staff-field-catalog'),
      retry: false,
    }),
  )

/**
 * The selector's ending match finds both role="dialog" and role="alertdialog". Elements whose
 * data-state is closed are left out, as a dialog may stay in the page for a moment while it
 * closes. The copy into an array gives callers every and includes, which a NodeList lacks.
 */
const openDialogs = () => [...document.querySelectorAll('[role$="dialog"]:not([data-state="closed"])')]

/** The editor of a staff member. All sections change one draft, which is saved as a whole. */
export function AiStaffEditor({ record, start, onClose, onSaved, onEditPublic }: AiStaffEditorProps) {
  const root = useRef<HTMLElement>(null)
  const { navigate } = useEditorGuard()
  const [place, setPlace] = useState<EditorPlace>({ section: 'AI人设' })
  const { section } = place
  // seek can be passed before its place in the code because function declarations are hoisted.
  // Each render passes a new seek that knows the section shown in that render.
  const editor = useStaffEditor({ record, onSaved, seek })
  const { data, change, name, dirty, saving, save } = editor
  const spaces = useCatalogue('knowledge_space')
  const channels = useCatalogue('channel')
  const customerFields = useCustomerFields()
  // Null means that no tour runs. Step 0 is a real step, so test against null and not for
  // truthiness.
  const [tourStep, setTourStep] = useState<number | null>(start === 'guide' ? 0 : null)
  const [selectsBlank, setSelectsBlank] = useState(start === 'blank')
  // One state for both dialogs, so opening one replaces the other.
  const [dialog, setDialog] = useState<'info' | 'preview' | null>(null)

  function moveTour(step: number) {
    // Ends the tour if the user decides to stay with unsaved changes.
    setTourStep(null)
    // The callback runs only if the guard lets the user go on, so the place and the step change
    // together or not at all.
    navigate(() => {
      // An index outside the steps keeps the current place.
      setPlace(STAFF_TOUR_STEPS[step] ?? place)
      setTourStep(step)
    })
  }
  // Leads to unfinished input, preferring the section on screen so that the user isn't moved
  // without need. With "工作范围" shown and gaps in "学习资料" and "工作范围", it stays in "工作范围"; with "AI人设"
  // shown, it goes to "学习资料", the first in the list. An empty list changes nothing.
  function seek(missing: readonly Unfinished[]) {
    const next = missing.find(each => each.section === section) ?? missing[0]
    if (next) setPlace(next)
  }
  // Switching off is accepted at once, while switching on needs the consent of mayReceive, which
  // also gets a way to lead the user to the blank. Either way only the draft changes, and the
  // switch counts after the next save.
  function receive(enabled: boolean) {
    const select = () => {
      setPlace({ section: 'AI人设' })
      setSelectsBlank(true)
    }
    // No section is left when the persona is already shown, so the guard is asked only when coming
    // from another one.
    const seekBlank = () => (section === 'AI人设' ? select() : navigate(select))
    if (!enabled || mayReceive(data, seekBlank)) change('enabled', enabled)
  }
  // Compares the dialogs open before the save with those open after it. If none was open and the
  // user opens the info dialog while saving, that dialog isn't in the earlier list and the preview
  // stays away. The snapshot must be taken before the await, and a failed save ends the check
  // early.
  async function preview() {
    const before = openDialogs()
    // The preview would close a dialog that was opened during the save, with what is typed in it.
    if ((await save()) && openDialogs().every(dialog => before.includes(dialog))) setDialog('preview')
  }

  /** The tasks are saved at once, so their section has the button only while something else is unsaved. */
  const isTasks = section === '智能任务'
  // One button for two spots: the header above a section or, for the tasks, inside their tab. A
  // name of only spaces blocks saving.
  const saveButton = (
    <Button className={isTasks ? undefined : 'push'} busy={saving} disabled={!name.trim()} onClick={() => void save()}>
      {saving ? '保存中…' : '保存'}
    </Button>
  )
  const form = { data, change }
  // The Record type demands an entry for each section name. Only the chosen entry is mounted, so
  // local state of a section, such as a half-typed keyword, is gone after switching, while the
  // draft lives on in the editor.
  const sections: Record<StaffEditorSection, ReactNode> = {
    AI人设: (
      <StaffPersonaSection {...form} selectsBlank={selectsBlank} onBlankSelected={() => setSelectsBlank(false)} />
    ),
    技能矩阵: (
      <StaffSkillsCanvas {...form} spaces={spaces} channels={channels} customerFields={customerFields} place={place} />
    ),
    智能任务: (
      <StaffTaskTab
        staff={editor.record}
        saveButton={dirty && saveButton}
        onStaffSaved={editor.merge}
        onEditPublic={onEditPublic}
      />
    ),
    学习资料: <StaffKnowledgeSection {...form} spaces={spaces} />,
    工作范围: <StaffScopeSection {...form} channels={channels} />,
    暂停接待: <StaffPauseSection {...form} />,
  }

  // The key on the scroll container makes a new element for each section, so a section doesn't
  // inherit the scroll position of the one before.
  return (
    <section ref={root} className="staff-editor" aria-label={name}>
      <PageHead
        lead={
          <>
            <Tool label="返回员工列表" onClick={() => navigate(onClose)}>
              <ArrowLeft className="icon" />
            </Tool>
            <StaffPortrait id={record.id} />
          </>
        }
        title={name}
        description={
          <>
            {data.remark && <span title={data.remark}>{data.remark}</span>}
            <span>
              {data.hours === 'all' ? '全天接待' : '按时段接待'} · {data.knowledge_ids.length} 个业务知识空间
            </span>
          </>
        }
        actions={
          <>
            <Checkbox role="switch" label="接待" checked={data.enabled} onChange={receive} />
            <Button variant="ghost" disabled={saving} onClick={() => moveTour(0)}>
              新手引导
            </Button>
            <Button variant="outline" data-guide="preview" disabled={saving} onClick={preview}>
              预览
            </Button>
          </>
        }
      >
        <Tool label="编辑 AI 信息" onClick={() => setDialog('info')}>
          <Pencil className="icon" />
        </Tool>
      </PageHead>

      <div className="staff-sections">
        <nav aria-label="员工设置">
          {STAFF_EDITOR_SECTIONS.map(each => (
            <button
              key={each}
              type="button"
              className="row"
              aria-current={each === section || undefined}
              onClick={() => navigate(() => setPlace({ section: each }))}
            >
              {each}
            </button>
          ))}
        </nav>
        <div className="staff-section">
          {!isTasks && (
            <header className="beside">
              <h2>{section}</h2>
              {saveButton}
            </header>
          )}
          <div key={section} className="staff-scroll">
            {sections[section]}
          </div>
        </div>
      </div>

      <StaffInfoDialog
        open={dialog === 'info'}
        record={editor.record}
        onClose={() => setDialog(null)}
        onSaved={editor.merge}
      />
      <StaffPreviewDialog open={dialog === 'preview'} record={record} onClose={() => setDialog(null)} />
      {tourStep !== null && (
        <StaffEditorTour root={root} step={tourStep} move={moveTour} close={() => setTourStep(null)} />
      )}
    </section>
  )
}
