/*
 * Lets the user describe a voice, order candidates' worth of settings and judge the results beside
 * the form. The form keeps no copy of its values: each change goes to `creation`, and the new
 * values come back through `state`. Local state holds only which candidate waits for a confirmed
 * removal and which one had its save button pressed. A candidate is playable once its job has an
 * artifact, and can be saved once the job has succeeded.
 */
import { AudioLines, ChevronDown, X } from 'lucide-react'
import { useState } from 'react'
import { codePointLength } from '#common/checks.ts'
import { hasEnded } from '#common/creation/jobs.ts'
import { voiceCreationTemplates } from '#ui/creation/model/voice/creation.ts'
import { VoiceReferencePlayer } from '#ui/creation/pieces/index.ts'
import {
  Button,
  Choices,
  ConfirmDialog,
  DialogBody,
  Field,
  Input,
  intoView,
  NativeSelect,
  Spinner,
  Textarea,
  Tool,
} from '#ui/kit/parts/index.ts'
import { type Candidate, type CreationState, isBusy, isDescriptionLocked, limits, tunings } from './state.ts'
import type { VoiceCreation } from './voice-creation.ts'

type Props = { state: CreationState; creation: VoiceCreation }

/** The form for a voice made from a description. */
export function DescriptionForm({ state, creation }: Props) {
  const { template, prompt, tuning, name } = state
  // Locks template, description and tuning together. The name follows `isBusy` instead, so it can
  // stay editable while the description is locked. In the tuning, an empty value stands for 按描述,
  // and a change replaces one entry and keeps the others.
  const locked = isDescriptionLocked(state)
  return (
    <div className="from-description">
      <DialogBody className="stack">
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
      </DialogBody>
      <Candidates state={state} creation={creation} />
    </div>
  )
}

/** Stands beside the description: a candidate out of sight would lead to another paid order. */
function Candidates({ state, creation }: Props) {
  const { candidates } = state
  // The candidate whose removal awaits an answer; the dialog is open as long as there is one. It
  // is cleared on confirming and on cancelling.
  const [removing, setRemoving] = useState<Candidate>()
  return (
    <>
      {candidates.length === 0 ? (
        <div className="voice-candidates face">
          <AudioLines className="icon" aria-hidden="true" />
          <p>创建后在这里试听，满意再保存</p>
        </div>
      ) : (
        <CandidateList state={state} creation={creation} onRemove={setRemoving} />
      )}
      <ConfirmDialog
        open={removing !== undefined}
        title="移除这个声音？"
        text="它还没有保存，移除后不能恢复，再次创建会重新计费。"
        confirmLabel="移除"
        destructive
        onConfirm={() => {
          if (removing) creation.description.remove(removing)
          setRemoving(undefined)
        }}
        onCancel={() => setRemoving(undefined)}
      />
    </>
  )
}

function CandidateList({ state, creation, onRemove }: Props & { onRemove(candidate: Candidate): void }) {
  const { candidates } = state
  // `state.doing` tells that a save is running but not for which candidate, so the pressed id is
  // kept here. It is never reset, which does no harm, as it counts only during a save.
  const [pressed, setPressed] = useState('')
  return (
    <ol className="voice-candidates scrolls">
      {candidates.map((candidate, index) => {
        // New candidates stand last. The newest carries the `intoView` ref and the filled button,
        // and passes both on when another is added.
        const isNewest = index === candidates.length - 1
        // Keeps the pressed button out of the disabled state, so it shows its progress while the
        // buttons of the other candidates are blocked.
        const isSaving = state.doing === 'save' && pressed === candidate.id
        return (
          <li key={candidate.id} ref={isNewest ? intoView : undefined}>
            <div className="beside">
              <h3>
                <span className="cut">{candidate.name}</span> · {index + 1}
              </h3>
              <Tool
                label={`移除${candidate.name} · ${index + 1}`}
                tip="移除"
                className="push"
                disabled={isBusy(state)}
                onClick={() => onRemove(candidate)}
              >
                <X className="icon" />
              </Tool>
              <Button
                size="sm"
                variant={isNewest ? 'default' : 'outline'}
                busy={isSaving}
                disabled={(isBusy(state) && !isSaving) || candidate.job?.status !== 'succeeded'}
                onClick={() => {
                  // Set before the save starts, so the busy mark falls on this candidate and not
                  // on one pressed earlier.
                  setPressed(candidate.id)
                  void creation.description.save(candidate)
                }}
              >
                保存并使用
              </Button>
            </div>
            <Trial candidate={candidate} />
          </li>
        )
      })}
    </ol>
  )
}

function Trial({ candidate: { job } }: { candidate: Candidate }) {
  // The order of the checks matters: an artifact wins whatever the status is.
  if (job?.artifact_id) return <VoiceReferencePlayer id={job.artifact_id} />
  // Ended without an artifact means there is nothing to play. A candidate that has no job yet
  // falls through to the waiting line, with the default label.
  if (job && hasEnded(job)) return <p className="trouble">候选试听未能生成</p>
  return (
    <p className="beside quiet" role="status">
      <Spinner />
      {job?.progress?.label || '正在准备候选试听'}
    </p>
  )
}
