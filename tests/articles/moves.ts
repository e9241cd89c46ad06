import type { GrowthArticle } from '#common/articles/records.ts'
import { press, said } from '../support/moves.ts'
import type { RunningProgram } from '../support/program.ts'

/** Runs this while the program answers nothing, as on a busy computer. */
export async function whileProgramHangs({ pid }: RunningProgram, work: () => Promise<unknown>): Promise<void> {
  process.kill(Number(pid), 'SIGSTOP')
  await work().finally(() => process.kill(Number(pid), 'SIGCONT'))
}

export const openArticle = ({ page }: RunningProgram, articleId: string) =>
  page.evaluate(id => location.assign(`#/wechat-growth/write?article=${id}`), articleId)

/** The text of the open article, where the user writes it. */
export const articleBody = ({ page }: RunningProgram) =>
  page.frameLocator('iframe[title="文章正文编辑器"]').locator('body')

/** The stored article of the page's URL. */
export async function storedArticle(program: RunningProgram): Promise<GrowthArticle> {
  const articleId = new URL(program.page.url().replace('#/', '')).searchParams.get('article')
  return (await program.call('wechatGrowth', { operation: 'read', articleId })) as GrowthArticle
}

/** Authorises the first official account and syncs the open article. */
export async function bindAndSync(program: RunningProgram): Promise<void> {
  await press(program, '绑定公众号')
  await program.page.getByAltText('微信官方公众号授权二维码').waitFor()
  await said(program, '公众号已授权')
  await press(program, '同步到草稿箱')
}

/** The page of the local cloud with all synced drafts. */
export const receivedDrafts = async ({ cloud }: RunningProgram) => (await fetch(`${cloud.origin}/~drafts`)).text()
