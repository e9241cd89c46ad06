/*
 * Checks that switching a role's list off keeps its entries for a later switch-on, and that
 * several names of one hidden field collapse into a single id, for stored lists as for offered
 * choices.
 */
import { describe, expect, it } from 'vitest'
import { hiddenFieldChoices, isSelected, shownHiddenFields, withSelected } from '#common/channels/team.ts'

describe('a role’s data', () => {
  it('counts a list that nobody has switched, and keeps one that is switched off', () => {
    const scope = { mode: 'specified', group_ids: ['a'] } as const
    expect(isSelected({ ...scope, group_ids: ['a'] }, 'group_ids')).toBe(true)
    const off = withSelected({ ...scope, group_ids: ['a'] }, 'group_ids', false)
    expect(isSelected(off, 'group_ids')).toBe(false)
    expect(off.group_ids).toEqual(['a'])
  })

  it('knows phone and WeChat by both of their names', () => {
    expect(shownHiddenFields(['tel', 'phone', 'weixin', 'birthday'])).toEqual(['phone', 'wechat', 'birthday'])
    // The field without a key yields no choice, whereas `wechat` is offered although no given
    // field names it.
    const fields = [{ key: 'tel', name: '电话' }, { name: '无' }, { key: 'birthday', name: '生日' }]
    expect(hiddenFieldChoices(fields).map(({ id }) => id)).toEqual(['phone', 'wechat', 'birthday'])
  })
})
