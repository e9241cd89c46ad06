import { ChevronDown } from 'lucide-react'
import { codePointLength } from '#common/checks.ts'
import { voiceCreationTemplates } from '#ui/creation/model/voice/creation.ts'
import { Button, Choices, Field, Input, NativeSelect, Spinner, Textarea } from '#ui/frame/parts/index.ts'
import { VoiceReferencePlayer } from '../../shared/index.ts'
import { type Candidate, limits } from './records.ts'
import { type CreationState, canCreate, createLabel, isBusy, isDescriptionLocked, tunings } from './state.ts'
import type { VoiceCreation } from './voice-creation.ts'

type Props = { state: CreationState; creation: VoiceCreation }

/** A voice that sounds as the user describes it. */
export function DescriptionForm({ state, creation }: Props) {
  const { template, prompt, tuning, name, doing, candidates } = state
  const locked = isDescriptionLocked(state)
  return (
    <div className="stack from-description">
      <Choices
        label="声音模板"
        value={template}
        options={voiceCreationTemplates.map(each => ({ value: each.id, label: each.name, disabled: locked }))}
        onChange={creation.description.choose}
      />
      <Field
        label={
          <>
            声音描述
            <small className="push">
              {codePointLength(prompt)}/{limits.prompt}
            </small>
          </>
        }
      >
        <Textarea
          aria-label="声音描述"
          rows={3}
          maxLength={limits.prompt}
          value={prompt}
          disabled={locked}
          onChange={({ target }) => creation.set({ prompt: target.value })}
        />
      </Field>
      <details className="more">
        <summary>
          细调声音
          <ChevronDown className="icon" aria-hidden="true" />
        </summary>
        <div className="voice-tuning">
          {tunings.map(({ id, label, values }) => (
            <Field key={id} label={label}>
              <NativeSelect
                value={tuning[id] ?? ''}
                disabled={locked}
                onChange={({ target }) => creation.set({ tuning: { ...tuning, [id]: target.value } })}
              >
                <option value="">按描述</option>
                {values.map(value => (
                  <option key={value}>{value}</option>
                ))}
              </NativeSelect>
            </Field>
          ))}
        </div>
      </details>
      <Field label="声音名称">
        <Input
          aria-label="新声音名称"
          value={name}
          maxLength={limits.name}
          disabled={isBusy(state)}
          onChange={({ target }) => creation.set({ name: target.value })}
        />
      </Field>
      <Button
        variant={candidates.length ? 'secondary' : 'default'}
        busy={doing === 'create'}
        disabled={doing !== 'create' && !canCreate(state)}
        onClick={() => void creation.description.create()}
      >
        {createLabel(state)}
      </Button>
      {candidates.length > 0 && (
        <ol className="stack">
          {candidates.map((candidate, index) => (
            <li key={candidate.id} className="voice-candidate">
              <div className="beside">
                <h3 className="cut">
                  {candidate.name} · {index + 1}
                </h3>
                <Button
                  size="sm"
                  variant={index === candidates.length - 1 ? 'default' : 'outline'}
                  className="push"
                  disabled={isBusy(state) || candidate.job?.status !== 'succeeded'}
                  onClick={() => void creation.description.save(candidate)}
                >
                  保存并使用
                </Button>
              </div>
              <Trial candidate={candidate} />
            </li>
          ))}
        </ol>
      )}
    </div>
  )
}

function Trial({ candidate: { job } }: { candidate: Candidate }) {
  if (job?.artifact_id) return <VoiceReferencePlayer id={job.artifact_id} />
  if (job?.status === 'failed') return <p className="trouble">候选试听未能生成</p>
  return (
    <p className="beside quiet" role="status">
      <Spinner />
      {job?.progress?.label || '正在准备候选试听'}
    </p>
  )
}
