import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { change, openDesk, workflow } from '../desk/index.ts'
import { deskJourney } from '../desk/journey.ts'

deskJourney(
  'a full disk is told, and a start with the page’s storage wiped brings the drafts back',
  async ({ program }) => {
    await program.signIn()
    await openDesk(program)
    const { page } = program
    const disk = await page.evaluateHandle(() => {
      const { put } = IDBObjectStore.prototype
      IDBObjectStore.prototype.put = () => {
        throw new DOMException('No space left', 'QuotaExceededError')
      }
      return { makeRoom: () => void Object.assign(IDBObjectStore.prototype, { put }) }
    })
    await change(program, { copy: '写了一下午的文案' })
    const banner = page.getByRole('alert').filter({ hasText: '最近的修改尚未保存' })
    await banner.waitFor()
    await disk.evaluate(({ makeRoom }) => makeRoom())
    await banner.waitFor({ state: 'detached' })

    // The start in between finds everything in order, and tidies the journal.
    await program.restart()
    await openDesk(program)
    await program.kill({ browser: true })
    rmSync(join(program.userData, 'chromium/Default/Local Storage'), { recursive: true, maxRetries: 5 })
    await program.startAgain()
    await openDesk(program)
    expect((await workflow(program)).copy).toBe('写了一下午的文案')
  },
)
