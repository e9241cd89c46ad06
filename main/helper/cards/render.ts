/*
 * Turns a JSON request file into a PNG card. `renderCard` validates the request and its paths,
 * embeds the photo as a data URL, and draws the page in a hidden window. There it waits for
 * pictures and fonts, shrinks texts that don't fit and captures the result. The output is written
 * as the last step, so a failure before that leaves no picture behind.
 */
import { readFile, realpath, stat } from 'node:fs/promises'
import { dirname, isAbsolute, relative, sep } from 'node:path'
import { Failure } from '#common/failure.ts'
import { pictureMediaTypes, pictureType } from '#common/pictures.ts'
import { within } from '#common/waiting.ts'
import { createFile } from '#platform/node/index.ts'
import type { DesktopShell, Page } from '#platform/shell/index.ts'
import { withHiddenPage } from '../../window/hidden-page.ts'
import { buildCardHTML, fitTexts, type Outcome, showPhoto, untilDrawn } from './page.ts'
import { validateCard } from './request.ts'

const MOST_REQUEST = 32_768
const MOST_PHOTO = 12 * 1024 * 1024
/**
 * Bounds the navigation alone; `RENDER_MS` is handed to the hidden page for its work as a whole.
 * Both end with the same message.
 */
const LOAD_MS = 20_000
/** The whole process is ended after this time. */
const RENDER_MS = 30_000

export type CardShell = Pick<DesktopShell, 'partition' | 'createWindow' | 'recode'>
export type Card = { path: string; width: number; height: number; bytes: number; local: true }

/** Symbolic links are followed: users may keep their photos anywhere. */
async function readFileUpTo(path: string, most: number, refusal: string): Promise<Buffer> {
  const status = await stat(path)
  // The size is tested before reading, so a file that is too large isn't loaded into memory.
  if (!status.isFile() || status.size > most) throw new Failure(refusal)
  return readFile(path)
}

async function photoOf(path: string): Promise<string> {
  const bytes = await readFileUpTo(path, MOST_PHOTO, '图片不是文件或超过12MB')
  // Decided by the bytes, so a wrong file extension neither helps nor harms.
  const type = pictureType(bytes)
  if (!type) throw new Failure('仅支持 PNG/JPEG/WebP 商品照片')
  return `data:${pictureMediaTypes[type]};base64,${bytes.toString('base64')}`
}

/**
 * Resolves links on both sides before comparing, so a link inside the folder can't lead the output
 * out of it. The file itself may not exist yet, so its folder is resolved; that folder must exist,
 * or `realpath` rejects.
 */
async function isInside(folder: string, file: string): Promise<boolean> {
  const [outer, inner] = await Promise.all([realpath(folder), realpath(dirname(file))])
  const way = relative(outer, inner)
  // For the folder /job, an output in /job gives "" and one in /job/a gives "a": both pass. One in
  // /tmp gives "../tmp" and is refused. A subfolder named "..a" passes, hence the separator in the
  // test. On Windows, another drive gives an absolute path.
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way)
}

/**
 * Steps in the page report errors as a value; this turns them back into exceptions, so the next
 * step doesn't run.
 */
async function inPage(page: Page, script: string): Promise<void> {
  const { ok, error } = await page.run<Outcome>(script)
  if (!ok) throw new Failure(error || '本地画面检查失败')
}

/** Renders the card of a request file and writes the picture beside it. */
export async function renderCard(shell: CardShell, requestFile: string): Promise<Card> {
  if (!isAbsolute(requestFile)) throw new Failure('任务文件必须为绝对路径')
  const text = await readFileUpTo(requestFile, MOST_REQUEST, '任务文件无效或过大')
  const card = validateCard(JSON.parse(text.toString('utf8')))
  const { outputPath, imagePath } = card
  if (!isAbsolute(outputPath) || (imagePath !== undefined && !isAbsolute(imagePath)))
    throw new Failure('图片及输出路径必须为绝对路径')
  if (!(await isInside(dirname(requestFile), outputPath))) throw new Failure('输出必须位于任务目录内')
  const photo = imagePath === undefined ? '' : await photoOf(imagePath)
  const { width, height, html } = buildCardHTML(card, photo)

  const late = () => new Failure('本地排版超时')
  const shown = await withHiddenPage(
    shell,
    {
      purpose: `morvia-card-${Date.now()}`,
      width,
      height,
      mayLoad: address => address.startsWith('data:'),
      ms: RENDER_MS,
      late,
    },
    async page => {
      page.mayNavigate(() => false)
      await within(LOAD_MS, page.load(`data:text/html;charset=utf-8,${encodeURIComponent(html)}`), late)
      // The order matters: the picture needs its source before `untilDrawn` decodes it, and
      // `fitTexts` measures after the fonts are ready.
      if (photo) await inPage(page, showPhoto(photo))
      await inPage(page, untilDrawn)
      await inPage(page, fitTexts)
      return page.capture({ x: 0, y: 0, width, height })
    },
  )
  // An empty capture isn't recoded; it ends in the same refusal as a recoding without result.
  const picture = shown?.length ? await shell.recode(shown, { width, height, type: 'png' }) : null
  if (!picture) throw new Failure('本地出图为空')
  await createFile(outputPath, picture.bytes)
  return { path: outputPath, width, height, bytes: picture.bytes.length, local: true }
}
