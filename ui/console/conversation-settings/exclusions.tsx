/*
 * Provides the inputs for the exclusion lists: a switch that asks before entries are lost, a
 * virtually scrolled table of phrases, and a short list of expressions. The lists belong to the
 * parent; every change goes up through `onChange` as a new array and comes back as a prop. Single
 * phrases and imported ones take the same path through `addPhrases`, which applies the limits of
 * `withPhrases`. Expressions are passed on as typed and are checked only when the setting is
 * saved.
 */
import { Check, Plus, Trash2, X } from 'lucide-react'
import { useRef, useState } from 'react'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, Checkbox, ConfirmDialog, catchFocus, Input, onEnter, onLeave } from '#ui/kit/parts/index.ts'
import { KeywordImport } from '../shared/keywords.tsx'
import { withPhrases } from './use-setting.ts'

/**
 * Height of a row in pixels. The rows, the spacers and the scroll calculation all use it, so a
 * style that makes rows taller would shift the visible part away from the scroll position.
 */
const ROW = 44
/**
 * Rows rendered at a time. Three of them lie above the visible part, which leaves 17 from the top
 * visible row down, or 748 pixels; a taller scroll area would show a gap.
 */
const SHOWN = 20

type ExclusionSwitchProps = { label: string; on: boolean; list: readonly string[]; onChange(on: boolean): void }

/** Switches a list on or off. A list that is switched off is saved without its entries, so the user is asked before. */
export function ExclusionSwitch({ label, on, list, onChange }: ExclusionSwitchProps) {
  const [asking, setAsking] = useState(false)
  // Blank entries don't count, so a list with nothing but empty rows is switched off without a
  // question.
  const filled = list.filter(entry => entry.trim()).length
  return (
    <>
      <Checkbox
        role="switch"
        label={label}
        checked={on}
        onChange={next => (next || filled === 0 ? onChange(next) : setAsking(true))}
      />
      <ConfirmDialog
        open={asking}
        title={label}
        text={`关闭并保存后，已填写的 ${filled} 条内容会被删除，不能恢复。`}
        confirmLabel="关闭"
        destructive
        onConfirm={() => {
          setAsking(false)
          onChange(false)
        }}
        onCancel={() => setAsking(false)}
      />
    </>
  )
}

/**
 * `disabled` is needed only for the import dialog, which is hidden while it is set; the parent's
 * fieldset disables the buttons and the input here.
 */
type PhrasesProps = { list: readonly string[]; disabled: boolean; onChange(list: string[]): void }

/**
 * Phrases serve as row keys and are deleted by value, so this relies on each one occurring only
 * once in the list, as `withPhrases` ensures for added ones.
 */
export function Phrases({ list, disabled, onChange }: PhrasesProps) {
  // Null means that the input row is closed; an empty string means that it is open with nothing
  // typed.
  const [adding, setAdding] = useState<string | null>(null)
  const opener = useRef<HTMLButtonElement>(null)
  const [importing, setImporting] = useState(false)
  // Holds a row index instead of pixels, so scrolling within one row sets the same value and
  // causes no new rendering.
  const [scrolled, setScrolled] = useState(0)
  // The list may have become shorter since it was scrolled.
  const first = Math.min(scrolled, Math.max(0, list.length - SHOWN))
  // Scrolled to 4400px in 1000 phrases, `first` is 4400 / 44 − 3 = 97. Rows 97 to 116 are rendered
  // between spacers of 97 × 44 = 4268px and 883 × 44 = 38852px, so the scrollbar behaves as if all
  // rows were there. If the list shrinks to 50 phrases, `first` drops to 30.
  const shown = list.slice(first, first + SHOWN)

  // Tells the caller whether the phrases were taken. A phrase that is too long makes `withPhrases`
  // throw before `onChange` runs, so the whole batch is rejected and the list stays as it was.
  function addPhrases(entries: readonly string[]): boolean {
    try {
      const next = withPhrases(list, entries)
      // A list that is cut is still taken over. The existing phrases come first, so it is the new
      // ones at the end that fall away.
      if (next.cut) toast.warning('最多20000条固定短语，超出部分未添加')
      onChange(next.list)
      return true
    } catch (error) {
      toast.error(error instanceof Error ? error.message : '添加失败')
      return false
    }
  }
  function close() {
    setAdding(null)
    // The next Enter opens the row for another phrase.
    catchFocus(opener.current)
  }
  // Each step runs only if the one before succeeded: a blank input does nothing, and a rejected
  // phrase leaves the row open with its text so that it can be corrected.
  const add = () => adding?.trim() && addPhrases([adding]) && close()

  return (
    <div className="stack phrases">
      {/* Virtual scrolling: of up to 20,000 rows only the visible ones are rendered. */}
      <div
        className="record-table"
        onScroll={({ currentTarget }) => setScrolled(Math.max(0, Math.floor(currentTarget.scrollTop / ROW) - 3))}
      >
        <table className="table">
          <thead>
            <tr>
              <th scope="col">固定短语</th>
              <th scope="col" className="number">
                操作
              </th>
            </tr>
          </thead>
          <tbody>
            {first > 0 && <tr style={{ height: first * ROW }} />}
            {shown.map(phrase => (
              <tr key={phrase} style={{ height: ROW }}>
                <td className="cut">{phrase}</td>
                <td className="number">
                  <Button
                    variant="ghost"
                    size="icon"
                    aria-label={`删除固定短语 ${phrase}`}
                    onClick={() => onChange(list.filter(each => each !== phrase))}
                  >
                    <Trash2 className="icon" />
                  </Button>
                </td>
              </tr>
            ))}
            {first + SHOWN < list.length && <tr style={{ height: (list.length - first - SHOWN) * ROW }} />}
          </tbody>
        </table>
        {list.length === 0 && adding === null && <p className="quiet nothing">暂无固定短语</p>}
      </div>
      {adding !== null && (
        // biome-ignore lint/a11y/noStaticElementInteractions: only notices that the focus leaves
        <div
          className="beside"
          // Without Enter the phrase would be missing after saving, so leaving the row adds it, too.
          onBlur={event => event.currentTarget.contains(event.relatedTarget) || onLeave(add)(event)}
        >
          <Input
            autoFocus
            aria-label="输入固定短语"
            placeholder="请输入固定短语，回车确认"
            value={adding}
            onChange={event => setAdding(event.target.value)}
            onKeyDown={event => (event.key === 'Escape' ? close() : onEnter(add)(event))}
          />
          <Button variant="secondary" size="icon" aria-label="确认添加" disabled={!adding.trim()} onClick={add}>
            <Check className="icon" />
          </Button>
          <Button variant="ghost" size="icon" aria-label="取消添加" onClick={close}>
            <X className="icon" />
          </Button>
        </div>
      )}
      <div className="beside">
        <Button
          ref={opener}
          variant="outline"
          size="sm"
          aria-label="添加一条固定短语"
          onClick={() => setAdding(adding ?? '')}
        >
          <Plus className="icon" />
          添加一条
        </Button>
        <Button variant="ghost" size="sm" aria-label="批量添加固定短语" onClick={() => setImporting(true)}>
          批量添加
        </Button>
      </div>
      <KeywordImport
        open={importing && !disabled}
        title="批量导入"
        description="选择导入方式添加多个选项"
        tooLarge="CSV文件最多1MB"
        maxRows={20_001}
        onClose={() => setImporting(false)}
        onImport={addPhrases}
      />
    </div>
  )
}

/**
 * Rows are edited and deleted by position, because two of them may hold the same text, such as two
 * new empty ones. At most three can be added. An added row starts blank, and `checkExpressions`
 * refuses to save it until it is filled or removed.
 */
export const Expressions = ({ list, onChange }: { list: readonly string[]; onChange(list: string[]): void }) => (
  <div className="stack">
    {list.map((expression, place) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: only the position identifies a row
      <div key={place} className="beside">
        <Input
          aria-label={`正则表达式 ${place + 1}`}
          placeholder="请输入正则表达式"
          maxLength={300}
          value={expression}
          onChange={event => onChange(list.map((each, at) => (at === place ? event.target.value : each)))}
        />
        <Button
          variant="ghost"
          size="icon"
          aria-label={`删除正则表达式 ${place + 1}`}
          onClick={() => onChange(list.filter((_, at) => at !== place))}
        >
          <Trash2 className="icon" />
        </Button>
      </div>
    ))}
    <Button
      variant="outline"
      size="sm"
      className="start"
      disabled={list.length >= 3}
      onClick={() => onChange([...list, ''])}
    >
      添加正则表达式
    </Button>
  </div>
)
