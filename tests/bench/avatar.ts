/*
 * Marks a word in each sentence of a long script in the running program, then measures keys typed
 * at its start.
 */
import { startProgram } from '../support/program.ts'
import { type Rows, withinOneFrame } from '../tools/measures.ts'

const MARKS = 112
/** 41 characters. */
const sentence = '每天早上六点，和睦路第一盏亮起来的灯，就是我们小满面包房，刚出炉的可颂又香又酥脆。'

/** Typing in a very long script with a mark in every sentence. */
export async function rows(): Promise<Rows> {
  const program = await startProgram()
  await program.signIn()
  const { page } = program
  await page.evaluate(() => location.assign('#/voice'))
  const editor = page.getByRole('region', { name: '配音文案' })
  const field = editor.getByRole('textbox')
  await field.click()
  // 112 × 41 + 8 makes 4,600 characters.
  await page.keyboard.insertText(`${sentence.repeat(MARKS)}欢迎你来店里尝尝`)
  for (let mark = 0; mark < MARKS; mark++) {
    // A mark ends at 6 in its sentence. Counted in the text after it, 39 is 4 in the next
    // sentence, as 6 + 39 = 41 + 4.
    await field.evaluate(
      ({ lastChild }, start) => {
        if (lastChild) getSelection()?.setBaseAndExtent(lastChild, start, lastChild, start + 2)
        // The browser reports a new selection later; this lets the page take it in before the
        // click.
        document.dispatchEvent(new Event('selectionchange'))
      },
      mark === 0 ? 4 : sentence.length - 2,
    )
    await editor.getByRole('button', { name: '重音', exact: true }).dispatchEvent('click')
  }
  const marks = await editor.getByRole('listitem').count()
  // At the start, so that every key moves all marks.
  await field.focus()
  await page.keyboard.press('Control+Home')
  const typing = await withinOneFrame(page, round => page.keyboard.press(round % 2 ? 'Backspace' : 'a'))
  await program.stop()
  return { [`a key in a script of 4,600 characters with ${marks} marks`]: typing }
}
