/*
 * Leaves a project with a half-written text and returns to it in two ways: by the notice that
 * follows a new project, and after a restart from the list of unfinished projects. It also checks
 * that other modes don't offer the list, and that opening a project costs a single request.
 */
import { expect } from 'vitest'
import { untilDraftsKept } from '../support/drafts.ts'
import { hurriedJourney } from '../support/journey-shared.ts'
import { button, goTo, openStep, press } from '../support/moves.ts'

const COPY = '写到一半的文案'

hurriedJourney('an unfinished project is a press away: at once by a notice, later in its mode', async ({ program }) => {
  const { page, cloud } = program
  const copy = page.getByRole('textbox', { name: '文案内容' })
  const list = () => button(program, '没做完的项目')
  await openStep(program, '文案确认')
  await copy.fill(COPY)
  await goTo(program, '数字人视频')
  // The unfinished project is still the open one here, so there is nothing to list.
  expect(await list().count()).toBe(0)
  await press(program, '新建项目')
  await press(program, '回到原项目')
  await expect.poll(() => copy.inputValue()).toBe(COPY)
  expect(await button(program, '回到原项目').count()).toBe(0)

  await goTo(program, '数字人视频')
  await press(program, '新建项目')
  await button(program, '回到原项目').waitFor()
  await untilDraftsKept(program)
  await program.restart()
  await goTo(program, '数字人视频')
  // Counts all such requests so far, so only the difference from an earlier count means anything.
  const projectRequests = () => cloud.requests.filter(({ path }) => path.startsWith('/v1/creation/projects')).length
  let before = projectRequests()
  await list().click()
  await program.page.getByRole('menuitem', { name: COPY }).click()
  // `copy` is bound to the page from before the restart, so the field is looked up anew.
  await expect.poll(() => program.page.getByRole('textbox', { name: '文案内容' }).inputValue()).toBe(COPY)
  expect(projectRequests()).toBe(before + 1)

  // Only this mode has an unfinished project.
  await goTo(program, '创意视频')
  // `count` doesn't wait. Without this line a screen that is still loading would also give zero.
  await button(program, '新建项目').waitFor()
  expect(await list().count()).toBe(0)

  // Only the new screen opens a project.
  before = projectRequests()
  await goTo(program, '数字人视频')
  await program.page.waitForURL(/industry/)
  await button(program, '新建项目').waitFor()
  expect(projectRequests()).toBe(before + 1)
})
