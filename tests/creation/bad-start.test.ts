import { expect } from 'vitest'
import { change, openDesk, workflow } from '../desk/index.ts'
import { deskJourney } from '../desk/journey.ts'

deskJourney('a project that cannot be read at the start is waited for, not replaced', async ({ program }) => {
  const { cloud } = program
  await program.signIn()
  await openDesk(program)
  await change(program, { copy: '写了一下午的文案' })
  const down = cloud.order({
    do: 'answer',
    when: 'before',
    path: '/v1/creation/projects/<id>',
    status: 503,
    times: 'all',
  })
  await program.restart()
  const { page } = program
  const again = page.getByRole('button', { name: '重新读取' })
  await again.click()
  // The banner says why, and now a notice says it, too.
  await page.getByText('服务暂不可用，请稍后重试').nth(1).waitFor()
  down.end()
  await again.click()
  await again.waitFor({ state: 'detached' })
  await openDesk(program)
  expect((await workflow(program)).copy).toBe('写了一下午的文案')
  expect(await program.call('cloudRequest', { method: 'GET', path: '/v1/creation/projects' })).toHaveLength(1)
})
