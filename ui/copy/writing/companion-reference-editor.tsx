/*
 * Edits a reference text and its instructions and starts a generation from them. Both sheets are
 * controlled: a change goes through `edit` into the workflow state, and the caller has to pass the
 * stored reference back as the prop. The button hands that same prop to
 * `writing.writeFromReference`, so what is sent is what the sheets show. `textBusy` locks both
 * sheets meanwhile.
 */
import { Sparkles } from 'lucide-react'
import type { CompanionReference } from '#ui/creation/model/workflow/copy-records.ts'
import { WorkflowPage } from '#ui/creation/pieces/layout/page.tsx'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { Button, Failure, PageHead, StepFooter } from '#ui/kit/parts/index.ts'
import type { Writing } from './controller.ts'
import { CopySheet } from './copy-sheet.tsx'
import { remakeOf } from './requests.ts'
import { BackToChooser } from './writing-form.tsx'

type Props = { reference: CompanionReference; writing: Writing; error: string }

/** The reference that a topic of the content calendar has brought along, and what is to be made of it. */
export function CompanionReferenceEditor({ reference, writing, error }: Props) {
  const { update, textBusy: busy } = useWorkflow()
  // Builds a complete reference from the prop and the change, so that title, mode and the other
  // sheet's text stay with it.
  const edit = (change: Partial<CompanionReference>) => update({ companionReference: { ...reference, ...change } })
  // Spaces and line breaks alone count as blank. The instructions may be empty.
  const isBlank = !reference.text.trim()
  return (
    <WorkflowPage>
      <PageHead title={remakeOf(reference).name} description={reference.title} />
      <div className="copy-writing">
        <CopySheet
          label="参考原文"
          placeholder="把想参考的文案粘贴到这里"
          value={reference.text}
          disabled={busy}
          working={busy ? '正在创作…' : undefined}
          onChange={text => edit({ text })}
        />
        <CopySheet
          label="创作要求"
          value={reference.instructions}
          disabled={busy}
          onChange={instructions => edit({ instructions })}
        />
      </div>
      {error && <Failure title="还没有拿到文案" cause={error} />}
      <div className="writing-end">
        <BackToChooser />
        <StepFooter reason={isBlank && '请先填写参考原文'}>
          <Button busy={busy} disabled={!busy && isBlank} onClick={() => void writing.writeFromReference(reference)}>
            <Sparkles className="icon" />
            {busy ? '正在创作…' : '开始创作'}
          </Button>
        </StepFooter>
      </div>
    </WorkflowPage>
  )
}
