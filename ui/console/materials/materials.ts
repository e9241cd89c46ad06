import { useState } from 'react'
import type { GroupKind, Material, MaterialKind, MaterialScope } from '#common/console/materials.ts'
import { usePagedList } from '../shared/lists/use-paged-list.ts'
import { customerRequest, queryOf } from '../shared/requests/request.ts'

type Words = {
  title: string
  add: string
  /** A single item's name, for the editor's title. */
  one: string
  empty: string
  confirm: string
  /** With `optional`, items may belong to no group: the entry "全部" lists them, too. */
  groups?: { kind: GroupKind; name: string; optional?: boolean }
}

export const MATERIALS: Readonly<Record<MaterialKind, Words>> = {
  tag: {
    title: '顾客标签管理',
    add: '添加标签',
    one: '标签',
    empty: '暂无标签',
    confirm: '确认',
    groups: { kind: 'tag_group', name: '分类', optional: true },
  },
  quick_reply: {
    title: '快捷回复管理',
    add: '添加快捷回复',
    one: '快捷回复',
    empty: '暂无数据',
    confirm: '确定',
    groups: { kind: 'quick_group', name: '分组' },
  },
  field: { title: '顾客名片列表', add: '添加字段', one: '字段', empty: '暂无数据', confirm: '确定' },
}

/** The colours that a tag can have. */
export const TAG_COLORS = [
  ['blue', '蓝色'],
  ['gray', '灰色'],
  ['cyan', '青色'],
  ['green', '绿色'],
  ['orange', '橙色'],
  ['purple', '紫色'],
  ['teal', '青绿色'],
  ['yellow', '黄色'],
  ['red', '红色'],
  ['indigo', '靛蓝色'],
] as const

export const FIELD_TYPES = ['文本', '单选', '多选']
export const hasOptions = (type: unknown) => type === '单选' || type === '多选'
export const MOST_OPTIONS = 100

/** Fields that the system fills in; they can't be edited. */
const systemFields = ['tel', 'weixin', 'manual_tag_resource']
export const isFixed = ({ kind, data }: Material) => kind === 'field' && systemFields.includes(String(data.key))

/** Conditions and customers' records refer to a field by this key, and accept only this format. */
export const isFieldKey = (text: string) => /^[a-z][a-z0-9_]{0,79}$/.test(text)

const PAGE = 100

type Which = { kind: MaterialKind | GroupKind; scope?: MaterialScope; groupId?: string; enabled?: boolean }

export const useMaterialList = ({ kind, scope = 'enterprise', groupId = '', enabled }: Which) =>
  usePagedList<Material>({
    key: ['records', 'materials', kind, scope, groupId],
    read: offset =>
      customerRequest('GET', `/materials/${kind}${queryOf({ scope, offset, limit: PAGE, group_id: groupId })}`),
    size: PAGE,
    enabled,
    retry: false,
  })

/** The groups of a scope. The first is selected until the user chooses another. */
export function useMaterialGroups(kind: GroupKind | undefined, scope: MaterialScope) {
  const list = useMaterialList({ kind: kind ?? 'tag_group', scope, enabled: kind !== undefined })
  /** Null until there is a group; an empty text stands for all items. */
  const [chosen, choose] = useState<string | null>(null)
  const [seen, setSeen] = useState<readonly Material[] | null>(null)
  const isThere = kind !== undefined && !list.loading && !list.failure
  if (isThere && list.rows !== seen) {
    setSeen(list.rows)
    if (chosen !== '' && !list.rows.some(({ id }) => id === chosen)) choose(list.rows[0]?.id ?? null)
  }
  return {
    list,
    groupId: chosen ?? '',
    choose,
    /** The selected group isn't known yet. */
    pending: kind !== undefined && list.loading,
  }
}
