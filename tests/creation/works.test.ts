/*
 * Fills the cloud with projects and films by direct requests, then handles the works through the
 * page as a user would. The first journey downloads, previews and deletes: downloads must survive
 * a change of screen and an attempt to close the window, and a local cleanup that fails must be
 * completed after a restart. The second plays a work in full screen and retries failed ones, where
 * lost answers must not lead to a second job. In both, a work's place in the list of names
 * determines its project's id.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { journey } from '../support/journey-shared.ts'
import { addSample, said } from '../support/moves.ts'
import { newIn, type RunningProgram } from '../support/program.ts'

/**
 * Gives 32 characters, all of them hex digits: place 7 becomes thirty-one times `a` and a 7. Tests
 * can thus work out an id without asking for it.
 */
const projectId = (place: number) => String(place).padStart(32, 'a')

/** Creates works with these names; those with "新品" get a film of their own. */
async function makeWorks(program: RunningProgram, names: readonly string[]) {
  const ask = (path: string, body: object) => program.call('cloudRequest', { method: 'POST', path, body })
  const film = await addSample(program, 'live_video', 'shop.mp4')
  // The requests run side by side, so the works may be created in any order; only the place ties a
  // name to its id.
  await Promise.all(
    names.map(async (name, place) => {
      const id = projectId(place)
      const asset_id = name.startsWith('新品') ? await addSample(program, 'live_video', 'shop.mp4') : film
      await ask('/v1/creation/projects', { id, mode: 'digital', name })
      await ask(`/v1/creation/projects/${id}/source`, { expected_version: 1, asset_id })
    }),
  )
}

journey('downloads outlive a change of project, and a deleted work stays away', async ({ program }) => {
  const { cloud, downloads, userData } = program
  const kept = newIn(join(userData, 'project-media'))
  await program.signIn()
  // Places 7, 57 and 107 leave 7 when divided by 50, which names the works 新品8, 新品58 and 新品108.
  // The last one, at place 129, is 日常130.
  await makeWorks(
    program,
    Array.from({ length: 130 }, (_, place) => `${place % 50 === 7 ? '新品' : '日常'}${place + 1}`),
  )
  const { page } = program
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  const cards = () => page.getByRole('listitem').getByRole('heading').allTextContents()
  await page.getByRole('link', { name: '我的作品' }).click()
  await page.getByText('共 130 个作品').waitFor()
  await press('已完成')
  await page.getByRole('searchbox').fill('新品')
  await page.keyboard.press('Enter')
  await page.getByText('共 3 个作品').waitFor()
  const works = await cards()
  // Sorts as text, so 108 comes before 58 and 8. `works` itself is sorted, and the downloads below
  // follow that order.
  expect(works.sort()).toEqual(['新品108', '新品58', '新品8'])

  // Keeps all three downloads running while the screen changes and the window is asked to close.
  const slow = cloud.order({ do: 'delay', path: '/media/*', times: 'all' })
  for (const name of works) {
    await press(`下载${name}`)
    await press('确认下载')
  }
  await press('创意视频')
  await page.getByRole('heading', { name: '灵感创意' }).waitFor()
  await page.getByText('下载中 0/3').waitFor()
  // Has to come before the closing, which raises the question that is answered below with staying.
  await program.dialogs.hold()
  program.closeWindow()
  await program.dialogs.answer('message', '留在此页')
  await said(program, '作品还在下载，请稍候')
  slow.end()
  await page.getByText('下载完成').waitFor()
  expect(readdirSync(downloads)).toHaveLength(3)

  // Deleting a work also deletes its open project, and the local copy of the film as soon as that can be removed.
  await page.getByRole('link', { name: '我的作品' }).click()
  await press('重新编辑日常130')
  await page.getByRole('heading', { name: '文案确认' }).waitFor()
  await expect.poll(kept).toHaveLength(1)
  const ledger = join(userData, 'project-media.json')
  const owner = await program.owner()
  // The ledger may not exist at first, or not name the owner yet. Moving it away further down
  // needs the finished file.
  await expect.poll(() => existsSync(ledger) && readFileSync(ledger, 'utf8').includes(owner)).toBe(true)

  // The program's copy serves after the cloud has cleared the film away.
  cloud.order({ do: 'expire', id: /[0-9a-f]{32}/.exec(kept().join())?.[0] ?? '' })
  await page.getByRole('link', { name: '我的作品' }).click()
  await press('预览日常130')
  const video = page.getByRole('region', { name: '视频播放器' }).locator('video')
  // A position above zero shows that the film really plays, not merely that the player opened.
  await expect.poll(() => video.evaluate((player: HTMLVideoElement) => player.currentTime)).toBeGreaterThan(0)
  await page.keyboard.press('Escape')
  await press('下载日常130')
  await press('确认下载')
  await expect.poll(() => readdirSync(downloads)).toHaveLength(4)

  // A folder under the ledger's name can't be read or written as a file, so the local cleanup
  // fails while the deletion in the cloud succeeds. The real ledger waits beside it.
  renameSync(ledger, `${ledger}.away`)
  mkdirSync(ledger)
  await page.getByRole('link', { name: '我的作品' }).click()
  await press('更多操作日常130')
  await page.getByRole('menuitem', { name: '删除作品' }).click()
  await press('确认删除')
  await page.getByText('作品已删除，本机工程清理未完成，将自动继续清理', { exact: true }).waitFor()
  expect(kept()).toHaveLength(1)
  // The folder must go first, to free the name for the ledger. The restart then finds the ledger
  // again and completes the cleanup.
  rmdirSync(ledger)
  renameSync(`${ledger}.away`, ledger)

  await program.restart()
  await expect.poll(kept).toEqual([])
  await program.page.getByRole('link', { name: '我的作品' }).click()
  await program.page.getByText('共 129 个作品').waitFor()
})

journey(
  'a work fills the screen, a failed one is paid again once, and one asks for an agreement',
  async ({ program }) => {
    await program.signIn()
    const { page, cloud } = program
    const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
    await makeWorks(program, ['完成的', '失败的', '待授权的', '也失败的'])
    const reference_id = await addSample(program, 'avatar', 'talk.mp4')
    // Places 0, 1 and 2 fail the projects 1, 2 and 3, so 待授权的 gets the code for the missing
    // agreement and 完成的, at place 0, stays whole. Each failure is arranged just before its job is
    // ordered, one after another, so that each job meets its own.
    for (const [place, code] of [undefined, 'PORTRAIT_AUTHORIZATION_REQUIRED', undefined].entries()) {
      cloud.order({ do: 'fail-job', kind: 'avatar', stage: 'queued', code })
      const body = { kind: 'avatar', reference_id, project_id: projectId(place + 1) }
      await program.call('cloudRequest', { method: 'POST', path: '/v1/jobs', body, idempotencyKey: `failing-${place}` })
    }
    const failed = () => program.call('cloudRequest', { method: 'GET', path: '/v1/works?status=failed' })
    await expect.poll(failed).toMatchObject({ total: 3 })
    await page.getByRole('link', { name: '我的作品' }).click()

    await press('预览完成的')
    const video = page.getByRole('region', { name: '视频播放器' }).locator('video')
    await expect.poll(() => video.evaluate((player: HTMLVideoElement) => player.currentTime)).toBeGreaterThan(0)
    // `evaluate` waits for the returned promise, so a refused full screen fails the test.
    await video.evaluate(player => player.requestFullscreen())
    await page.evaluate(() => document.exitFullscreen())
    await page.keyboard.press('Escape')

    // The first press asks twice by itself.
    await press('失败')
    const retryOf = (name: string) =>
      page.getByRole('listitem', { name, exact: true }).getByRole('button', { name: '重试', exact: true })
    const path = '/v1/jobs/<id>/retry'
    // Two lost answers use up both attempts of the first press, so the user has to press again.
    const lost = cloud.order({ do: 'lose', when: 'after', method: 'POST', path, times: 2 })
    await retryOf('失败的').click()
    await lost.met
    // Holds back the refreshed list, so that the retried work is still shown while the buttons are
    // checked.
    const list = cloud.order({ do: 'delay', path: '/v1/works', times: 'all' })
    await retryOf('失败的').click()
    await page.getByText('已重新加入生成队列', { exact: true }).waitFor()
    // Three failed jobs and one retry make four, although the retry was requested at least three
    // times.
    expect(cloud.counts.jobs).toBe(4)
    // The retried work is about to leave the list, which would move another one below the pointer.
    expect(await retryOf('也失败的').isDisabled()).toBe(true)
    list.end()
    // A trial click waits until the button can be pressed but doesn't press it, so no further job
    // is ordered. By then the list is fresh, and the count below needs no waiting.
    await retryOf('也失败的').click({ trial: true })
    expect(await retryOf('失败的').count()).toBe(0)

    // Opening the work's project remounts the page.
    await press('重新编辑待授权的')
    await page.getByRole('dialog', { name: '选择数字人形象' }).waitFor()
  },
)
