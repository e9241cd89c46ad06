/*
 * Edits how a lead skill obtains contact details: the method, the guidance entries by platform and
 * the fields to collect. `LeadWay` sends the method to the form directly and the other two through
 * `putSkill`. A guidance edit climbs from `Guidance`, which reports a changed part, to the list
 * editor, which merges it and passes on a whole new list. Below an entry, each chosen account
 * looks up its cards for display; that result is not written to the form.
 */
import { Plus, Trash2, X } from 'lucide-react'
import { memo } from 'react'
import { deepEqual } from '#common/deep-equal.ts'
import type { LeadGuidance, LeadSkill } from '#common/staff/skills.ts'
import { CardCatalogNotice, useCardCatalog } from '#ui/console/shared/card-catalog.tsx'
import { Options } from '#ui/console/shared/options.tsx'
import { PlatformMark } from '#ui/console/shared/platform-mark.tsx'
import { Button, Menu, MenuContent, MenuItem, MenuTrigger, NativeSelect, RemoveTool } from '#ui/kit/parts/index.ts'
import { type Catalogue, RecordMultiSelect, type StaffForm } from '../shared/form.tsx'
import { STAFF_CARD_TYPES } from '../shared/vocabularies.ts'
import { FixedRule, StaffFieldListEditor, WayChoice } from './controls.tsx'
import { type FieldChoices, putSkill } from './rules.ts'

/**
 * `guidance` and `fields` belong to the lead skill, while `method` is a form field of its own,
 * `lead_method`. That is why the changes take two different routes.
 */
type LeadWayProps = Pick<StaffForm, 'change'> &
  Pick<LeadSkill, 'guidance' | 'fields'> & {
    /**
     * Compared with 'push_card' and 'request_card', the two ways on offer.
     */
    method: string
    choices: FieldChoices
    channels: Catalogue
  }

/** How contact details are obtained. Memoised, so that typing into the skill's texts doesn't render it again. */
export const LeadWay = memo(
  ({ method, guidance = [], fields = [], choices, channels, change }: LeadWayProps) => (
    <>
      <WayChoice
        label="获线方式"
        value={method}
        ways={[
          ['push_card', '发名片', '发送客服名片，让顾客添加'],
          ['request_card', '问名片', '询问顾客的联系方式'],
        ]}
        onChange={next => change('lead_method', next)}
      />
      <LeadGuidanceEditor
        value={guidance}
        channels={channels}
        onChange={next => putSkill({ change }, 'lead', { guidance: next })}
      />
      <LeadDone />
      <StaffFieldListEditor
        active
        fields={fields}
        choices={choices}
        onChange={next => putSkill({ change }, 'lead', { fields: next })}
      />
    </>
  ),
  deepEqual,
)

type LeadGuidanceEditorProps = {
  /**
   * Treated as read-only; edits build a new array with `with`, `toSpliced` or a spread.
   */
  value: readonly LeadGuidance[]
  onChange(value: LeadGuidance[]): void
  channels: Catalogue
}

/**
 * Limits adding alone, by disabling the button. A stored list that is already longer is still
 * shown and can be edited.
 */
const MOST = 20

/** The cards that ask customers for their number, by platform. */
export function LeadGuidanceEditor({ value, onChange, channels }: LeadGuidanceEditorProps) {
  // Entries are addressed by their index in the full list, including those that `Guidance` hides.
  // Filtering the list before the map would shift the indexes and make edits hit the wrong entry.
  // A new entry goes to the end with an empty type and no accounts, and the same platform may be
  // added more than once.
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
  /**
   * Counted from 1 and used for spoken labels, not for addressing the entry.
   */
  place: number
  entry: LeadGuidance
  /**
   * Accounts of all platforms; the choice is narrowed to the entry's platform further down.
   */
  channels: Catalogue
  /**
   * Takes just the changed fields; the list editor lays them over the entry.
   */
  put(part: Partial<LeadGuidance>): void
  remove(): void
}

/**
 * One entry, filled in order: the message type first, then the accounts. Until a type is set, a
 * disabled button takes the place of the account choice. Picking another type empties
 * `channel_ids` in the same `put`, so accounts chosen for the old type don't carry over.
 */
function Guidance({ place, entry: { platform, type, channel_ids }, channels, put, remove }: GuidanceProps) {
  // Supplies the label and the message types. A hidden entry still counts towards the limit of 20
  // and keeps its number, so the first visible one can be number 2. Any hook added to this
  // component has to come before the early return.
  const known = STAFF_CARD_TYPES.find(each => each.platform === platform)
  // Platforms that this version doesn't know are hidden and stay unchanged.
  if (!known) return null
  // Includes the place because a platform can occur twice, and its controls would otherwise share
  // one spoken name.
  const name = `${known.label}第${place}项`
  // The types are pairs of id and name. A stored type that is no longer listed falls back to its
  // raw id.
  const typeLabel = known.types.find(([id]) => id === type)?.[1] ?? type
  // An account's name is looked up in the unfiltered catalogue. If the id isn't found, the row
  // still appears, with … during loading or a notice afterwards, so the account can still be
  // removed.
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

/** The rules for when contact details count as obtained. */
const LeadDone = () => (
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

type StaffCardMatchProps = {
  /** The channel account. */
  id: string
  /**
   * May be the loading or unavailable text instead of a real name.
   */
  name: string
  /**
   * The id used for the lookup, in contrast to `label`, which is what people read.
   */
  type: string
  /** The type's name. */
  label: string
  /**
   * Takes the account off the entry; the cards themselves are not touched.
   */
  remove(): void
}

/** The cards of this type on an account, for information only. The cloud selects one when it sends. */
export function StaffCardMatch({ id, name, type, label, remove }: StaffCardMatchProps) {
  const path = '/staff-card-catalog'
  // Asks by account and type together, so three accounts on an entry make three separate lookups.
  const catalog = useCardCatalog({ path, group: 'staff-card-catalog', channelId: id, type })
  // Before data arrives `configured` is undefined and `items` is empty, so the list stays away and
  // the notice above it does the talking. Just an explicit false counts as not configured.
  const { configured, items = [] } = catalog.data ?? {}
  // A single card is announced as the match. With two or more they are all listed, and none is
  // marked as chosen.
  return (
    <li className="card-match">
      <header className="beside">
        <span className="cut" title={name}>
          {name}
        </span>
        <RemoveTool className="push" label={`移除账号${name}`} onClick={remove}>
          <X className="icon" />
        </RemoveTool>
      </header>
      <CardCatalogNotice
        catalog={catalog}
        loading={`匹配「${label}」中…`}
        unconfigured="该账号的卡片服务尚未配置"
        empty={`该账号暂无「${label}」，请先在平台创建卡片`}
      />
      {configured !== false && items.length > 0 && (
        <>
          <p className="small quiet" role="status">
            {items.length === 1 ? '已匹配卡片' : '已读取多张卡片，自动选择规则待核验'}
          </p>
          <ul>
            {items.map(card => (
              <li key={card.id}>
                <b>{card.name}</b>
                {card.description && ` · ${card.description}`}
              </li>
            ))}
          </ul>
        </>
      )}
    </li>
  )
}
