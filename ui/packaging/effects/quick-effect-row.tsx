/*
 * Draws one switch of the one-click dialog with what belongs to it. The label picks the workflow
 * field that the switch reads and writes, and the field decides what stands below: the music
 * selector, a line with the current choice, or nothing.
 */
import { RefreshCw } from 'lucide-react'
import type { ReactNode } from 'react'
import { LabelledSwitch } from '#ui/creation/pieces/index.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, Tool } from '#ui/kit/parts/index.ts'
import { BgmSelector } from '../music/bgm-selector.tsx'
import { switchStyle } from './style/styles.ts'
import './effects.css'

/**
 * The keys are both the visible labels and the values allowed for `label`, so renaming one changes
 * the prop type too.
 */
const switches = { 风格包装: 'styleEnabled', 达芬奇调色: 'gradeEnabled', 网感大字: 'bigText', 背景音乐: 'bgm' } as const

type Props = {
  label: keyof typeof switches
  /** The name of what is chosen. */
  value?: string
  /** Opens the picker. */
  onChange?(): void
  /** Stands before the name. */
  extra?: ReactNode
}

/** One effect of the one-click dialog: its switch, and below it the current choice. */
export function QuickEffectRow({ label, value, onChange, extra }: Props) {
  const { state, update } = useWorkflow()
  const field = switches[label]
  // Switching the style goes through `switchStyle`, which works out the change from the whole
  // state; the others set just their own flag.
  const toggle = (on: boolean) => update(field === 'styleEnabled' ? switchStyle(state, on) : { [field]: on })
  // The music selector appears only while music is on. For style and grade the choice stays
  // visible when switched off, and without a `value` it reads as a random pick.
  return (
    <div className="quick-effect">
      <LabelledSwitch label={label} checked={state[field]} onCheckedChange={toggle} />
      {field === 'bgm' && state.bgm && <BgmSelector compact />}
      {field !== 'bgm' && field !== 'bigText' && (
        <div className="beside">
          {extra}
          <span className="quiet cut">{value || '随机选择'}</span>
          {onChange && (
            <Button variant="outline" size="sm" onClick={onChange}>
              更换
            </Button>
          )}
          {field === 'gradeEnabled' && (
            <Tool label="刷新调色模板" onClick={() => toast.info('当前显示本地模板')}>
              <RefreshCw className="icon" />
            </Tool>
          )}
        </div>
      )}
    </div>
  )
}
