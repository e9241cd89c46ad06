/*
 * Presents the outcome of a copy check: a verdict with its counts, the two versions side by side,
 * and the reasons for each finding. Both columns are drawn from the same `segments`, each taking
 * its own side of every piece. Nothing is changed here; applying and closing are left to the
 * caller, which shows the dialog by passing a report and hides it by passing `undefined`.
 */
import { ShieldAlert, ShieldCheck } from 'lucide-react'
import {
  Button,
  classes,
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  focusWhole,
  useLastShown,
} from '#ui/kit/parts/index.ts'
import type { LegalCheckReport } from './legal-check.ts'

/**
 * `onApply` passes nothing back: the caller must still hold the report, and the token that belongs
 * to it.
 */
type Props = { report: LegalCheckReport | undefined; onClose(): void; onApply(): void }

/** The checked copy beside the reviewed one, and why each wording was replaced. */
export function LegalCheckDialog({ report, onClose, onApply }: Props) {
  // The content is drawn from the last report while `open` follows the present one, so the words
  // stay in place as the dialog closes.
  const shown = useLastShown(report)
  // Only the time before the first report ends here; later there is a last one to show.
  if (!shown) return null
  const { issues, segments, change_count: changes } = shown
  // The verdict rests on the issues alone, not on `change_count`. The two are separate fields of
  // the report and needn't agree: 2 issues with 3 changes show as 2 and 3.
  const isRisky = issues.length > 0
  return (
    <Dialog open={report !== undefined} onOpenChange={onClose}>
      <DialogContent className="legal-check" aria-describedby={undefined} onOpenAutoFocus={focusWhole}>
        <DialogHeader>
          <DialogTitle>AI法务检查结果</DialogTitle>
        </DialogHeader>
        <div className="summary">
          <b className={classes('verdict', isRisky && 'risky')}>
            {isRisky ? <ShieldAlert className="icon" /> : <ShieldCheck className="icon" />}
            {isRisky ? '存在风险' : '未发现明显风险'}
          </b>
          <span>违规数量 {issues.length}</span>
          <span>已替换 {changes}</span>
          <p className="small quiet push">
            <del>原始文案删除</del> · <ins>审查文案新增</ins> · 共标出 {changes} 处改动
          </p>
        </div>
        <div className="both">
          <Column name="原始文案" segments={segments} side="original" />
          <Column name="审查后的文案" segments={segments} side="replacement" />
        </div>
        <h3>违规内容（{issues.length} 项）</h3>
        <DialogBody className="issues">
          {!isRisky && <p className="quiet">文案保持不变。</p>}
          {issues.map(({ risk, original, reason, replacement }, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a report never changes, and a wording may stand twice in it
            <article key={at}>
              <span className="badge danger">存在风险 · {risk}</span>
              <p>
                违禁词：<b>{original}</b>
              </p>
              <p className="quiet">原因：{reason}</p>
              <p>
                建议替换：<b>{replacement}</b>
              </p>
            </article>
          ))}
        </DialogBody>
        <DialogFooter>
          <Button variant="outline" onClick={onClose}>
            关闭
          </Button>
          <Button onClick={onApply}>应用审查后的文案</Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

/**
 * `side` doubles as the name of the field that is read from every piece, so its values must match
 * the keys of a segment.
 */
type ColumnProps = Pick<LegalCheckReport, 'segments'> & { name: string; side: 'original' | 'replacement' }

/**
 * Joins the pieces with nothing between them, so spaces and line breaks must be part of the
 * pieces. With a changed piece "best"/"good" followed by an unchanged " tea", the original side
 * reads "best tea" with "best" in `del`, and the other reads "good tea" with "good" in `ins`.
 */
function Column({ name, segments, side }: ColumnProps) {
  // Needs its capital: JSX would take a lower-case name for a literal tag.
  const Mark = side === 'original' ? 'del' : 'ins'
  return (
    <div>
      <h3>{name}</h3>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a long copy scrolls by the keyboard, too. */}
      <section aria-label={name} tabIndex={0}>
        {/* biome-ignore lint/suspicious/noArrayIndexKey: pieces have nothing but their order */}
        {segments.map((piece, at) => (piece.changed ? <Mark key={at}>{piece[side]}</Mark> : piece[side]))}
      </section>
    </div>
  )
}
