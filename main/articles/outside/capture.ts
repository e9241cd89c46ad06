/*
 * Loads a reference page in a hidden window, captures it, and has the shell recode the shot as a
 * JPEG data URL for an article. The address is checked before a window opens, and a failure at any
 * later step leaves no partial result.
 */
import { Failure } from '#common/failure.ts'
import { isPublicUrl, type PublicNetwork } from '#platform/node/index.ts'
import type { DesktopShell } from '#platform/shell/index.ts'
import { type HiddenPages, withHiddenPage } from '../../window/hidden-page.ts'

const LOAD_MS = 18_000
const WIDTH = 960

export type Capture = (url: string) => Promise<{ src: string; alt: string; sourceUrl: string }>

/** Takes a screenshot of a public page with scripts off; requests to private addresses are blocked. */
export function createCapture({
  shell,
  network,
}: {
  shell: HiddenPages & Pick<DesktopShell, 'recode'>
  network?: PublicNetwork
}): Capture {
  return async url => {
    if (!(await isPublicUrl(url, network))) throw new Failure('参考链接无法截图，请检查地址')
    const shown = await withHiddenPage(
      shell,
      {
        purpose: 'growth-capture',
        width: 1000,
        height: 760,
        scripts: false,
        // The first check covers only the given URL; this one applies to what the page itself
        // requests. Data addresses contact no host.
        mayLoad: address => address.startsWith('data:') || isPublicUrl(address, network),
        ms: LOAD_MS,
        late: () => new Failure('参考页面加载超时'),
      },
      async page => {
        await page.load(url)
        return page.capture()
      },
    )
    // An empty shot skips the recoding and ends in the same failure as a picture that can't be
    // recoded.
    const picture = shown?.length ? await shell.recode(shown, { width: WIDTH, type: 'jpeg', quality: 0.85 }) : null
    if (!picture) throw new Failure('参考页面截图为空')
    const src = `data:image/jpeg;base64,${Buffer.from(picture.bytes).toString('base64')}`
    return { src, alt: '参考资料页面', sourceUrl: url }
  }
}
