import { type ReactNode, useEffect } from 'react'
import {
  Checkbox,
  Choices,
  ConfirmDialog,
  catchFocus,
  DialogHeader,
  DialogTitle,
  Segments,
  Tab,
  TabList,
  Tabs,
  Tool,
} from '#ui/kit/parts/index.ts'
import { useWorkspaceValue } from '../../workspace/creation-workspace.tsx'
import './layout.css'

/** A button that is only an icon; `label` is its name and its tip. */
export const IconButton = Tool

/** A dialog header with a centred title above a line. */
export const DialogTitleBar = ({ title }: { title: ReactNode }) => (
  <DialogHeader className="dialog-title-bar">
    <DialogTitle>{title}</DialogTitle>
  </DialogHeader>
)

type SegmentedButtonsProps<Item extends string> = {
  value: Item | undefined
  items: readonly Item[]
  onChange(item: Item): void
  /** The accessible name of the group. */
  label?: string
  disabled?: boolean
}

/** A segmented control for a few short values. */
export const SegmentedButtons = <Item extends string>({
  value,
  items,
  onChange,
  label = '切换',
  disabled = false,
}: SegmentedButtonsProps<Item>) => (
  <Segments
    label={label}
    value={value}
    options={items.map(item => ({ value: item, label: item, disabled }))}
    onChange={onChange}
  />
)

type ChoiceRowProps<Value extends string> = {
  value: Value | undefined
  /** Each value with its label. */
  options: readonly (readonly [value: Value, label: ReactNode])[]
  onChange(value: Value): void
  disabledValues?: readonly Value[]
  label?: string
}

/** A row of buttons to choose one of several values. */
export const ChoiceRow = <Value extends string>({
  value,
  options,
  onChange,
  disabledValues = [],
  label = '选择',
}: ChoiceRowProps<Value>) => (
  <Choices
    label={label}
    value={value}
    options={options.map(([each, text]) => ({ value: each, label: text, disabled: disabledValues.includes(each) }))}
    onChange={onChange}
  />
)

const editModes = [
  ['single', '单条剪辑'],
  ['remix', '智能混剪'],
] as const
export type EditMode = (typeof editModes)[number][0]

type EditModeTabsProps = { value: EditMode; onChange(value: EditMode): void; disabled?: boolean }

/** Tabs between the two editors of filmed videos. Each editor is a screen, so there is no panel for `aria-controls`. */
export function EditModeTabs({ value, onChange, disabled = false }: EditModeTabsProps) {
  // The next editor has tabs of its own, where the keyboard goes on.
  useEffect(() => () => catchFocus(document.querySelector('.edit-modes [aria-selected="true"]')), [])
  return (
    <Tabs value={value} onValueChange={next => onChange(next === 'remix' ? 'remix' : 'single')}>
      <TabList className="edit-modes" aria-label="剪辑方式">
        {editModes.map(([mode, name]) => (
          <Tab key={mode} value={mode} disabled={disabled} aria-controls={undefined}>
            {name}
          </Tab>
        ))}
      </TabList>
    </Tabs>
  )
}

type LabelledSwitchProps = {
  label: string
  description?: string
  checked: boolean
  onCheckedChange(checked: boolean): void
  disabled?: boolean
}

/** A row with a label and a switch. */
export const LabelledSwitch = ({ label, description, checked, onCheckedChange, disabled }: LabelledSwitchProps) => (
  <Checkbox
    className="labelled-switch"
    role="switch"
    aria-label={label}
    checked={checked}
    disabled={disabled}
    onChange={onCheckedChange}
    label={
      <span>
        <b>{label}</b>
        {description && <small className="quiet cut">{description}</small>}
      </span>
    }
  />
)

type Props = {
  open: boolean
  onOpenChange(open: boolean): void
  /** The project stays on this machine and can be edited again. */
  preserveProject?: boolean
  busy: boolean
  onConfirm(): void
}

/** Asks before a project is finished with the plain video, without packaging and cover. */
export function FinishWithOriginalDialog({ open, onOpenChange, preserveProject = false, busy, onConfirm }: Props) {
  const isOpeningNext = useWorkspaceValue('loading')
  return (
    <ConfirmDialog
      // It would cover the sign of the next project, with its "取消".
      open={open && !isOpeningNext}
      title="以原视频完成项目？"
      text={
        preserveProject
          ? '将跳过特效包装、封面设计和发布。原视频和工程都会保留在“我的作品”，之后仍可重新编辑；配音和预览会保存在本机。'
          : '将跳过特效包装、封面设计和发布。原视频会显示在“我的作品”，当前设备的工程草稿将清空。请在有效期内下载。'
      }
      confirmLabel="确认完成"
      cancelLabel="再想想"
      busy={busy}
      onConfirm={onConfirm}
      onCancel={() => onOpenChange(false)}
    />
  )
}
