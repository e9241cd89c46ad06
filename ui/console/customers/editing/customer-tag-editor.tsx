/*
 * Shows the customer's tags as chips and offers a tree in which single tags or whole groups are
 * toggled. Each of these actions computes a complete new list of ids from the ids on the screen
 * and passes it to `change`, which compares the two lists and saves the difference as one change.
 * A failed change comes back through `unsaved`, where the user can save it again or drop it.
 */
import './editing.css'
import { Plus, X } from 'lucide-react'
import type { Customer, CustomerTag } from '#common/console/customers.ts'
import { Button, Popover, PopoverAnchor, PopoverContent, PopoverTrigger, Tool, TreeMenu } from '#ui/kit/parts/index.ts'
import { tagChipColor } from '../../shared/tag-colors.ts'
import { CheckNotice, UnsavedNotice } from './check-notice.tsx'
import { type CustomerWidgetProps, useCustomerWrite, widgetKey } from './use-customer-write.ts'
import { changedAgain, toggledGroup, toggledTag } from './values.ts'

type CustomerTagEditorProps = CustomerWidgetProps & {
  tags: readonly CustomerTag[]
  groups: readonly { id: string; name: string }[]
}

/** The customer's tags: every change is saved at once. */
export const CustomerTagEditor = (props: CustomerTagEditorProps) => <Editor key={widgetKey(props)} {...props} />

/**
 * A missing or malformed `tag_ids` counts as no tags.
 */
const idsOf = ({ data }: Customer): string[] => (Array.isArray(data.tag_ids) ? data.tag_ids : [])

/**
 * Shared by chips and tree, so a tag has the same colour in both.
 */
const nameIn = ({ name, data }: CustomerTag) => (
  <span className="cut" style={{ color: tagChipColor(data.color) }}>
    {name}
  </span>
)

function Editor({ tags, groups, ...props }: CustomerTagEditorProps) {
  const { locked, busy, unclear, unsaved, save, drop, check } = useCustomerWrite(props, 'tags', {
    rule: 'with conflict',
  })
  const failed = unsaved.find(({ part }) => part === 'tags')
  const ids = idsOf(props.customer)
  // Follows the order of the customer's ids. An id without a matching tag gets no chip but remains
  // in `ids`, from which the next list is made.
  const own = ids.flatMap(id => tags.find(tag => tag.id === id) ?? [])
  // Follows the order of `tags` instead, and leaves out ids it doesn't find.
  const namesOf = (some: string[]) => tags.flatMap(({ id, name }) => (some.includes(id) ? name : [])).join('、')
  // With tags a and b on the customer and b and c in `next`, c is added and a removed: the id
  // becomes "a,c" and `what` names both steps. Since the ids are sorted, adding a tag and removing
  // it again give the same id.
  function change(next: string[]) {
    if (locked) return
    const added = next.filter(id => !ids.includes(id))
    const removed = ids.filter(id => !next.includes(id))
    const what = [added.length && `添加标签 ${namesOf(added)}`, removed.length && `移除标签 ${namesOf(removed)}`]
    void save({
      id: [...added, ...removed].sort().join(),
      part: 'tags',
      what: what.filter(Boolean).join('，'),
      // Gets the lists from before and after the click along with the tags of the customer passed
      // in, so the change can be worked out on a newer record than the one on the screen. An empty
      // result is returned as it is, without a `tag_ids` object around it.
      of(customer) {
        const tag_ids = changedAgain(ids, next, idsOf(customer))
        return tag_ids && { tag_ids }
      },
    })
  }
  // Tags without a group are collected under "ungrouped", the same id that their category has
  // below.
  const itemsOf = (group: string) =>
    tags
      .filter(({ data }) => (data.group_id || 'ungrouped') === group)
      .map(tag => ({ id: tag.id, name: tag.name, label: nameIn(tag), checked: ids.includes(tag.id) }))
  const loose = itemsOf('ungrouped')
  // Groups from `groups` are listed even when they have no tags; the category for ungrouped tags
  // comes last and only if it has some.
  const categories = [
    ...groups.map(({ id, name }) => ({ id, name, items: itemsOf(id) })),
    ...(loose.length ? [{ id: 'ungrouped', name: '未分组', items: loose }] : []),
  ]

  return (
    <div className="customer-tags" aria-busy={busy || undefined}>
      <Popover>
        <PopoverAnchor className="customer-chips">
          {own.map(tag => (
            <span key={tag.id} className="tag" title={tag.name}>
              {nameIn(tag)}
              <button
                type="button"
                aria-label={`移除标签 ${tag.name}`}
                disabled={locked}
                onClick={() => change(toggledTag(ids, tag.id))}
              >
                <X className="icon" />
              </button>
            </span>
          ))}
          <PopoverTrigger asChild disabled={locked}>
            {own.length ? (
              <Tool label="添加标签">
                <Plus className="icon" />
              </Tool>
            ) : (
              <Button variant="link">
                <Plus className="icon" />
                添加标签
              </Button>
            )}
          </PopoverTrigger>
        </PopoverAnchor>
        {/* Beside the tags: "+" moves with each new one. */}
        <PopoverContent className="tree" aria-label="添加标签" side="left" align="start">
          <TreeMenu
            groups={categories}
            search={{ label: '搜索顾客标签', placeholder: '搜索...', maxLength: 100 }}
            empty="暂无数据"
            disabled={locked}
            onItem={({ id }) => change(toggledTag(ids, id))}
            onGroup={({ items }) =>
              items.length > 0 &&
              change(
                toggledGroup(
                  ids,
                  items.map(({ id }) => id),
                ),
              )
            }
          />
        </PopoverContent>
      </Popover>
      {unclear && <CheckNotice text="标签保存状态已改变，请核对当前值。" busy={busy} onCheck={() => void check()} />}
      {failed && !unclear && (
        <UnsavedNotice what={failed.what} busy={busy} onSave={() => void save(failed)} onDrop={() => drop(failed)} />
      )}
    </div>
  )
}
