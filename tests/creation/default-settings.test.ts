/*
 * Changes the default settings on the page while another device changes them in the cloud, and
 * watches the open project's workflow follow. The page's first confirmation is refused as
 * outdated; after the refresh the second is accepted, and a reset clears the template again.
 */
import { expect } from 'vitest'
import { change, openDesk, press, workflow } from '../desk/index.ts'
import { deskJourney } from '../desk/journey.ts'

deskJourney(
  'a video takes the default settings, and every change of them that the cloud accepts',
  async ({ program }) => {
    const { page } = program
    await program.signIn()
    await openDesk(program)
    await change(program, { effectsMode: 'auto' })
    await page.setViewportSize({ width: 1000, height: 700 })
    await page.evaluate(() => {
      location.hash = '#/desk-defaults'
    })
    await expect.poll(() => workflow(program)).toMatchObject({ automaticDefaultsApplied: true, gradeEnabled: false })

    await press(program, '调整包装模板')
    await page.keyboard.press('Tab')
    await page.keyboard.press('Space')
    await page.getByRole('button', { name: /利落红/, pressed: true }).waitFor()
    // Another device is quicker.
    const body = { expected_revision: 0, category: 'grade', value: 21 }
    // Uses revision 0, on which the open dialog is based as well, so the page's own confirmation
    // comes too late.
    await program.call('cloudRequest', { method: 'PUT', path: '/v1/me/default-settings', body })
    await press(program, '确认修改')
    await page.getByRole('dialog').getByText('内容已在别处更新，请刷新后重试').waitFor()
    // Zero means that the dialog doesn't need to scroll in the small window, even with the error
    // message.
    expect(
      await page
        .getByRole('dialog')
        .locator('.dialog')
        .evaluate(it => it.scrollHeight - it.clientHeight),
    ).toBe(0)
    // The other device's grade is now on the page, so the next confirmation rests on the new
    // revision.
    await page.getByText('万能调色模板').waitFor()
    await press(program, '确认修改')
    await page.getByText('模板内置 · 利落红').waitFor()
    expect((await workflow(program)).packagingTemplate).not.toBe('')

    await press(program, '调整达芬奇调色')
    // Nothing was chosen yet, so there is nothing to confirm.
    expect(await page.getByRole('button', { name: '确认修改' }).isDisabled()).toBe(true)
    await page.keyboard.press('Escape')

    await press(program, '恢复系统默认')
    await page.getByRole('alertdialog').getByRole('button', { name: '恢复系统默认' }).click()
    await expect.poll(() => workflow(program)).toMatchObject({ packagingTemplate: '', gradeEnabled: false })
  },
)
