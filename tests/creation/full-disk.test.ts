/*
 * Takes the page's storage away in two ways and checks that the typed text survives. First
 * IndexedDB refuses every write until there is room, and later Local Storage is deleted between a
 * kill and a start. In the second journey Local Storage is filled up before typing, and an orderly
 * restart has to keep the text.
 */
import { rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { hurriedJourney } from '../support/journey.ts'
import { hurryPage, openStep } from '../support/moves.ts'

const COPY = '写了一下午的文案'

hurriedJourney(
  'a full disk is told, and a start with the page’s storage wiped and its address lost brings the drafts back',
  async ({ program }) => {
    const { page } = program
    const copy = () => program.page.getByRole('textbox', { name: '文案内容' })
    await hurryPage(program)
    await openStep(program, '文案确认')
    // The handle keeps the original `put` alive in the page, so that `makeRoom` can restore it
    // later.
    const disk = await page.evaluateHandle(() => {
      const { put } = IDBObjectStore.prototype
      IDBObjectStore.prototype.put = () => {
        throw new DOMException('No space left', 'QuotaExceededError')
      }
      return { makeRoom: () => void Object.assign(IDBObjectStore.prototype, { put }) }
    })
    await copy().fill(COPY)
    const banner = page.getByRole('alert').filter({ hasText: '最近的修改尚未保存' })
    await banner.waitFor()
    await disk.evaluate(({ makeRoom }) => makeRoom())
    await banner.waitFor({ state: 'detached' })

    // This start finds no damage and cleans the journal up.
    await program.restart()
    await openStep(program, '文案确认')
    await program.kill({ browser: true })
    // Only possible after the kill. Other folders of the profile, such as IndexedDB's, stay; the
    // retries help while files are still locked.
    rmSync(join(program.userData, 'chromium/Default/Local Storage'), { recursive: true, maxRetries: 5 })
    // Both the file and its backup are emptied, so neither can supply the address.
    for (const copy of ['shell-origin', 'shell-origin.bak']) writeFileSync(join(program.userData, copy), '')
    await program.startAgain()
    await openStep(program, '文案确认')
    expect(await copy().inputValue()).toBe(COPY)
  },
)

hurriedJourney(
  'what is typed while the page’s storage is full is there after an orderly restart',
  async ({ program }) => {
    const { page } = program
    const copy = () => program.page.getByRole('textbox', { name: '文案内容' })
    await openStep(program, '文案确认')
    await page.evaluate(() => {
      // Pieces shrink from 1,000,000 characters to 1, a tenth each time. The inner loop ends only
      // when `setItem` throws.
      for (let size = 1_000_000; size >= 1; size = Math.floor(size / 10)) {
        try {
          for (let n = 0; ; n++) localStorage.setItem(`full-${size}-${n}`, 'x'.repeat(size))
        } catch {
          // The quota is exceeded: continues with smaller pieces.
        }
      }
    })
    // 8 characters times 100 are 800, far more than the space left.
    const text = COPY.repeat(100)
    await copy().fill(text)
    await program.restart()
    await openStep(program, '文案确认')
    expect(await copy().inputValue()).toBe(text)
  },
)
