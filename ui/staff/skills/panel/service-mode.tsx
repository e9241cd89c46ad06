/*
 * Lets the user choose between answering only and collecting information, and shows the field list
 * for collecting. Edits go up as partial skills.
 */
import type { ServiceSkill } from '#common/staff/skills.ts'
import type { FieldChoices } from '../rules.ts'
import { StaffFieldListEditor } from './staff-field-list-editor.tsx'
import { WayChoice } from './way-choice.tsx'

type ServiceModeProps = {
  skill: ServiceSkill
  choices: FieldChoices
  /**
   * Is expected to merge: changing the mode sends no `fields`, so they are there again when the
   * user returns to collecting.
   */
  put(part: ServiceSkill): void
}

/** Whether customers are only answered, or asked, too. */
export function ServiceMode({ skill, choices, put }: ServiceModeProps) {
  const { mode = 'normal', fields = [] } = skill
  return (
    <>
      <WayChoice
        label="服务模式"
        value={mode}
        ways={[
          ['normal', '只服务', '解答顾客问题，不主动追问'],
          ['collect', '服务和收集', '服务过程中主动收集顾客信息'],
        ]}
        onChange={next => put({ mode: next })}
      />
      {mode === 'collect' && (
        <StaffFieldListEditor active fields={fields} choices={choices} onChange={next => put({ fields: next })} />
      )}
    </>
  )
}
