/*
 * Edits the list of lead guidance entries and shows the fixed conditions under which a contact
 * counts as won. LeadGuidanceEditor keeps no state: an edit copies `value` with one entry added,
 * changed or removed and hands the copy to `onChange`, so it shows only once the parent passes the
 * new list back. Guidance sends partial entries up through `put`, and the editor merges them in at
 * the entry's index. A message type has to be set before accounts can be chosen. LeadDone only
 * displays and stores nothing.
 */
import { Plus, Trash2 } from 'lucide-react'
import type { LeadGuidance } from '#common/staff/skills.ts'
import { Options } from '#ui/console/shared/options.tsx'
import { PlatformMark } from '#ui/console/shared/platform-mark.tsx'
import { Button, Menu, MenuContent, MenuItem, MenuTrigger, NativeSelect, RemoveTool } from '#ui/kit/parts/index.ts'
import { STAFF_CARD_TYPES } from '#ui/staff/shared/vocabularies.ts'
import type { Catalogue } from '../../shared/form.ts'
import { RecordMultiSelect } from '../../shared/record-multi-select.tsx'
import { FixedRule } from '../panel/fixed-rule.tsx'
import { StaffCardMatch } from './staff-card-match.tsx'

type LeadGuidanceEditorProps = {
  /**
   * Must not be mutated in place. LeadWay compares its props by value, so a changed list has to be
   * a new one; `with` and `toSpliced` both copy.
   */
  value: readonly LeadGuidance[]
  /**
   * Gets the whole list, not the difference. Removing the second of three entries hands over the
   * first and third, and the third then shows as place 2.
   */
  onChange(value: LeadGuidance[]): void
  /**
   * Accounts of all platforms; an entry offers only those of its own.
   */
  channels: Catalogue
}

/**
 * Limits adding, not showing: a longer stored list is still rendered in full. With 21 entries, two
 * must go before the button works again, as 20 still disables it.
 */
const MOST = 20

/** Which cards lead a customer to leave a number, platform by platform. */
export function LeadGuidanceEditor({ value, onChange, channels }: LeadGuidanceEditorProps) {
  return (
    <>
      <header>
        <h4>留资引导</h4>
        <p className="quiet">在合适时机发送信息，引导顾客填写资料</p>
      </header>
      {value.length > 0 && (
        <ol className="stack">
          {value.map((entry, index) => (
            <Guidance
              // biome-ignore lint/suspicious/noArrayIndexKey: two entries may be alike, and one is its place
              key={index}
              place={index + 1}
              entry={entry}
              channels={channels}
              put={part => onChange(value.with(index, { ...entry, ...part }))}
              remove={() => onChange(value.toSpliced(index, 1))}
            />
          ))}
        </ol>
      )}
      <Menu>
        <MenuTrigger asChild>
          <Button variant="outline" className="start" disabled={value.length >= MOST}>
            <Plus className="icon" />
            添加指定平台
          </Button>
        </MenuTrigger>
        <MenuContent align="start">
          {STAFF_CARD_TYPES.map(({ platform, label }) => (
            <MenuItem key={platform} onSelect={() => onChange([...value, { platform, type: '', channel_ids: [] }])}>
              <PlatformMark platform={platform} />
              {label}
            </MenuItem>
          ))}
        </MenuContent>
      </Menu>
    </>
  )
}

type GuidanceProps = {
  place: number
  entry: LeadGuidance
  channels: Catalogue
  /**
   * Members left out keep their values, so whatever an edit makes stale must be named in the same
   * call.
   */
  put(part: Partial<LeadGuidance>): void
  remove(): void
}

function Guidance({ place, entry: { platform, type, channel_ids }, channels, put, remove }: GuidanceProps) {
  // An entry without a match is hidden but not dropped. It still counts towards MOST and the
  // numbering: if the first entry is unknown, the first visible one is called place 2.
  const known = STAFF_CARD_TYPES.find(each => each.platform === platform)
  // Of a platform that is newer than this program: it stays as it is.
  if (!known) return null
  // The place is part of the accessible name because the same platform can be added more than
  // once.
  const name = `${known.label}第${place}项`
  // A type that the platform's table doesn't list is shown by its id.
  const typeLabel = known.types.find(([id]) => id === type)?.[1] ?? type
  // Choosing another type clears the accounts, since cards are matched per account and type. The
  // blank option exists only until a type is set and is disabled, so it can't be chosen again.
  // Names are looked up among all channels, and an id that isn't found still gets a row with a
  // substitute name, so that it can be removed.
  return (
    <li className="skill-entry">
      <header className="beside">
        <PlatformMark platform={platform} />
        <b>{known.label}</b>
        <RemoveTool className="push" label={`删除第${place}个指定平台`} onClick={remove}>
          <Trash2 className="icon" />
        </RemoveTool>
      </header>
      <div className="skill-pair">
        <span>消息类型</span>
        <NativeSelect
          aria-label={`${name}消息类型`}
          value={type}
          onChange={event => put({ type: event.target.value, channel_ids: [] })}
        >
          {!type && (
            <option value="" disabled>
              请选择消息类型
            </option>
          )}
          <Options options={known.types} />
        </NativeSelect>
        <span>渠道账号</span>
        {type ? (
          <RecordMultiSelect
            label={`${name}渠道账号`}
            placeholder="选择渠道账号（可多选，选完自动匹配卡片）"
            catalogue={{ ...channels, items: channels.items.filter(({ data }) => data.platform === platform) }}
            value={channel_ids}
            onChange={ids => put({ channel_ids: ids })}
          />
        ) : (
          <Button variant="outline" className="skill-later" disabled>
            请先选择消息类型
          </Button>
        )}
      </div>
      {channel_ids.length > 0 && (
        <ul className="stack">
          {channel_ids.map(id => (
            <StaffCardMatch
              key={id}
              id={id}
              name={
                channels.items.find(channel => channel.id === id)?.name ?? (channels.loading ? '…' : '账号暂不可用')
              }
              type={type}
              label={typeLabel}
              remove={() => put({ channel_ids: channel_ids.filter(each => each !== id) })}
            />
          ))}
        </ul>
      )}
    </li>
  )
}

/** When a contact has been won. */
export const LeadDone = () => (
  <>
    <header>
      <h4>成功标志</h4>
      <p className="quiet">任意条件达成即获线成功，之后不再进入获线技能</p>
    </header>
    <div className="skill-rules">
      <p className="small quiet">平台规则</p>
      <FixedRule label="复制了个微名片卡" />
      <FixedRule label="添加了企微名片卡" />
      <FixedRule label="打开了交易卡" />
      <p className="small quiet">通用规则</p>
      <FixedRule
        label={
          <>
            顾客联系方式有值
            <span className="small quiet">微信号、手机号 其中一个有值</span>
          </>
        }
      />
      <FixedRule label="客服手动标记已获线" />
    </div>
  </>
)
