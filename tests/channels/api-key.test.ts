/*
 * Follows an API key from its creation through showing, hiding and deleting to its successor. The
 * copy button serves as the sign that the secret is shown, so the journey waits for it to come or
 * go before comparing the text with the mask. Lost answers are ordered just before the step that
 * meets them.
 */
import { expect } from 'vitest'
import { openSettings } from '../console/moves.ts'
import { journey, patient } from '../support/journey-shared.ts'
import { button, press, said } from '../support/moves.ts'

journey(
  'a key for the merchant’s own programs: its secret is shown on demand and leaves with it',
  patient,
  async ({ program }) => {
    const { page, cloud } = program
    await program.signIn()
    await openSettings(program, 'API')
    await press(program, '生成密钥')
    await said(program, 'API Key 生成成功')

    const secret = page.getByRole('cell', { name: 'secret_key' }).locator('code')
    const mask = '•'.repeat(24)
    expect(await secret.textContent()).toBe(mask)
    await press(program, '显示secret_key')
    await button(program, '复制secret_key').waitFor()
    expect(await secret.textContent()).not.toBe(mask)
    await press(program, '隐藏secret_key')
    await button(program, '复制secret_key').waitFor({ state: 'detached' })
    // One request for one showing: neither creating the key nor hiding it asked for the secret.
    expect(cloud.requests.filter(({ path }) => path.endsWith('/api-key?reveal=true'))).toHaveLength(1)

    // The secret is shown again so that the deletion happens while it is on the page.
    await press(program, '显示secret_key')
    await button(program, '复制secret_key').waitFor()
    await press(program, '删除')
    await page.getByRole('alertdialog').getByRole('button', { name: '删除' }).click()
    await page.getByText('暂无密钥').waitFor()
    // While the new key can't be read, the page doesn't offer to create another.
    cloud.order({ do: 'lose', when: 'before', method: 'GET', path: '/v1/private-customer/api-key' })
    await press(program, '生成密钥')
    await press(program, '重试')
    await button(program, '显示secret_key').waitFor()
    expect(await secret.textContent()).toBe(mask)

    // A deletion whose answer was lost also removes the key from the page. The next key doesn't show the old secret.
    await press(program, '显示secret_key')
    await button(program, '复制secret_key').waitFor()
    // Here the cloud does delete the key, and only the answer is lost.
    cloud.order({ do: 'lose', when: 'after', method: 'DELETE', path: '/v1/private-customer/api-key' })
    await press(program, '删除')
    await page.getByRole('alertdialog').getByRole('button', { name: '删除' }).click()
    await press(program, '生成密钥')
    await button(program, '显示secret_key').waitFor()
    // The new key starts masked although the old secret was showing when its key was deleted.
    expect(await secret.textContent()).toBe(mask)
  },
)
