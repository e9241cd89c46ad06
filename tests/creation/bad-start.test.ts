/*
 * Makes the cloud refuse to hand out a project during a start, and checks that the program offers
 * a retry instead of an empty project. Once the cloud answers again, the text typed before must be
 * back.
 */
import { expect } from 'vitest'
import { hurriedJourney } from '../support/journey-shared.ts'
import { button, openStep } from '../support/moves.ts'

const COPY = '写了一下午的文案'

hurriedJourney('a project that cannot be read at the start is waited for, not replaced', async ({ program }) => {
  const { cloud } = program
  const copy = () => program.page.getByRole('textbox', { name: '文案内容' })
  await openStep(program, '文案确认')
  await copy().fill(COPY)
  const unread = { do: 'answer', when: 'before', path: '/v1/creation/projects/<id>', status: 503 } as const
  // `all` is needed because both the start and the first retry have to fail.
  const down = cloud.order({ ...unread, times: 'all' })
  await program.restart()
  const again = button(program, '重新读取')
  await again.click()
  // The banner shows the reason already; the retry adds a notice.
  await program.page.getByText('服务暂不可用，请稍后重试').nth(1).waitFor()
  // The text field is hidden, since loading the project would overwrite its text.
  await program.page.evaluate(() => location.assign('#/copy'))
  await program.page.getByRole('heading', { name: '项目未能读取' }).waitFor()
  expect(await copy().count()).toBe(0)
  down.end()
  await again.click()
  await again.waitFor({ state: 'detached' })
  await expect.poll(() => copy().inputValue()).toBe(COPY)
  // A length of 1 proves that no second project was created while the first was unreadable.
  expect(await program.call('cloudRequest', { method: 'GET', path: '/v1/creation/projects' })).toHaveLength(1)
})
