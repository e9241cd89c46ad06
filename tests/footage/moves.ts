/*
 * Holds the steps that the footage tests share, from opening the remix to saving the finished
 * film, and passes on the common helpers beside them.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { goTo, hurryPage, openTab, press } from '../support/moves.ts'
import type { RunningProgram } from '../support/program.ts'

export { colourAt, filmed } from '../support/films.ts'
export { hurriedJourney, patient } from '../support/journey-shared.ts'
export * from '../support/moves.ts'

export async function openRemix(program: RunningProgram) {
  await hurryPage(program)
  await goTo(program, '实拍剪辑')
  await openTab(program, '智能混剪')
  // The heading shows that the tab's content is there, so callers can go on at once.
  await program.page.getByRole('heading', { name: '声音从哪里来' }).waitFor()
}

export const addMaterials = ({ page }: RunningProgram, files: string[]) =>
  page.getByLabel('添加画面素材', { exact: true }).setInputFiles(files)

/** Saves the finished video on "特效包装" and returns its path. */
export async function savedFilm(program: RunningProgram): Promise<string> {
  const film = join(program.downloads, '成片.mp4')
  // The answer is given before the press that opens the dialog.
  await program.dialogs.answer('save', film)
  await press(program, '下载媒体')
  // The press returns before the file is written.
  await expect.poll(() => existsSync(film)).toBe(true)
  return film
}
