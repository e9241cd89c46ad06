/*
 * Times three things a user of the poster page feels: a key typed in a title, a move during a drag
 * and the export of a file. They run one after another in one program, and dragging works on the
 * workspace that typing left open, so their order matters. Saving opens a workspace of its own.
 * The program is stopped even when a measurement throws.
 */
import type { Frame } from 'playwright-core'
import { choosePicture, openPosters, poster, posterButton, pressPoster } from '../posters/moves.ts'
import { startHurried } from '../support/moves.ts'
import type { RunningProgram } from '../support/program.ts'
import { median, ms, type Row, type Rows, withinOneFrame } from '../tools/measures.ts'

/**
 * The poster page is a frame inside the program's page. Frame timing and the export click have to
 * happen in that frame, while keys and mouse go through the outer page.
 */
function posterFrame({ page }: RunningProgram): Frame {
  const frame = page.frames().find(each => each.url().includes('/poster/workspace.html'))
  if (!frame) throw new Error('The poster page is not open')
  return frame
}

/** Typing in the title with eight posters on the screen. */
async function typing(program: RunningProgram): Promise<Row> {
  await openPosters(program, 'product')
  await choosePicture(program, /^选择商品图/, 'shop.jpg')
  await poster(program).getByLabel('商品名称').fill('海盐芝士面包')
  await pressPoster(program, '一键整套')
  await pressPoster(program, '生成 8 张图片')
  // Counting starts at 0, so nth(7) waits for the eighth picture.
  await posterButton(program, /^查看.*大图$/)
    .nth(7)
    .waitFor({ timeout: 90_000 })
  await poster(program).getByLabel('海报标题').focus()
  // Typing and deleting take turns, so the title keeps its length however many rounds are
  // measured.
  return withinOneFrame(posterFrame(program), round => program.page.keyboard.press(round % 2 ? 'Backspace' : 'a'))
}

/** Dragging one of ten text layers. */
async function dragging(program: RunningProgram): Promise<Row> {
  const { mouse } = program.page
  await pressPoster(program, '添加附加信息')
  await pressPoster(program, '文字')
  // The button above makes the first layer, and nine copies (1 to 9) bring it to ten.
  for (let layer = 1; layer < 10; layer++) await pressPoster(program, '复制图层')
  const box = await posterButton(program, /^编辑/).last().boundingBox()
  if (!box) throw new Error('The layer is not shown')
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2]
  await mouse.move(x, y)
  await mouse.down()
  // Every round lands on a new point: round 49 is at x − 49, y − 98 and round 50 at x, y − 100.
  const row = await withinOneFrame(
    posterFrame(program),
    round => mouse.move(x - (round % 50), y - 2 * round),
    'pointermove',
  )
  await mouse.up()
  return row
}

/** The time from the click until the finished file leaves the page. The save dialog is cancelled. */
async function exportMs(program: RunningProgram): Promise<number> {
  const times: number[] = []
  for (let round = 0; round < 9; round++) {
    await posterButton(program, /^(下载文件|重试下载海报文件)$/).waitFor()
    // The listener has to be in place before the click, so its promise is awaited only further
    // down. Awaiting it here would wait for a message that nothing has caused yet.
    const left = program.page.evaluate(
      () =>
        new Promise<number>(resolve =>
          addEventListener('message', function hear({ data }) {
            if (data?.args?.action !== 'export') return
            removeEventListener('message', hear)
            resolve(Date.now())
          }),
        ),
    )
    // Both ends use Date.now(), because performance.now() counts from a different origin in the
    // frame than in the outer page.
    const start = await posterFrame(program).evaluate(() => {
      const begun = Date.now()
      document.querySelector<HTMLElement>('[data-action="export"]')?.click()
      return begun
    })
    times.push((await left) - start)
  }
  return median(times)
}

/** Exports a poster without text, and the same one with a text layer. */
async function saving(program: RunningProgram): Promise<Row> {
  await openPosters(program, 'remake')
  await choosePicture(program, /^选择参考海报/, 'shop.jpg')
  await pressPoster(program, '生成 1 张海报')
  await pressPoster(program, '下载海报')
  const bare = await exportMs(program)
  await pressPoster(program, '返回附加信息')
  await pressPoster(program, '文字')
  await pressPoster(program, '确认合成，去下载')
  const withFont = await exportMs(program)
  const ratio = `${(withFont / bare).toFixed(1)} ×`
  return { measured: ms(withFont), beside: `${ms(bare)} (without a font)`, ratio, aim: 'at most 12 ×' }
}

/** Editing and exporting finished posters. */
export async function rows(): Promise<Rows> {
  const program = await startHurried()
  try {
    return {
      'a key in the title with eight posters shown': await typing(program),
      'a move while dragging one of ten layers': await dragging(program),
      'a poster with one typeface as a file': await saving(program),
    }
  } finally {
    await program.stop()
  }
}
