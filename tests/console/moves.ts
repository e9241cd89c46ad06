import { press } from '../support/moves.ts'
import type { RunningProgram } from '../support/program.ts'

/** Opens the customer-service console. */
export const openConsole = ({ page }: RunningProgram) => page.getByRole('link', { name: 'AI客服' }).click()

export async function openSettings(program: RunningProgram, section: string): Promise<void> {
  await openConsole(program)
  await press(program, '设置')
  await press(program, section)
}
