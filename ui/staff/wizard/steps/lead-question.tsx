/*
 * Shows one question of the lead dialogue with its options and its place in the sequence.
 */
import type { StaffData } from '#common/staff/records.ts'
import { LEAD_STEPS, type LeadStep } from '../lead-steps.ts'
import { OptionCards } from '../option-cards.tsx'
import { StepHead } from './step-head.tsx'

type LeadQuestionProps = { step: LeadStep; data: StaffData; onChange(data: StaffData): void }

/**
 * The step must be an element of LEAD_STEPS itself, since indexOf compares by identity: the first
 * shows 1, a copy would show 0. An answer replaces the value under step.key in a copy of the
 * draft.
 */
export const LeadQuestion = ({ step, data, onChange }: LeadQuestionProps) => (
  <>
    <StepHead title="设计 AI 的获线对话">
      <p className="quiet">{data.template} · 获取线索</p>
    </StepHead>
    <section className="stack">
      <header className="staff-question">
        <span className="badge">
          {LEAD_STEPS.indexOf(step) + 1} / {LEAD_STEPS.length}
        </span>
        <h2>{step.question}</h2>
        <p className="quiet">{step.hint}</p>
      </header>
      <OptionCards
        label={step.question}
        value={data[step.key]}
        options={step.options}
        onChange={value => onChange({ ...data, [step.key]: value })}
      />
    </section>
  </>
)
