import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { openDesk, press } from '../desk/index.ts'
import { deskJourney } from '../desk/journey.ts'
import { samples } from '../support/program.ts'

deskJourney(
  'a picked video outlives a power cut on this machine, and is uploaded once when it is needed',
  async ({ program }) => {
    const { cloud } = program
    await program.signIn()
    await openDesk(program)
    await program.page.evaluate(() => window.desk.workspace.selectMode('omni'))
    await program.page.waitForFunction(() => window.desk.video)
    const picked = await program.page.evaluate(
      text => {
        const bytes = Uint8Array.from(atob(text), letter => letter.charCodeAt(0))
        return window.desk.video?.upload('reference_video', new File([bytes], '门店.MP4', { type: 'video/mp4' }))
      },
      readFileSync(join(samples, 'shop.mp4'), 'base64'),
    )
    expect(picked).toMatchObject({ extension: 'mp4', poster: expect.stringMatching(/^data:image\/jpeg/) })
    expect(picked?.duration).toBeGreaterThan(1)

    await program.kill({ browser: true })
    await program.startAgain()
    await openDesk(program)
    const library = () => program.call('cloudRequest', { method: 'GET', path: '/v1/assets' })
    const confirm = () =>
      program.page.evaluate(
        id =>
          window.desk.workspace.confirm(id).then(
            ({ source }) => source?.name,
            (error: Error) => error.message,
          ),
        picked?.id ?? '',
      )

    const body = { used_bytes: 4.8 * 1024 ** 3, warning: true }
    const nearlyFull = cloud.order({ do: 'answer', when: 'before', path: '/v1/storage/usage', status: 200, body })
    const declined = confirm()
    await program.page.getByText('云端已用 4.8/5 GB').waitFor()
    await press(program, '取消')
    expect([await declined, await library()]).toEqual(['已取消上传', []])
    nearlyFull.end()

    const lost = cloud.order({ do: 'lose', when: 'after', method: 'POST', path: '/v1/assets' })
    await confirm()
    await lost.met
    expect([await confirm(), await confirm()]).toEqual(['门店.MP4', '门店.MP4'])
    expect(await library()).toHaveLength(1)
  },
)
