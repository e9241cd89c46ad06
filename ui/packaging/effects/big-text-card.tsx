/*
 * Offers the built-in text effect as a tile while `bigText` is off and as the current choice while
 * it is on. The tile and the card's settings button open the same dialog, and confirming there
 * sets the flag.
 */
import { Type } from 'lucide-react'
import { useState } from 'react'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { ChoiceDialog, MediaCard } from '#ui/kit/parts/index.ts'
import { EffectChoiceCard, EffectSection } from '../effect-choice.tsx'

const NAME = '内置网感大字'

/**
 * Shared by the card, the tile and the dialog, so the three look alike.
 */
const picture = (
  <span className="big-text">
    <Type className="icon" />
    <b>
      内置<em>网感大字</em>
    </b>
  </span>
)

/** The tab "网感大字". There is only one style, so choosing it means switching it on. */
export function BigTextCard({ disabled }: { disabled: boolean }) {
  const { state, update } = useWorkflow()
  // Kept above both branches, so the dialog doesn't depend on which of them is shown.
  const [open, setOpen] = useState(false)
  // One flag holds both choice and switch: switching off does the same as removing, and the card
  // gives way to the tile.
  return (
    <>
      {state.bigText ? (
        <EffectChoiceCard
          title="网感大字"
          name={NAME}
          description="根据视频内容提炼重点文字，使用已有大字效果自动排版。"
          note="当前提供一种内置效果，实际文字与排版以生成成片为准。"
          chooseLabel="调整设置"
          cover={picture}
          enabled
          disabled={disabled}
          onToggle={on => update({ bigText: on })}
          onChoose={() => setOpen(true)}
          onRemove={() => update({ bigText: false })}
        />
      ) : (
        <EffectSection title="网感大字" description="使用已有内置效果，突出视频中的重点内容。">
          <MediaCard
            ratio="4 / 3"
            picture={picture}
            title={NAME}
            aria-label={`选择${NAME}`}
            disabled={disabled}
            onClick={() => setOpen(true)}
          />
        </EffectSection>
      )}
      <ChoiceDialog
        open={open}
        className="big-text-choice"
        title="选择网感大字"
        text="当前提供内置网感大字，根据内容自动排版。"
        confirmLabel="确认选择"
        confirmDisabled={disabled}
        onConfirm={() => {
          update({ bigText: true })
          setOpen(false)
        }}
        onClose={() => setOpen(false)}
      >
        {picture}
      </ChoiceDialog>
    </>
  )
}
