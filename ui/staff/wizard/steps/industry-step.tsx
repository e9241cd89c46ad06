/*
 * Shows the industries as picture cards, followed by a card for the generic template and, once an
 * industry with scenes is set, the choice of scene. Choices go through the draft helpers to
 * onChange; the generic card calls onGeneric and leaves the draft alone.
 */
import { createElement } from 'react'
import type { StaffData } from '#common/staff/records.ts'
import { PersonaPortrait } from '#ui/kit/drawings/index.ts'
import { Choices, MediaCard, MediaGrid } from '#ui/kit/parts/index.ts'
import { chooseIndustry, chooseScene } from '../draft.ts'
import { industryPicture } from '../industry-picture.ts'
import { StepHead } from './step-head.tsx'

/**
 * The three flags act apart: held disables the industry cards and scenes, creating disables the
 * generic card alone, and unclear changes that card's title but not what it calls.
 */
type IndustryStepProps = {
  scenes: Readonly<Record<string, readonly string[]>>
  data: StaffData
  held: boolean
  creating: boolean
  unclear: boolean
  onChange(data: StaffData): void
  onGeneric(): void
}

export function IndustryStep({ scenes, data, held, creating, unclear, onChange, onGeneric }: IndustryStepProps) {
  // This is undefined while data.industry is no key of scenes, such as before a choice, and the
  // scene section is then left out.
  const offered = scenes[data.industry]
  return (
    <>
      <StepHead title="选择 AI 员工 所在的行业" />
      <MediaGrid label="行业">
        {Object.keys(scenes).map(industry => (
          <MediaCard
            key={industry}
            picture={createElement(industryPicture(industry), { whole: true })}
            ratio="3 / 2"
            title={industry}
            chosen={industry === data.industry}
            disabled={held}
            onClick={() => onChange(chooseIndustry(data, industry))}
          />
        ))}
        <MediaCard
          picture={
            <span className="staff-generic">
              <PersonaPortrait persona="Vensu" size={140} />
            </span>
          }
          ratio="3 / 2"
          title={unclear ? '查询原创建请求' : '没找到合适的？'}
          text="使用通用模板"
          disabled={creating}
          onClick={onGeneric}
        />
      </MediaGrid>
      {offered && (
        <section className="stack">
          <h2>场景</h2>
          <Choices
            label="场景"
            value={data.sub_industry}
            options={offered.map(scene => ({ value: scene, label: scene, disabled: held }))}
            onChange={scene => onChange(chooseScene(data, scene))}
          />
        </section>
      )}
    </>
  )
}
