/*
 * Times a key typed in the longest text of a staff skill. The template with the largest lead skill
 * is planted in the cloud as a colleague's record, then opened through the page like any other.
 */
import { loadStaffTemplates } from '#ui/staff/wizard/templates/index.ts'
import { button, press, startHurried } from '../support/moves.ts'
import { type Rows, withinOneFrame } from '../tools/measures.ts'

const sizeOf = (texts: object) => JSON.stringify(texts).length

/** Typing in the skill with the longest texts of all templates. Every key changes the draft of the whole record. */
export async function rows(): Promise<Rows> {
  const { TEMPLATE_PRESETS } = await loadStaffTemplates()
  const presets = Object.values(TEMPLATE_PRESETS)
  // Sorted from largest to smallest, so the first preset is the heaviest. A preset without a lead
  // skill counts as an empty object.
  const [preset] = presets.sort((one, other) => sizeOf(other.skills.lead ?? {}) - sizeOf(one.skills.lead ?? {}))
  const program = await startHurried()
  const { page, cloud } = program
  await page.getByRole('link', { name: 'AI客服' }).click()
  await button(program, 'AI员工').waitFor()
  cloud.order({ do: 'colleague', kind: 'staff', record: '小麦', data: { ...preset } })
  await press(program, 'AI员工')
  await press(program, /^查看 小麦/)
  await press(program, '技能矩阵')
  await press(program, /^获线/)
  const texts = page.getByRole('region', { name: '编辑·获线' }).getByRole('textbox', { name: '可编辑的 Markdown' })
  // Lengths keep the order of the text boxes: for 40, 900 and 300 the box at index 1 is clicked.
  const lengths = (await texts.allInnerTexts()).map(({ length }) => length)
  const longest = Math.max(...lengths)
  await texts.nth(lengths.indexOf(longest)).click()
  const typing = await withinOneFrame(page, round => page.keyboard.press(round % 2 ? 'Backspace' : 'a'))
  await program.stop()
  return { [`a key in a skill's text of ${longest} characters, beside ${lengths.length - 1} others`]: typing }
}
