/*
 * Edits the scene and knowledge checks in a dialog, on a local draft of all response checks. A
 * table describes the switch and the text fields of each check, and the form is drawn from it.
 * Confirming hands the whole draft to onSave and then closes, while cancelling or dismissing only
 * closes.
 */
import { useState } from 'react'
import type { StaffResponseChecks } from '#common/staff/records.ts'
import { Button, Checkbox, Dialog, DialogBody, DialogContent, DialogFooter, DialogTitle } from '#ui/kit/parts/index.ts'
import { MarkdownLiteField } from '../../shared/markdown/markdown-lite-field.tsx'

type FormProps = { checks: StaffResponseChecks; onClose(): void; onSave(checks: StaffResponseChecks): void }

/**
 * The enabled value and the first item of each text are property names of the checks, and as const
 * keeps them literal so that they can index the draft. The third item names the field for
 * assistive technology, since both checks have the same "兜底策略" heading.
 */
const rows = [
  {
    name: '场景检查',
    enabled: 'scene_enabled',
    note: '检查当前回复是否属于以下场景，命中时使用兜底回复策略',
    texts: [
      ['scene_description', '场景描述', '场景描述'],
      ['scene_fallback', '兜底策略', '场景兜底策略'],
    ],
  },
  {
    name: '知识库检查',
    enabled: 'knowledge_enabled',
    note: '当原本要回复的内容（获线话术不检查）不在知识库中时，使用兜底回复策略',
    texts: [['knowledge_fallback', '兜底策略', '知识库兜底策略']],
  },
] as const

/** The slower checks. Nothing counts before "确定". */
export const ChecksDialog = ({ open, ...rest }: FormProps & { open: boolean }) => (
  <Dialog open={open} onOpenChange={next => !next && rest.onClose()}>
    <DialogContent className="staff-checks" aria-describedby={undefined}>
      <DialogTitle>场景和知识库检查</DialogTitle>
      <ChecksForm {...rest} />
    </DialogContent>
  </Dialog>
)

function ChecksForm({ checks, onClose, onSave }: FormProps) {
  // Reads checks only when the form is mounted. A later change of the prop doesn't reach the
  // draft.
  const [draft, setDraft] = useState(checks)
  // Merges into the latest draft, so properties without a field here, such as the phone and WeChat
  // replacements, survive. They must, because the parent replaces the stored checks with what is
  // saved.
  const change = (part: StaffResponseChecks) => setDraft(current => ({ ...current, ...part }))
  return (
    <>
      <DialogBody className="stack">
        {rows.map(({ name, enabled, note, texts }) => (
          <section key={name} className="stack">
            <Checkbox
              role="switch"
              label={<b>{name}</b>}
              checked={draft[enabled] === true}
              onChange={checked => change({ [enabled]: checked })}
            />
            <p className="quiet">{note}</p>
            {texts.map(([key, heading, label]) => (
              <div key={key} className="stack">
                <h3>{heading}</h3>
                <MarkdownLiteField
                  label={label}
                  value={draft[key] ?? ''}
                  onChange={value => change({ [key]: value })}
                />
              </div>
            ))}
          </section>
        ))}
      </DialogBody>
      <DialogFooter>
        <Button variant="outline" onClick={onClose}>
          取消
        </Button>
        <Button
          onClick={() => {
            onSave(draft)
            onClose()
          }}
        >
          确定
        </Button>
      </DialogFooter>
    </>
  )
}
