/*
 * Runs the portrait work from choosing a video to saving the result, then interrupts two renders,
 * one by a change of account and one by a kill. Both interruptions are judged from outside the
 * program, by its work folder and by the processes that name this folder. The account change has
 * to clear both at once, while after a kill the folder is cleared at the next start.
 */
import { spawnSync } from 'node:child_process'
import { copyFileSync, existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { journey } from './support/journey.ts'
import { samples } from './support/program.ts'

type Pictures = { original: string; after: string }
const config = { preset: 'natural', smooth: 60, whiten: 40, clarity: 20 }

journey(
  'a video is beautified on this machine, and nothing of it outlives the account or a kill',
  async ({ program }) => {
    await program.signIn()
    const film = join(program.home, 'shop.mp4')
    copyFileSync(join(samples, 'shop.mp4'), film)
    const work = join(program.userData, 'portrait-work')
    const folders = () => (existsSync(work) ? readdirSync(work) : [])
    // pgrep -f searches whole command lines, so this finds processes that were given the work
    // folder as an argument; empty output means that none is running.
    const processes = () => spawnSync('pgrep', ['-f', work], { encoding: 'utf8' }).stdout
    const choose = async () => {
      await program.dialogs.answer('open', [film])
      const { id } = (await program.call('portraitChoose')) as { id: string }
      return id
    }

    const sourceId = await choose()
    const { original, after } = (await program.call('portraitPreview', { sourceId, config, seconds: 1 })) as Pictures
    expect(original).toMatch(/^data:image\/png;base64,/)
    expect(after).not.toBe(original)

    const { id } = (await program.call('portraitRender', { sourceId, config })) as { id: string }
    await expect.poll(() => program.call('portraitStatus', id)).toMatchObject({ state: 'done' })
    const saved = join(program.downloads, 'shop-人像美化.mp4')
    await program.dialogs.answer('save', saved)
    expect(await program.call('portraitSave', id)).toEqual({ canceled: false, path: saved })
    // The saved video must not be a mere copy of the one that was chosen.
    expect(readFileSync(saved).equals(readFileSync(film))).toBe(false)

    // Another account signs in during a render.
    const startRender = async (sourceId: string) => {
      await program.call('portraitRender', { sourceId, config })
      await expect.poll(() => program.call('portraitActivity')).toMatchObject({ state: 'running' })
      // Without a process seen running, the later wait for none would pass even if nothing had
      // been stopped.
      await expect.poll(processes).not.toBe('')
    }
    await startRender(sourceId)
    await program.signIn('13800000002')
    await expect.poll(folders).toEqual([])
    await expect.poll(processes).toBe('')

    await startRender(await choose())
    await program.kill()
    await expect.poll(processes).toBe('')
    // The kill leaves files behind, which proves that the empty folder below is the work of the
    // new start.
    expect(folders()).not.toEqual([])
    await program.startAgain()
    await expect.poll(folders).toEqual([])
  },
)
