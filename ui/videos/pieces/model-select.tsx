import { memo } from 'react'
import type { CreationModel } from '#common/creation/models.ts'
import type { CreationForm } from '#ui/creation/model/form/form.ts'
import { Field, NativeSelect } from '#ui/kit/parts/index.ts'

type ModelSelectProps = {
  /** The name of the control; its caption is the same everywhere. */
  name: string
  modelId: string
  choices: readonly CreationModel[]
  /** In place of a model that isn't offered any more. */
  missing: string
  update(change: Partial<CreationForm>): void
}

/** "生成模型". A model that always makes sound switches it on. */
export const ModelSelect = memo(function ModelSelect({ name, modelId, choices, missing, update }: ModelSelectProps) {
  function choose(id: string) {
    const model = choices.find(each => each.id === id)
    if (!model) return
    const { audio, adapter } = model.capabilities
    update({
      modelId: id,
      ...(audio === 'native' && { audio: true }),
      // Only this one has the control with which it could be changed back.
      ...(adapter !== 'kling_omni' && { storyboard: 'single' }),
    })
  }
  return (
    <Field label="生成模型">
      <NativeSelect aria-label={name} value={modelId} onChange={event => choose(event.target.value)}>
        {!choices.some(({ id }) => id === modelId) && <option value={modelId}>{missing}</option>}
        {choices.map(({ id, name = id }) => (
          <option key={id} value={id}>
            {name}
          </option>
        ))}
      </NativeSelect>
    </Field>
  )
})
