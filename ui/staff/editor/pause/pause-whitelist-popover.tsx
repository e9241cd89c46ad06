/*
 * Edits the whitelist of one platform in a popover, on a copy that the parent doesn't see until it
 * is confirmed. The draft state is also the open state: null means closed, and opening puts the
 * parent's own array into it. Edits replace the draft with new arrays, so comparing it with the
 * rules prop by identity tells whether anything was touched. Confirming trims the rules, hands
 * them to onChange and closes.
 */
import { Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import type { PauseWhitelistRule } from '#common/staff/records.ts'
import { Options } from '#ui/console/shared/options.tsx'
import {
  Button,
  DialogFooter,
  Input,
  NativeSelect,
  Popover,
  PopoverContent,
  PopoverTrigger,
  RemoveTool,
} from '#ui/kit/parts/index.ts'

/**
 * Only the button that adds a rule uses this. The footer has the number written in its text, so
 * change both together.
 */
const MOST = 20
const LONGEST = 100

/**
 * Length counts after trimming, as confirm stores the trimmed text. "  hi " counts as 2 characters
 * and passes, while a text of only spaces fails.
 */
const isValid = ({ content }: PauseWhitelistRule) => content.trim() !== '' && content.trim().length <= LONGEST

const matches = [
  ['contains', '包含'],
  ['exact', '完全一致'],
] as const
/**
 * The keys are the match values of a rule. The placeholder falls back to the hint for "contains"
 * if a rule has another value.
 */
const hints = { contains: '消息中包含此内容即放行', exact: '消息与此内容完全一致即放行' }

type PauseWhitelistPopoverProps = {
  /** The platform's name. */
  label: string
  disabled: boolean
  /**
   * Must keep its identity between renders while nothing changes, since turn compares the draft
   * with it by reference.
   */
  rules: readonly PauseWhitelistRule[]
  onChange(rules: PauseWhitelistRule[]): void
}

/** Messages of a platform that don't pause the staff. */
export function PauseWhitelistPopover({ label, disabled, rules, onChange }: PauseWhitelistPopoverProps) {
  const [draft, setDraft] = useState<readonly PauseWhitelistRule[] | null>(null)
  // Empty while closed, so the code below needs no null checks.
  const list = draft ?? []
  const title = `${label} · 消息白名单`
  // Makes a new array, so from the first edit on the draft differs from the rules, even if the old
  // text is typed again.
  const put = (index: number, part: Partial<PauseWhitelistRule>) =>
    setDraft(list.map((rule, at) => (at === index ? { ...rule, ...part } : rule)))

  /** A press beside it takes no rules that were typed. */
  function turn(open: boolean) {
    // Takes the array itself and not a copy, or the comparison in the next branch could never
    // hold. An untouched draft closes at once, while a changed one stays open until the user
    // confirms or cancels.
    if (open) setDraft(rules)
    else if (draft === rules) setDraft(null)
  }
  function confirm() {
    // Passes on just the two known properties of each rule. The button is disabled until all rules
    // are valid, but an empty list also counts as valid, which is how a whitelist is cleared.
    onChange(list.map(({ match, content }) => ({ match, content: content.trim() })))
    setDraft(null)
  }
  return (
    <Popover open={draft !== null} onOpenChange={turn}>
      <PopoverTrigger asChild>
        <Button variant="outline" size="sm" disabled={disabled} aria-label={`${label}消息白名单，${rules.length}条`}>
          消息白名单 {rules.length}
        </Button>
      </PopoverTrigger>
      <PopoverContent className="staff-whitelist" aria-label={title}>
        <header>
          <h3>{title}</h3>
          <p className="small quiet">命中任一条的平台侧消息不触发暂停，也不延长恢复倒计时</p>
        </header>
        <ul className="stack" aria-label={`${label}白名单规则列表`}>
          {list.length === 0 && (
            <li>
              <p>还没有白名单规则</p>
              <p className="small quiet">平台侧消息仍按原有规则触发暂停</p>
            </li>
          )}
          {list.map((rule, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a rule is its place
            <li key={index} className="rule">
              <NativeSelect
                aria-label={`第${index + 1}条匹配方式`}
                value={rule.match}
                onChange={event => put(index, { match: event.target.value === 'exact' ? 'exact' : 'contains' })}
              >
                <Options options={matches} />
              </NativeSelect>
              <div className="stack">
                <Input
                  // A new one is where the user goes on.
                  autoFocus={!rule.content}
                  aria-label={`第${index + 1}条匹配内容`}
                  aria-invalid={!rule.content.trim()}
                  maxLength={LONGEST}
                  placeholder={hints[rule.match] ?? hints.contains}
                  value={rule.content}
                  onChange={event => put(index, { content: event.target.value })}
                />
                {!rule.content.trim() && (
                  <small className="small trouble" role="alert">
                    请输入匹配内容
                  </small>
                )}
              </div>
              <RemoveTool label={`删除第${index + 1}条规则`} onClick={() => setDraft(list.toSpliced(index, 1))}>
                <Trash2 className="icon" />
              </RemoveTool>
            </li>
          ))}
        </ul>
        <Button
          variant="link"
          className="start"
          disabled={list.length >= MOST}
          onClick={() => setDraft([...list, { match: 'contains', content: '' }])}
        >
          <Plus className="icon" />
          添加规则
        </Button>
        <DialogFooter>
          <p className="note small">{list.filter(isValid).length} 条有效 · 上限 20 条</p>
          <Button variant="ghost" onClick={() => setDraft(null)}>
            取消
          </Button>
          <Button disabled={!list.every(isValid)} onClick={confirm}>
            确定
          </Button>
        </DialogFooter>
      </PopoverContent>
    </Popover>
  )
}
