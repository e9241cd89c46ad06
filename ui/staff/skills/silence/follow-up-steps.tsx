/*
 * Edits an ordered list of follow-ups, each with a wait in seconds and either a fixed text or
 * reference scripts. No state is held here: the list comes in through `steps`, an edit builds a
 * new array for `onChange`, and the screen changes once the parent passes that array back. Step
 * reports just the changed part, which FollowUpSteps merges into the step at that index. Scripts
 * does likewise one level down, with lists of strings.
 */
import { Plus, Trash2 } from 'lucide-react'
import { newFollowupStep, type SilenceStep } from '#common/staff/skills.ts'
import { Options } from '#ui/console/shared/options.tsx'
import { Button, NativeSelect, NumberInput, RemoveTool, Textarea } from '#ui/kit/parts/index.ts'
import { FOLLOWUP_CONTENT_MODES } from '#ui/staff/shared/vocabularies.ts'

type FollowUpStepsProps = {
  /** Whose they are; begins the names of the controls. */
  owner: string
  steps: readonly SilenceStep[]
  /**
   * Gets the whole new list rather than the change. It is built with `with`, `toSpliced` or
   * spreading, which leave the `steps` passed in untouched.
   */
  onChange(steps: SilenceStep[]): void
}

/** What is said into a customer's silence, one after another. */
export const FollowUpSteps = ({ owner, steps, onChange }: FollowUpStepsProps) => (
  <div className="stack">
    <h4>追问内容</h4>
    {steps.length > 0 && (
      <ol className="stack follow-ups">
        {steps.map((step, index) => (
          <Step
            // biome-ignore lint/suspicious/noArrayIndexKey: a step is its place
            key={index}
            name={`${owner}第${index + 1}次`}
            place={index + 1}
            step={step}
            put={part => onChange(steps.with(index, { ...step, ...part }))}
            remove={() => onChange(steps.toSpliced(index, 1))}
          />
        ))}
      </ol>
    )}
    <Button variant="link" className="start" onClick={() => onChange([...steps, newFollowupStep()])}>
      <Plus className="icon" />
      添加追问
    </Button>
  </div>
)

type StepProps = {
  /**
   * Begins the accessible names of the controls, so that those of several steps differ: the owner
   * 所有沉默客户 at index 0 gives 所有沉默客户第1次.
   */
  name: string
  place: number
  step: SilenceStep
  /**
   * Takes the changed fields alone. They are spread over the current step, so a change of mode
   * keeps the `text` and `scripts` entered under another mode.
   */
  put(part: Partial<SilenceStep>): void
  remove(): void
}

const Step = ({ name, place, step, put, remove }: StepProps) => (
  <li className="skill-entry">
    <header className="beside">
      <span className="small quiet">第{place}次追问，等待时间 (秒)</span>
      <RemoveTool className="push" label={`删除${name}追问`} onClick={remove}>
        <Trash2 className="icon" />
      </RemoveTool>
    </header>
    <div className="follow-up-how">
      <NumberInput
        aria-label={`${name}等待时间`}
        min={0}
        empty={null}
        value={step.seconds}
        onChange={seconds => put({ seconds })}
      />
      <NativeSelect
        aria-label={`${name}内容方式`}
        value={step.mode}
        onChange={({ target }) => {
          // The element's value is a plain string. Looking it up in the vocabulary gives the typed
          // id, and a value that isn't listed changes nothing.
          const mode = FOLLOWUP_CONTENT_MODES.find(([id]) => id === target.value)?.[0]
          if (mode) put({ mode })
        }}
      >
        <Options options={FOLLOWUP_CONTENT_MODES} />
      </NativeSelect>
    </div>
    {step.mode === 'fixed' && (
      <>
        <span className="small quiet">文本</span>
        <Textarea
          aria-label={`${name}消息内容`}
          placeholder="输入消息内容"
          value={step.text}
          onChange={event => put({ text: event.target.value })}
        />
      </>
    )}
    {step.mode === 'reference' && (
      <Scripts name={name} scripts={step.scripts ?? ['']} onChange={scripts => put({ scripts })} />
    )}
  </li>
)

type ScriptsProps = { name: string; scripts: readonly string[]; onChange(scripts: string[]): void }

/**
 * An absent list arrives from Step as `['']`, so one blank box shows before anything is stored. A
 * list emptied by removing its last script stays `[]` and shows just the button to add one.
 */
const Scripts = ({ name, scripts, onChange }: ScriptsProps) => (
  <>
    {scripts.map((script, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: a script is its place
      <div key={index} className="follow-up-script">
        <Textarea
          aria-label={`${name}参考话术${index + 1}`}
          placeholder="请输入参考话术"
          value={script}
          onChange={event => onChange(scripts.with(index, event.target.value))}
        />
        <RemoveTool label={`删除参考话术${index + 1}`} onClick={() => onChange(scripts.toSpliced(index, 1))}>
          <Trash2 className="icon" />
        </RemoveTool>
      </div>
    ))}
    <Button variant="link" className="start small" onClick={() => onChange([...scripts, ''])}>
      <Plus className="icon" />
      添加参考话术
    </Button>
  </>
)
