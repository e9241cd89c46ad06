import { Failure } from '#common/failure.ts'
import { posterFonts } from '../state/fonts.ts'

/** Loads the typefaces of all posters, so that text is measured and drawn with its own. */
export async function warmFonts(): Promise<void> {
  const loads = Object.values(posterFonts).map(({ family }) => document.fonts.load(`700 32px ${family}`))
  await Promise.all(loads).catch(cause => {
    throw new Failure('字体读取失败', { cause })
  })
}
