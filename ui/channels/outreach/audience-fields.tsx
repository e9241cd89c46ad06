/*
 * Renders the form part that decides who receives a mass message, as a controlled view over one
 * `MassAudience`: it holds no copy of the audience, and edits leave through `onChange` as partial
 * updates. Accounts come first, because they bound the customers that can be searched and ticked.
 * After that, either `Contacts` collects customer ids or `MassConditions` edits condition rows,
 * whose inputs come from a table of condition kinds. Accounts, tags and customers share one
 * picker, which copes with selected ids whose names aren't known.
 */
import { Activity, useMemo, useState } from 'react'
import {
  MASS_CONDITION_FIELDS,
  MASS_CONDITION_OPERATORS,
  type MassAudience,
  type MassCondition,
  massLimits,
  type OutreachResources,
} from '#common/channels/outreach.ts'
import { searchedText } from '#common/checks.ts'
import type { RecordPage } from '#common/console/records.ts'
import { type ConditionKind, ConditionRows } from '#ui/console/shared/condition-rows.tsx'
import { useGrowingList } from '#ui/console/shared/lists/use-paged-list.ts'
import { useTagsApart } from '#ui/console/shared/namesakes.ts'
import { fetchCatalogPages } from '#ui/console/shared/requests/catalog.ts'
import { customerRequest, workspaceScopeKey } from '#ui/console/shared/requests/request.ts'
import {
  Button,
  ChecklistPicker,
  DateTimeInput,
  Field,
  Input,
  NativeSelect,
  Radios,
  SearchInput,
  Segments,
} from '#ui/kit/parts/index.ts'
import { fewAtOnce, useCustomersApart } from './customers-apart.ts'

type AudienceFieldsProps = {
  audience: MassAudience
  accounts: readonly { id: string; name: string }[]
  resources: OutreachResources
  /**
   * Takes only the changed properties, so the owner must merge them into the audience it holds.
   * Several properties that depend on each other, such as accounts and ticked customers, arrive in
   * a single call.
   */
  onChange(part: Partial<MassAudience>): void
}

/** Selects the recipients: individual customers of some accounts, or all that meet conditions. */
export function AudienceFields({ audience, accounts, resources, onChange }: AudienceFieldsProps) {
  const { channel_ids, selection, condition_mode, conditions, customer_ids } = audience
  // Guards the choice of single customers. When the last account is removed, the picker's handler
  // also sets `selection` back to 'condition'; otherwise the disabled option would stay selected.
  // While accounts remain, `selection` is left as it was, but the ticked customers are cleared in
  // both cases, since they belonged to the former accounts.
  const hasAccounts = channel_ids.length > 0
  return (
    <>
      <Field label="选择账号" hint="可多选，选中账号下的客户才会被筛选">
        <OutreachPicker
          label="请选择账号"
          choices={accounts}
          value={channel_ids}
          missing="账号已失效"
          onChange={ids =>
            onChange({
              channel_ids: ids,
              customer_ids: [],
              // Without an account there are no customers to select.
              ...(ids.length === 0 && { selection: 'condition' }),
            })
          }
        />
      </Field>
      <h3>选择用户</h3>
      <Segments<MassAudience['selection']>
        label="选择用户"
        value={selection}
        options={[
          { value: 'specific', label: '指定用户', disabled: !hasAccounts },
          { value: 'condition', label: '按条件筛选' },
        ]}
        onChange={next => onChange({ selection: next })}
      />
      {/* It stays mounted: it knows the names of customers that a search has found. */}
      <Activity mode={selection === 'specific' ? 'visible' : 'hidden'}>
        <Contacts
          key={channel_ids.join()}
          channelIds={channel_ids}
          value={customer_ids}
          onChange={ids => onChange({ customer_ids: ids })}
        />
      </Activity>
      {selection === 'condition' && (
        <>
          <Radios<MassAudience['condition_mode']>
            label="条件关系"
            value={condition_mode}
            options={[
              { value: 'all', label: '全部条件满足' },
              { value: 'any', label: '任意条件满足' },
            ]}
            onChange={next => onChange({ condition_mode: next })}
          />
          <MassConditions
            conditions={conditions}
            resources={resources}
            onChange={next => onChange({ conditions: next })}
          />
        </>
      )}
    </>
  )
}

type Contact = { id: string; name: string }
/**
 * Makes the [key, value] pair that the `Map` constructor expects, so that a later contact with the
 * same id replaces an earlier one.
 */
const keyed = (contact: Contact) => [contact.id, contact] as const

type ContactsProps = {
  channelIds: readonly string[]
  value: readonly string[]
  onChange(ids: string[]): void
}

/** Selects customers of the given accounts. Needs a new `key` when the accounts change. */
export function Contacts({ channelIds, value, onChange }: ContactsProps) {
  // This state, like `known` and `doubtful` below, lasts until the component gets a new key.
  // Nothing else empties `known`, so without that key customers of the former accounts would still
  // be offered.
  const [typed, setTyped] = useState('')
  const q = searchedText(typed)
  const hasAccounts = channelIds.length > 0
  // Reads one page of at most 100 contacts. The visible list and the namesake lookup in `choose`
  // both use it, so the two stay within the same accounts. Its own `q` parameter matters: `choose`
  // searches for a name, not for what the user typed.
  const readContacts = (q: string, offset: number): Promise<RecordPage<Contact>> =>
    customerRequest('POST', '/outreach/contacts', { channel_ids: channelIds, q, offset, limit: 100 })
  const list = useGrowingList<Contact, RecordPage<Contact>>({
    key: ['outreach', 'contacts', channelIds, q],
    // Whatever changes the answer must be part of the key above: `read` closes over the accounts
    // and `q`, and a result stored under a key without them would be shown for another search.
    read: offset => readContacts(q, offset),
    enabled: hasAccounts,
  })
  /** All customers found so far, so that they can still be selected after another search. */
  const [known, setKnown] = useState<ReadonlyMap<string, Contact>>(new Map())
  // Setting state while rendering makes React render again at once, so this must not happen
  // unconditionally. The comparison by name limits it to rows that are new or renamed; when the
  // map already agrees with the rows, nothing is set.
  if (list.rows.some(row => known.get(row.id)?.name !== row.name))
    setKnown(new Map([...known, ...list.rows.map(keyed)]))

  const [isOpen, setOpen] = useState(false)
  // While the picker is closed, only names borne by a selected customer are looked up; opening it
  // extends this to all names that occur more than once. The memo keeps the array identical
  // between renders, which the hook's own memos depend on.
  const choices = useCustomersApart(
    useMemo(() => [...known.values()], [known]),
    isOpen ? 'all' : value,
  )
  /** Names whose other bearers couldn't be found. */
  const [doubtful, setDoubtful] = useState<ReadonlySet<string>>(new Set())
  // Trimmed, because `choose` compares trimmed names and `doubtful` stores them; both sides must
  // use the same form.
  const nameOf = (id: string) => known.get(id)?.name.trim() ?? ''

  /** Finds the namesakes of a newly ticked customer on pages that aren't loaded yet, so that the choice shows them. */
  function choose(ids: string[]) {
    // The selection is reported before the lookup starts, so a slow or failed lookup never holds
    // back the tick.
    onChange(ids)
    const before = new Set(value)
    // Only an added id leads to a lookup. With `value` ['a'] and `ids` ['a', 'b'], the name of 'b'
    // is searched; with `ids` [] after unticking 'a', none is new and the function ends here.
    const name = nameOf(ids.find(id => !before.has(id)) ?? '')
    if (!name) return
    const q = searchedText(name).slice(0, 100)
    // Goes through the same limiter as the lookups in `useCustomersApart`, so ticking many
    // customers quickly doesn't start all searches at once. A failure is kept by name and not by
    // id, since the doubt concerns every selected customer of that name.
    fewAtOnce(() => fetchCatalogPages(offset => readContacts(q, offset), workspaceScopeKey)).then(
      ({ items }) => {
        // The search text is cut to 100 characters and may match other names too, so only rows
        // whose whole trimmed name is equal are added to the choices.
        const namesakes = items.filter(row => row.name.trim() === name)
        setKnown(current => new Map([...current, ...namesakes.map(keyed)]))
      },
      () => setDoubtful(current => new Set([...current, name])),
    )
  }

  // Covers both the first page and later ones. The retry button must tell them apart: after a
  // failed further page it asks for that page again, otherwise it retries the list.
  const trouble = list.failure || list.moreFailed
  return (
    <div className="stack">
      <SearchInput
        aria-label="搜索联系人"
        placeholder="搜索联系人"
        maxLength={100}
        disabled={!hasAccounts}
        value={typed}
        onChange={event => setTyped(event.target.value)}
      />
      <OutreachPicker
        label={hasAccounts ? '请选择要群发的用户' : '请先选择账号'}
        disabled={!hasAccounts}
        choices={choices}
        loading={hasAccounts && list.loading && known.size === 0}
        value={value}
        doubtful={value.some(id => doubtful.has(nameOf(id)))}
        onOpenChange={setOpen}
        onChange={choose}
      />
      {list.hasMore && (
        <Button variant="ghost" size="sm" className="start" busy={list.loadingMore} onClick={() => void list.more()}>
          加载更多联系人
        </Button>
      )}
      {trouble && (
        <p className="beside trouble" role="alert">
          {trouble}
          <Button variant="outline" size="sm" onClick={() => (list.moreFailed ? void list.more() : list.retry())}>
            重试
          </Button>
        </p>
      )}
    </div>
  )
}

const DAY = 86_400
/**
 * Builds [id, label] pairs in the order given. An id without a label is shown as itself.
 */
const operators = (...ids: string[]) => ids.map(id => [id, MASS_CONDITION_OPERATORS[id] ?? id] as const)
const inList = operators('contain', 'not_contain')
const textOperators = operators('eq', 'neq', 'contain', 'not_contain')

/**
 * Works with real booleans, although a select only deals in strings: 'true' and 'false' are
 * converted in both directions. Any value other than `true` shows as 否.
 */
const yesOrNo: ConditionKind<unknown> = {
  operators: operators('eq'),
  fresh: () => true,
  control: ({ value, place, onChange }) => (
    <NativeSelect
      aria-label={`条件值 ${place}`}
      value={String(value === true)}
      onChange={event => onChange(event.target.value === 'true')}
    >
      <option value="true">是</option>
      <option value="false">否</option>
    </NativeSelect>
  ),
}
/**
 * The value is a pair [start, end] in seconds since the epoch.
 */
const period: ConditionKind<unknown> = {
  operators: operators('range'),
  // Starts with the last 24 hours. `Date.now()` counts milliseconds, hence the division: at
  // 1,000,000 seconds the pair is [913600, 1000000].
  fresh() {
    const now = Date.now() / 1000
    return [now - DAY, now]
  },
  control({ value, onChange }) {
    // A value that isn't an array, for example one left from another kind of field, shows as two
    // zeros instead of failing. `with` returns a new array, so each edit reports a fresh pair with
    // the other end unchanged.
    const times = Array.isArray(value) ? value.map(Number) : [0, 0]
    return [0, 1].map(index => (
      <DateTimeInput
        key={index}
        aria-label={`日期 ${index + 1}`}
        value={times[index] ?? 0}
        onChange={seconds => onChange(times.with(index, seconds))}
      />
    ))
  },
}
const words: ConditionKind<unknown> = {
  operators: textOperators,
  fresh: () => '',
  control: ({ value, place, onChange }) => (
    <Input
      aria-label={`条件值 ${place}`}
      placeholder="请输入"
      value={String(value ?? '')}
      onChange={event => onChange(event.target.value)}
    />
  ),
}
/**
 * A function, unlike the other kinds, because the tags to choose from are only known at render
 * time. It passes `missing`, so a selected id that isn't among the tags is labelled as expired,
 * not counted as merely unloaded.
 */
const tagged = (tags: readonly { id: string; name: string }[]): ConditionKind<unknown> => ({
  operators: inList,
  fresh: () => [],
  control: ({ value, onChange }) => (
    <OutreachPicker
      label="请选择标签"
      choices={tags}
      value={Array.isArray(value) ? value.map(String) : []}
      missing="标签已失效"
      onChange={onChange}
    />
  ),
})

type MassConditionsProps = {
  conditions: readonly MassCondition[]
  resources: OutreachResources
  onChange(conditions: MassCondition[]): void
}

function MassConditions({ conditions, resources, onChange }: MassConditionsProps) {
  // `useTagsApart` is a hook called inside this literal, so the object must be built on every
  // render and not behind a condition.
  const kinds: Record<string, ConditionKind<unknown>> = {
    customer_tag: tagged(useTagsApart(resources.tag)),
    name: words,
    is_resource: yesOrNo,
    created_at: period,
    spoken_24h: yesOrNo,
    wecom_tag: tagged(resources.wecom_tag),
  }
  // A new row starts as a customer tag condition with an empty list, which fits the operators and
  // value type of `tagged`; change these together. A field without an entry in `kinds` is edited
  // as plain text.
  return (
    <ConditionRows
      conditions={conditions}
      fields={Object.entries(MASS_CONDITION_FIELDS).map(([key, name]) => ({ key, name }))}
      kindOf={field => kinds[field] ?? words}
      added={() => ({ field: 'customer_tag', op: 'contain', value: [] })}
      most={massLimits.conditions}
      labels={place => ({ field: `条件字段 ${place}`, operator: `条件运算 ${place}`, remove: '删除条件' })}
      onChange={onChange}
    />
  )
}

type OutreachPickerProps = {
  label: string
  choices: readonly { id: string; name: string }[]
  value: readonly string[]
  onChange(ids: string[]): void
  disabled?: boolean
  /** The options are loading. */
  loading?: boolean
  /** The label of selected options that no longer exist. Omit it if `choices` may be incomplete. */
  missing?: string
  doubtful?: boolean
  onOpenChange?(open: boolean): void
}

/** Selects several accounts, tags or customers. */
export function OutreachPicker({ label, choices, value, missing, ...rest }: OutreachPickerProps) {
  // Contacts that aren't loaded yet have no name here: a number counts them, and only clearing can untick them.
  const hasUnnamed = !missing && !value.every(id => choices.some(choice => choice.id === id))
  // With three selected ids of which one isn't in `choices`, the summary reads 已选3项 and clearing
  // is offered. If `missing` is given, neither happens, as such ids then get that label.
  return (
    <ChecklistPicker
      {...rest}
      label={label}
      placeholder={label}
      options={choices}
      value={value}
      missing={missing}
      summary={hasUnnamed ? `已选${value.length}项` : undefined}
      clearable={hasUnnamed}
      searchLabel={`${label}搜索`}
      searchHint="搜索..."
      empty="没有找到选项"
    />
  )
}
