/*
 * Chooses how effects are put on the video, in one of two modes. The mode belongs to the caller
 * and comes back through onMode, while the style, grade and template are read from the shared
 * workflow. Automatic mode offers a grid of style cards; custom mode offers rows that open a
 * picker. A note between them warns when something else takes precedence over these choices.
 */
import { useState } from 'react'
import { colorGradeLabel } from '#common/creation/effects.ts'
import type { WorkflowState } from '#ui/creation/model/workflow/state.ts'
import { SegmentedButtons } from '#ui/creation/pieces/index.ts'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { MediaCard, MediaGrid } from '#ui/kit/parts/index.ts'
import {
  EffectPickerDialog,
  type EffectPickerType,
  QuickEffectRow,
  STYLE_PACKAGING_NAMES,
  StylePreviewTile,
  useCustomStyles,
} from '#ui/packaging/index.ts'
import { Step } from './pieces.tsx'

/**
 * Taken from the workflow state, so the modes here can't drift from the ones stored there.
 */
export type EffectsMode = WorkflowState['effectsMode']

/** What is laid over the video: what the account's defaults say, or what is switched on here. */
export const EffectsStep = ({ mode, onMode }: { mode: EffectsMode; onMode(mode: EffectsMode): void }) => (
  <Step number="03" name="特效">
    <div className="beside mode">
      <SegmentedButtons
        label="特效方式"
        items={['全自动', '自定义']}
        value={mode === 'auto' ? '全自动' : '自定义'}
        onChange={name => onMode(name === '全自动' ? 'auto' : 'custom')}
      />
      <Precedence mode={mode} />
    </div>
    {mode === 'auto' ? <StyleCards /> : <EffectSwitches />}
  </Step>
)

/** Says what the video will follow in place of the choices below, before it is paid for. */
function Precedence({ mode }: { mode: EffectsMode }) {
  const { packagingTemplate } = useWorkflow().state
  // Custom mode needs a note only when a packaging template is on. Automatic mode goes on to show
  // its own note, with or without a template.
  if (mode === 'custom' && !packagingTemplate) return null
  return (
    <p className="small quiet">
      {mode === 'auto'
        ? '成片以账号的默认设置为准；要指定风格，请选“自定义”。'
        : '已开启网感包装模板，画面效果以模板为准；可在“特效包装”中关闭。'}
    </p>
  )
}

function StyleCards() {
  // A click writes to the workflow at once, so the marked card follows from the stored style name
  // and needs no local state.
  const { state, update } = useWorkflow()
  return (
    <MediaGrid label="风格包装" least={84}>
      {STYLE_PACKAGING_NAMES.map((name, index) => (
        <MediaCard
          key={name}
          ratio="16 / 9"
          picture={<StylePreviewTile index={index} />}
          title={name}
          chosen={name === state.effectStyle}
          // Otherwise the picker would go on marking the custom style that was chosen before.
          onClick={() => update({ effectStyle: name, customStyleId: undefined })}
        />
      ))}
    </MediaGrid>
  )
}

function EffectSwitches() {
  const { effectStyle, colorGrade } = useWorkflow().state
  const { items, status } = useCustomStyles()
  // Holds which picker is open; undefined means none. One dialog serves both rows: "风格包装" sets it
  // to style, "达芬奇调色" to grade, and closing resets it.
  const [picker, setPicker] = useState<EffectPickerType>()
  return (
    <div className="switches">
      <QuickEffectRow label="风格包装" value={effectStyle} onChange={() => setPicker('style')} />
      <QuickEffectRow label="达芬奇调色" value={colorGradeLabel(colorGrade)} onChange={() => setPicker('grade')} />
      <QuickEffectRow label="网感大字" />
      <QuickEffectRow label="背景音乐" />
      <EffectPickerDialog
        type={picker}
        customStyles={items}
        customStylesStatus={status}
        onClose={() => setPicker(undefined)}
      />
    </div>
  )
}
