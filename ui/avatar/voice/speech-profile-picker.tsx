/*
 * Offers the languages and dialects that the speech service reports as selectable and writes the
 * choice to the workflow state. Until the capabilities are ready, the default profile is the only
 * entry. One select element and one issue text are built first and then placed in either the
 * compact or the full layout.
 */
import { CircleHelp, Languages } from 'lucide-react'
import { useEffect, useId } from 'react'
import { DEFAULT_SPEECH_PROFILE, speechProfileLabels } from '#common/creation/speech.ts'
import { selectableSpeechProfiles, speechProfileIssue } from '#ui/creation/model/voice/profiles.ts'
import { changeSpeechProfile } from '#ui/creation/model/workflow/changes.ts'
import { useSpeechCapabilities } from '#ui/creation/workspace/speech-capabilities.tsx'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { Button, NativeSelect, Tooltip, TooltipContent, TooltipTrigger } from '#ui/kit/parts/index.ts'

/**
 * The list for the time without an answer; an unknown label becomes ''.
 */
const onlyUsual = [{ id: DEFAULT_SPEECH_PROFILE, label: speechProfileLabels.get(DEFAULT_SPEECH_PROFILE) ?? '' }]
const HINT = '请使用目标方言或语种的文案，配音不会自动翻译。'

/** Selects the language or dialect that is spoken; `compact` fits into a heading. */
export function SpeechProfilePicker({ compact = false }: { compact?: boolean }) {
  const { state, update } = useWorkflow()
  const { state: speech, refresh } = useSpeechCapabilities()
  const id = useId()
  const offered = speech.phase === 'ready' && speech.response ? selectableSpeechProfiles(speech.response) : onlyUsual
  // A stored profile that isn't offered gives '', which shows the disabled placeholder. The stored
  // value stays: with 'en' stored and just another default on offer, nothing looks selected until
  // the user picks an entry.
  const chosen = offered.find(profile => profile.id === state.speechProfile)?.id ?? ''
  // Judged by the stored profile, not by `chosen`, so a profile missing from the list can still be
  // explained.
  const issue = speechProfileIssue(speech, state.speechProfile)
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the page is opened, as the failure says
  useEffect(() => {
    // With `speech.phase` as a dependency, a retry that fails again could start the next one
    // without end.
    if (speech.phase === 'unavailable') void refresh()
  }, [])

  const select = (
    <NativeSelect
      id={id}
      aria-label="配音方言或语种"
      aria-invalid={issue !== '' || undefined}
      aria-describedby={issue ? `${id}issue` : undefined}
      value={chosen}
      onChange={({ target }) => update(before => changeSpeechProfile(before, target.value))}
    >
      {!chosen && (
        <option value="" disabled>
          请选择语种
        </option>
      )}
      {offered.map(profile => (
        <option key={profile.id} value={profile.id}>
          {profile.label}
        </option>
      ))}
    </NativeSelect>
  )
  // The id must match `aria-describedby` of the select, which is set under the same condition.
  const trouble = issue && (
    <small id={`${id}issue`} className="small trouble" role="alert">
      {issue}
    </small>
  )
  // A heading has no room for the tooltip button, so the hint becomes the label's title.
  if (compact)
    return (
      <div className="speech-profile">
        <label htmlFor={id} title={HINT}>
          <Languages className="icon" aria-hidden="true" />
          {select}
        </label>
        {trouble}
      </div>
    )
  return (
    <div className="field">
      <div className="beside">
        <label htmlFor={id}>选择语种/方言</label>
        <Tooltip delayDuration={200}>
          <TooltipTrigger asChild>
            <Button variant="ghost" size="icon" aria-label="配音文案提示">
              <CircleHelp className="icon" />
            </Button>
          </TooltipTrigger>
          <TooltipContent side="top">{HINT}</TooltipContent>
        </Tooltip>
      </div>
      {select}
      {trouble}
    </div>
  )
}
