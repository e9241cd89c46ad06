/*
 * Lets the user choose a model and then the resolution, ratio and duration. The options for
 * resolution and duration come from the chosen model's capabilities, and each choice goes to
 * update as a partial form. Changing the model also adjusts settings that the new one lacks.
 */
import type { CreationModel } from '#common/creation/models.ts'
import type { CreationForm } from '#ui/creation/model/form/form.ts'
import { commerceDurationChoices } from '#ui/creation/model/form/models.ts'
import { Failure, Field } from '#ui/kit/parts/index.ts'
import { CommerceSelect } from '../../pieces/commerce-select.tsx'
import { chooseModel } from '../rules.ts'

type ModelPartProps = {
  number: string
  form: CreationForm
  model: CreationModel | undefined
  /**
   * When this is empty, a notice takes the place of all the selects.
   */
  choices: readonly CreationModel[]
  disabled: boolean
  update(change: Partial<CreationForm>): void
}

const plain = (values: readonly string[]) => values.map(value => ({ value, label: value }))

/** Which model makes the video, and how. */
export function ModelPart({ number, form, model, choices, disabled, update }: ModelPartProps) {
  const { modelId, resolution, ratio, duration } = form
  // Without a model there is nothing to offer, so the list is empty while the form keeps its
  // duration.
  const durations = model ? commerceDurationChoices(model.capabilities) : []
  function choose(id: string) {
    const chosen = choices.find(each => each.id === id)
    // chooseModel keeps the resolution if the new model has it and otherwise takes the first on
    // its list: 1080P becomes 480P where only 480P is offered.
    if (chosen) update(chooseModel(form, chosen))
  }
  // Built anew at each render, so options and values always belong to the present model and form.
  const settings = [
    {
      label: '画质',
      value: resolution,
      options: plain(model?.capabilities.resolutions ?? []),
      onChange: (value: string) => update({ resolution: value }),
    },
    {
      label: '画幅',
      value: ratio,
      options: plain(['9:16', '16:9']),
      onChange: (value: string) => update({ ratio: value }),
    },
    {
      label: '视频时长',
      value: String(duration),
      options: durations.map(seconds => ({ value: String(seconds), label: `${seconds} 秒` })),
      // Select values are text, so the seconds are turned back into a number before they reach the
      // form.
      onChange: (value: string) => update({ duration: Number(value) }),
    },
  ]
  return (
    <section className="form-part">
      <header>
        <h2>
          <span className="number">{number}</span>
          模型
        </h2>
      </header>
      {choices.length > 0 ? (
        <>
          <Field label="生成模型">
            <CommerceSelect
              label="生成模型"
              value={modelId}
              options={choices.map(({ id, name = id }) => ({ value: id, label: name }))}
              onChange={choose}
              disabled={disabled}
            />
          </Field>
          <div className="three">
            {settings.map(setting => (
              <Field key={setting.label} label={setting.label}>
                <CommerceSelect {...setting} disabled={disabled} />
              </Field>
            ))}
          </div>
        </>
      ) : (
        <Failure role="status" title="此场景暂无可用模型，请联系管理员完成接入。" />
      )}
    </section>
  )
}
