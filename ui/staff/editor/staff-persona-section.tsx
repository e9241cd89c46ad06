/*
 * Edits how the AI presents itself: the greeting, two Markdown texts with rules, the pace of
 * answers, and the checks on replies. Most fields write to the form's draft at once through
 * change. Two dialogs sit beside them: one sends a chosen text back as an insertion for the rules
 * field, the other edits a copy of the checks and returns it whole. Both the inline replacements
 * and that second dialog share the one object response_checks, so each of them has to carry along
 * the other's keys.
 */
import { useEffect, useRef, useState } from 'react'
import type { StaffResponseChecks } from '#common/staff/records.ts'
import {
  Button,
  Checkbox,
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogTitle,
  Field,
  Input,
  NumberInput,
  ScrollTabs,
  Table,
  Textarea,
  useLastShown,
} from '#ui/kit/parts/index.ts'
import { blankIn } from '../shared/blanks.ts'
import type { StaffForm } from '../shared/form.tsx'
import { type Insertion, MarkdownLiteField } from '../shared/markdown/markdown-lite-editor.tsx'
import { PERSONA_TABS } from './places.ts'

/**
 * Form field, label and largest number of seconds. The limit feeds both the hint and the input, so
 * they can't drift apart.
 */
const paces = [
  ['aggregation_seconds', '消息聚合间隔', 10],
  ['reply_delay_seconds', '延迟回复间隔', 60],
] as const

/**
 * The first item is a prefix for two keys of the checks: 'wechat' leads to wechat_enabled and
 * wechat_replacement.
 */
const replacements = [
  ['wechat', '微信'],
  ['phone', '电话/手机号'],
] as const

type StaffPersonaSectionProps = StaffForm & {
  /** The greeting contains a template's placeholder, which is to be selected. */
  selectsBlank: boolean
  /**
   * Called once the selection is set. The effect runs only when selectsBlank changes, so the
   * parent has to turn it off here before it can ask for another selection.
   */
  onBlankSelected(): void
}

/** The section "AI人设": greeting, rules for answers, pace, and checks. */
export function StaffPersonaSection({ data, change, selectsBlank, onBlankSelected }: StaffPersonaSectionProps) {
  // Gives the effect below direct access to the text area, as a selection can't be set through
  // props.
  const opening = useRef<HTMLTextAreaElement>(null)
  // Selects the placeholder, so that typing replaces it.
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each time that it is sought
  useEffect(() => {
    // The effect also runs on mounting and when the flag is turned off again. Neither may take the
    // focus without a request.
    if (!selectsBlank) return
    const blank = blankIn(data.opening)
    // The first occurrence counts. For a placeholder of 4 characters that starts at index 3, the
    // selection runs from 3 to 7.
    const at = data.opening.indexOf(blank)
    // Setting a selection doesn't move the focus, so without this line typing would go elsewhere
    // instead of replacing the placeholder.
    opening.current?.focus()
    opening.current?.setSelectionRange(at, at + blank.length)
    onBlankSelected()
  }, [selectsBlank])
  // The text to insert with a sequence number, counted up from 1. Inserting the same text twice
  // thus gives two distinct values, { sequence: 1 } and then { sequence: 2 }.
  const [insertion, setInsertion] = useState<Insertion>()
  // Which table the insert dialog shows, or null while it is closed.
  const [inserting, setInserting] = useState<InsertKind | null>(null)
  const [checking, setChecking] = useState(false)
  // Data without checks counts as all of them off: the boxes test for === true, and missing texts
  // are shown as empty. The first edit then stores a real object.
  const checks = data.response_checks ?? {}

  return (
    <ScrollTabs label="AI人设" tabs={PERSONA_TABS}>
      <section data-tab="opening" data-guide="opening" className="stack">
        <h3>开场白</h3>
        <Textarea
          ref={opening}
          aria-label="开场白"
          rows={4}
          placeholder="请输入开场白内容"
          value={data.opening}
          onChange={event => change('opening', event.target.value)}
        />
      </section>

      <section data-tab="answer_rules" className="stack">
        <h3>话术约束</h3>
        <MarkdownLiteField
          label="话术约束"
          value={data.answer_rules}
          onChange={value => change('answer_rules', value)}
          insertion={insertion}
          footer={
            <p className="beside small quiet">
              不知道怎么填？
              <Button variant="link" className="small" onClick={() => setInserting('examples')}>
                查看示例
              </Button>
              <Button variant="link" className="small" onClick={() => setInserting('variables')}>
                变量说明
              </Button>
            </p>
          }
        />
      </section>

      <section data-tab="reply_rules" className="stack">
        <h3>字数排版</h3>
        <MarkdownLiteField label="字数排版" value={data.reply_rules} onChange={value => change('reply_rules', value)} />
      </section>

      <section data-tab="pace" className="stack">
        <header>
          <h3>接待节奏</h3>
          <p className="quiet">控制 AI 接收与发送消息的时间参数</p>
        </header>
        <div className="staff-pair">
          {paces.map(([key, label, most]) => (
            <Field key={key} label={label} hint={`范围：0-${most}秒`}>
              <NumberInput value={data[key]} min={0} max={most} empty={0} onChange={value => change(key, value)} />
            </Field>
          ))}
        </div>
      </section>

      <section data-tab="checks" className="stack">
        <header>
          <h3>回复内容检查</h3>
          <p className="quiet">AI 员工回复之前检查包含相关语义的内容，替换为指定表述</p>
        </header>
        {replacements.map(([kind, label]) => (
          <div key={kind} className="staff-replacement">
            <Checkbox
              label={`${label}替换`}
              checked={checks[`${kind}_enabled`] === true}
              onChange={checked => change('response_checks', { ...checks, [`${kind}_enabled`]: checked })}
            />
            <span className="quiet">当需要回复 {label} 时，替换为</span>
            <Input
              aria-label={`${label}替代表述`}
              maxLength={500}
              value={checks[`${kind}_replacement`] ?? ''}
              onChange={event => change('response_checks', { ...checks, [`${kind}_replacement`]: event.target.value })}
            />
          </div>
        ))}
        <h3>高级设置</h3>
        <div className="beside">
          <Button variant="outline" onClick={() => setChecking(true)}>
            场景和知识库检查
          </Button>
          <p className="small quiet">配置回复检查会使 AI 回复时间变长，请确保接受这种情况</p>
        </div>
      </section>

      <InsertDialog
        kind={inserting}
        onClose={() => setInserting(null)}
        onInsert={text => setInsertion(last => ({ sequence: (last?.sequence ?? 0) + 1, text }))}
      />
      <ChecksDialog
        open={checking}
        checks={checks}
        onClose={() => setChecking(false)}
        onSave={next => change('response_checks', next)}
      />
    </ScrollTabs>
  )
}

/**
 * The contents of the insert dialog by kind. Each row has two cells, and its first cell is also
 * the React key, so it must be unique within the table. The field inserted is the index of the
 * cell that goes into the text: the full sentence for examples, but the expression itself for
 * variables.
 */
const kinds = {
  examples: {
    title: '示例',
    column: '内容',
    rows: [
      ['禁止报价/折扣', '禁止主动报价、给出折扣、做免费承诺。'],
      ['不编造名字', '禁止编造名字、机构名、合作方等虚构信息。'],
      ['不发链接/二维码', '不发链接、不发二维码（除特定卡片外）。'],
      ['不评价竞品', '不评价竞品、不发表行业争议性言论。'],
    ],
    /** The column that is inserted into the text. */
    inserted: 1,
  },
  variables: {
    title: '变量说明',
    column: '说明',
    rows: [['secondary_goals.status=true', '表示要收集的顾客名片字段已收集到']],
    inserted: 0,
  },
} as const
/**
 * Derived from the table, so a new kind there is accepted as a prop without further changes.
 */
export type InsertKind = keyof typeof kinds

/**
 * A single prop both opens the dialog and selects its table, so there can't be an open dialog
 * without contents.
 */
export type InsertDialogProps = { kind: InsertKind | null; onClose(): void; onInsert(text: string): void }

/** Examples and variables that can be inserted into the rules. */
export function InsertDialog({ kind, onClose, onInsert }: InsertDialogProps) {
  // The contents are worked out even when kind is null, so a table is needed before the first
  // opening as well. The fallback 'examples' provides it.
  const { title, column, rows, inserted } = kinds[useLastShown(kind) ?? 'examples']
  // Carries the news of an insertion from the click to the later event that would move the focus.
  // It is a ref because nothing on the screen depends on it.
  const isInserted = useRef(false)
  return (
    <Dialog open={kind !== null} onOpenChange={open => !open && onClose()}>
      <DialogContent
        aria-describedby={undefined}
        onCloseAutoFocus={event => {
          // Leaves the focus in the text, behind the insertion.
          if (isInserted.current) event.preventDefault()
          // The component stays mounted between openings. Without the reset, closing the dialog
          // the next time without an insertion would suppress the usual return of the focus, too.
          isInserted.current = false
        }}
      >
        <DialogTitle>{title}</DialogTitle>
        <Table>
          <thead>
            <tr>
              {['标题', column, '操作'].map(name => (
                <th key={name} scope="col">
                  {name}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {rows.map(row => (
              <tr key={row[0]}>
                <td>{row[0]}</td>
                <td>{row[1]}</td>
                <td>
                  <Button
                    variant="link"
                    onClick={() => {
                      // Set before onClose, so that the handler for the focus finds it when the
                      // dialog goes away.
                      isInserted.current = true
                      // For the first example this passes '禁止主动报价、给出折扣、做免费承诺。', while the
                      // variables table passes 'secondary_goals.status=true'.
                      onInsert(row[inserted])
                      onClose()
                    }}
                  >
                    插入
                  </Button>
                </td>
              </tr>
            ))}
          </tbody>
        </Table>
      </DialogContent>
    </Dialog>
  )
}

/**
 * The function onSave takes the complete checks, not only the changed ones, because the section
 * stores them in place of the old object.
 */
type FormProps = { checks: StaffResponseChecks; onClose(): void; onSave(checks: StaffResponseChecks): void }

/**
 * One entry for each section of the dialog. The field enabled names the switch's key in the
 * checks. Each of the texts lists a key, the visible heading and the field's label. Heading and
 * label are separate because '兜底策略' appears in both sections, and the labels tell the two fields
 * apart.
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

/** The checks that make answers slower. Changes apply only after "确定". */
const ChecksDialog = ({ open, ...rest }: FormProps & { open: boolean }) => (
  <Dialog open={open} onOpenChange={next => !next && rest.onClose()}>
    <DialogContent className="staff-checks" aria-describedby={undefined}>
      <DialogTitle>场景和知识库检查</DialogTitle>
      <ChecksForm {...rest} />
    </DialogContent>
  </Dialog>
)

/**
 * Owns the draft, inside the dialog's content. In ChecksDialog, which stays mounted while closed,
 * a cancelled draft would survive until the next opening.
 */
function ChecksForm({ checks, onClose, onSave }: FormProps) {
  // Starts from all the checks, including the replacements for WeChat and phone that aren't shown
  // here. They have to be in the draft, or saving would delete them. Later changes of the prop
  // aren't taken over.
  const [draft, setDraft] = useState(checks)
  // Builds on the current draft rather than the rendered one, so two changes before the next
  // render are both kept. Turning on the scene check merges { scene_enabled: true } and leaves its
  // texts as they are.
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
            // The only way from the draft to the form. Cancelling calls just onClose, so the edits
            // are dropped.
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
