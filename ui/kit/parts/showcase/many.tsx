/*
 * Renders pickers for several of many values, a list that can be reordered, and tabs over
 * scrolling sections. The checklist, the menu and the two-level tree all read and write one array
 * of chosen ids, so a tick in one shows in the others that offer the same id. The column list is
 * separate: useReorder gets it with a setter, supplies the props of each row and a status text,
 * and a new order comes back through the state.
 */
import { GripVertical } from 'lucide-react'
import { useState } from 'react'
import {
  Button,
  ChecklistPicker,
  DateTimeInput,
  Field,
  Menu,
  MenuCheckItem,
  MenuContent,
  MenuTrigger,
  Popover,
  PopoverContent,
  PopoverTrigger,
  ScrollTabs,
  TreeMenu,
  useReorder,
} from '../index.ts'
import { Sheet } from './sheet.tsx'

/**
 * Each text also serves as id and as React key, so no text may occur twice.
 */
const tastes = ['少糖', '茶味', '咸口', '全麦', '不要坚果', '加奶油', '不要奶油', '多放水果', '少冰']
const named = (names: readonly string[]) => names.map(name => ({ id: name, name }))
/**
 * The last group has no names, so the tree gets an empty items array for it and its tab section
 * has just a heading.
 */
const groups = [
  { id: '需求', name: '需求', names: ['生日蛋糕', '企业茶歇'] },
  { id: '口味', name: '口味', names: tastes },
  { id: '跟进', name: '跟进', names: [] },
]

/** Several of many, in groups and in an order. */
export function Many() {
  // Holds ids from any group. 生日蛋糕 can get in through the tree although the checklist doesn't
  // offer it.
  const [chosen, setChosen] = useState<string[]>(['少糖'])
  const [time, setTime] = useState(1_767_225_600)
  const [columns, setColumns] = useState(['姓名', '电话', '微信', '标签'])
  const order = useReorder({
    list: columns,
    idOf: name => name,
    nameOf: name => name,
    // Only 姓名 counts as fixed; the other three columns return false.
    isFixed: name => name === '姓名',
    onChange: setColumns,
  })
  // Removes an id that is present and appends one that isn't: from ['少糖'], 茶味 gives ['少糖', '茶味'],
  // and a second press gives ['少糖'] again. Both branches build a new array, because React skips
  // the update when it gets the same array back.
  const toggle = (id: string) => setChosen(chosen.includes(id) ? chosen.filter(each => each !== id) : [...chosen, id])
  return (
    <Sheet title="多选与排序">
      <div className="two">
        <Field label="口味">
          <ChecklistPicker label="口味" options={named(tastes)} value={chosen} onChange={setChosen} />
        </Field>
        <Field label="取货时间">
          <DateTimeInput value={time} onChange={setTime} />
        </Field>
      </div>
      <div className="beside">
        <Menu>
          <MenuTrigger asChild>
            <Button variant="outline">可以多选的菜单</Button>
          </MenuTrigger>
          <MenuContent align="start">
            {tastes.slice(0, 4).map(name => (
              <MenuCheckItem key={name} checked={chosen.includes(name)} onCheckedChange={() => toggle(name)}>
                {name}
              </MenuCheckItem>
            ))}
          </MenuContent>
        </Menu>
        <Popover>
          <PopoverTrigger asChild>
            <Button variant="outline">两级菜单</Button>
          </PopoverTrigger>
          <PopoverContent className="tree" align="start" aria-label="标签">
            <TreeMenu
              groups={groups.map(({ names, ...group }) => ({
                ...group,
                items: named(names).map(item => ({ ...item, checked: chosen.includes(item.id) })),
              }))}
              search={{ label: '搜索标签', placeholder: '搜索...' }}
              empty="暂无数据"
              onItem={({ id }) => toggle(id)}
            />
          </PopoverContent>
        </Popover>
      </div>
      <ul>
        {columns.map(name => (
          <li key={name} className="row" {...order.entry(name)}>
            <GripVertical className="icon" aria-hidden="true" />
            {name}
          </li>
        ))}
      </ul>
      <p className="only-spoken" role="status">
        {order.status}
      </p>
      <div style={{ height: 160, overflow: 'auto' }}>
        <ScrollTabs label="章节" tabs={groups.map(({ id, name }) => [id, name] as const)}>
          {groups.map(({ id, names }) => (
            <section key={id} data-tab={id}>
              <h3>{id}</h3>
              {names.map(name => (
                <p key={name}>{name}</p>
              ))}
            </section>
          ))}
        </ScrollTabs>
      </div>
    </Sheet>
  )
}
