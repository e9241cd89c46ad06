/*
 * Edits the rules that pause the AI: two switches, a keyword list, and a table with one row per
 * platform. The section writes each change to the form's draft at once, always as a complete new
 * value of the form field. The whitelist popover in each row works differently: it collects edits
 * in its own draft and hands over the whole list on confirmation, which the row then merges into
 * its platform's entry.
 */
import { Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { cleanBridgeError } from '#common/failure.ts'
import type { PauseWhitelistRule, PlatformPause } from '#common/staff/records.ts'
import { KeywordTags } from '#ui/console/shared/keywords.tsx'
import { Options } from '#ui/console/shared/options.tsx'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  Checkbox,
  DialogFooter,
  Input,
  NativeSelect,
  onEnter,
  onLeave,
  Popover,
  PopoverContent,
  PopoverTrigger,
  RemoveTool,
  Table,
} from '#ui/kit/parts/index.ts'
import type { StaffForm } from '../shared/form.tsx'
import { mergeKeywords } from '../shared/keywords.ts'
import { PAUSE_PLATFORMS } from '../shared/vocabularies.ts'

/**
 * Stands in for a platform without a stored entry. It has to stay a single constant outside the
 * component, because the popover compares its rules by identity: a new empty array at every render
 * would make an untouched draft look changed.
 */
const noPause: PlatformPause = { enabled: false, recover_seconds: null, whitelist: [] }
/**
 * The seconds are strings because a select's value is a string. The row turns them back on change,
 * so '30' is stored as the number 30, and an empty value is stored as null, which means that the
 * pause doesn't end by itself.
 */
const recoveries = ['15', '30', '60', '90'].map(seconds => [seconds, `${seconds}秒`] as const)

/** The section "暂停接待": when the AI stops answering so that a person can take over. */
export function StaffPauseSection({ data, change }: StaffForm) {
  // The keyword being typed. It isn't part of the form data until add has accepted it.
  const [typed, setTyped] = useState('')
  // The form stores the keywords as one string with a keyword per line. The filter drops empty
  // lines, and it is also needed for an empty string, since ''.split('\n') gives [''] and would
  // show one blank tag.
  const keywords = data.pause_keywords.split('\n').filter(Boolean)
  // The reverse of the split above. A keyword that contained a line break would come back as two.
  const putKeywords = (list: readonly string[]) => change('pause_keywords', list.join('\n'))

  // Runs on Enter and again when the input is left. After a successful Enter the text is empty, so
  // the second run ends at the first check and adds nothing twice.
  function add() {
    if (!typed.trim()) return
    try {
      // A rejected keyword throws here, before anything is put or cleared, so the typed text stays
      // in the input and can be corrected.
      putKeywords(mergeKeywords(keywords, [typed]))
      setTyped('')
    } catch (error) {
      toast.error(cleanBridgeError(error, '关键词无效'))
    }
  }
  return (
    <div className="staff-pause">
      <section className="stack">
        <header>
          <h3>暂停规则</h3>
          <p className="quiet">触发条件满足时立即暂停 AI 接待，等待人工介入</p>
        </header>
        <div className="stack">
          <Checkbox
            role="switch"
            label="情绪暂停"
            checked={data.pause_emotion}
            onChange={checked => change('pause_emotion', checked)}
          />
          <p className="small quiet">顾客情绪不好时（含投诉、愤怒、催促等情绪信号），暂停接待</p>
        </div>
        <div className="stack">
          <Checkbox
            role="switch"
            label="关键词暂停"
            checked={data.pause_keyword_enabled ?? keywords.length > 0}
            onChange={checked => change('pause_keyword_enabled', checked)}
          />
          <p className="small quiet">当顾客消息中出现指定关键词时，暂停接待</p>
          <KeywordTags className="staff-keywords" keywords={keywords} removeLabel="删除关键词" onChange={putKeywords} />
          <Input
            aria-label="暂停关键词"
            placeholder="请输入内容并按回车"
            value={typed}
            onChange={event => setTyped(event.target.value)}
            onKeyDown={onEnter(add)}
            // Without Enter the keyword would be missing after saving, so leaving the input adds it, too.
            onBlur={onLeave(add)}
          />
        </div>
      </section>

      <section className="stack">
        <header>
          <h3>平台侧消息暂停</h3>
          <p className="quiet">
            接收到平台侧发送的消息时自动暂停，恢复时间可配置。命中「消息白名单」的消息不触发暂停。
          </p>
        </header>
        <Table className="staff-platforms">
          <tbody>
            {PAUSE_PLATFORMS.map(([platform, label]) => {
              // Stored fields win over the defaults because they are spread last. A stored {
              // enabled: true } becomes { enabled: true, recover_seconds: null, whitelist: [] },
              // so the cells below needn't check for missing fields.
              const pause = { ...noPause, ...data.pause_platforms[platform] }
              // Replaces one platform's entry and copies the others, since change takes the whole
              // map. The entry is written with its defaults filled in, even if only one field was
              // touched.
              const put = (part: Partial<PlatformPause>) =>
                change('pause_platforms', { ...data.pause_platforms, [platform]: { ...pause, ...part } })
              return (
                <tr key={platform}>
                  <th scope="row">{label}</th>
                  <td>
                    <Checkbox
                      role="switch"
                      label={<span className="only-spoken">{label}平台消息暂停</span>}
                      checked={pause.enabled}
                      onChange={enabled => put({ enabled })}
                    />
                  </td>
                  <td>
                    <NativeSelect
                      aria-label={`${label}暂停恢复时间`}
                      value={pause.recover_seconds ?? ''}
                      onChange={({ target }) => put({ recover_seconds: target.value ? Number(target.value) : null })}
                    >
                      <Options first="暂停后不恢复" options={recoveries} />
                    </NativeSelect>
                  </td>
                  <td>
                    <PauseWhitelistPopover
                      label={label}
                      disabled={!pause.enabled}
                      rules={pause.whitelist}
                      onChange={whitelist => put({ whitelist })}
                    />
                  </td>
                </tr>
              )
            })}
          </tbody>
        </Table>
        <p className="small quiet">
          对话开始的第一条消息如果是来自平台侧的消息，更可能是欢迎语/触达消息，AI仍然正常接待
        </p>
      </section>
    </div>
  )
}

/**
 * Reaching this number disables the button that adds rules. A longer list that is already stored
 * is neither cut nor refused. The footer's text spells the number out, so both must change
 * together.
 */
const MOST = 20
/**
 * Counts after trimming in isValid, but before trimming in the input's maxLength.
 */
const LONGEST = 100

/**
 * Judges the content as confirm will store it, so ' 退款 ' counts as 2 characters and a content of
 * spaces is invalid.
 */
const isValid = ({ content }: PauseWhitelistRule) => content.trim() !== '' && content.trim().length <= LONGEST

/**
 * Pairs of stored value and label. The select's handler treats every value but 'exact' as
 * 'contains', so a third kind needs a change there, too.
 */
const matches = [
  ['contains', '包含'],
  ['exact', '完全一致'],
] as const
/**
 * Placeholders by kind of match. A stored rule of another kind gets the hint for 'contains'.
 */
const hints = { contains: '消息中包含此内容即放行', exact: '消息与此内容完全一致即放行' }

type PauseWhitelistPopoverProps = {
  /** The platform's name. */
  label: string
  disabled: boolean
  rules: readonly PauseWhitelistRule[]
  /**
   * Gets the complete new list, and only on confirmation.
   */
  onChange(rules: PauseWhitelistRule[]): void
}

/** A platform's messages that don't pause the AI. */
export function PauseWhitelistPopover({ label, disabled, rules, onChange }: PauseWhitelistPopoverProps) {
  // Doubles as the open state: null means closed, a list means open. While open, it holds the
  // edits, so that cancelling only has to drop it.
  const [draft, setDraft] = useState<readonly PauseWhitelistRule[] | null>(null)
  const list = draft ?? []
  const title = `${label} · 消息白名单`
  // Builds a new array instead of changing the old one, which may still be the one in the form
  // data. The new identity also marks the draft as changed, even if the text is later typed back
  // to what it was.
  const put = (index: number, part: Partial<PauseWhitelistRule>) =>
    setDraft(list.map((rule, at) => (at === index ? { ...rule, ...part } : rule)))

  /** Closes on a click outside only if nothing was changed. */
  function turn(open: boolean) {
    // Takes the very same array, not a copy, so that the comparison below can tell an untouched
    // draft. With a changed draft, a request to close does nothing, and only the two footer
    // buttons end the editing.
    if (open) setDraft(rules)
    else if (draft === rules) setDraft(null)
  }
  // Relies on its button being disabled while a rule is invalid and doesn't check again. An empty
  // list passes, because every is true for it, so a whitelist can be cleared.
  function confirm() {
    // Keeps just the two known fields and trims the content: ' 您好 ' is stored as '您好'.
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
                  // Focuses a newly added rule.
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
