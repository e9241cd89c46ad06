/*
 * Drives the poster scenes through the program's own buttons while the cloud delays, loses,
 * refuses or fails single requests, then compares what the user sees with what was charged. The
 * journeys set up a fault before the click or release whose request is to meet it, because a fault
 * ordered later could miss that request. Where several requests follow each other, `met` tells
 * that one has arrived and `end` lets it go on. The checks rest on two records that the cloud
 * keeps, its charges by kind and its log of requests, so a second charge shows even if the page
 * looks right.
 */
import { expect } from 'vitest'
import { hurriedJourney, patient } from '../support/journey-shared.ts'
import type { RunningProgram } from '../support/program.ts'
import { choosePicture, openPosters, poster, posterButton, pressPoster } from './moves.ts'

/**
 * Serves both to aim faults and to pick the orders out of the cloud's log, so that both mean the
 * same requests.
 */
const ORDERS = { method: 'POST', path: '/v1/posters/jobs' }
/**
 * The poster entry may be missing from the charges, which counts as 0.
 */
const paid = ({ cloud }: RunningProgram) => cloud.counts.chargesByKind.poster ?? 0
/** The orders that reached the cloud's work; those refused before it are logged without their bodies. */
const orders = ({ cloud }: RunningProgram) =>
  cloud.requests.flatMap(({ method, path, body }) =>
    method === ORDERS.method && path === ORDERS.path && body ? [body] : [],
  )
/**
 * Matches by the button's name and leaves its middle open, so that the same helper fits scenes
 * that name their posters differently. It counts finished posters wherever a journey polls it.
 */
const pictures = (program: RunningProgram) => posterButton(program, /^查看.*大图$/)

hurriedJourney('a lost answer costs no second poster, and the rest is ordered once', patient, async ({ program }) => {
  const { cloud, page } = program
  await openPosters(program, 'product')
  await choosePicture(program, /^选择商品图/, 'shop.jpg')
  await poster(program).getByLabel('商品名称').fill('海盐芝士面包')
  await pressPoster(program, '一键整套')
  await pressPoster(program, '3:4')
  await poster(program).getByText('3 张 · 3:4').waitFor()

  // Delays each order until the faults for the next are set up.
  const first = cloud.order({ do: 'delay', ...ORDERS })
  // Of these 8 pictures, the first two orders get out. One is finished, the fate of the other is
  // unknown, and 6 are left unfinished.
  await pressPoster(program, '生成 8 张图片')
  await first.met
  // The first order is still held here, so this loss falls on the second one. It strikes after the
  // cloud has accepted the order, which is why the poster is charged although no answer arrives.
  cloud.order({ do: 'lose', when: 'after', ...ORDERS })
  const second = cloud.order({ do: 'delay', ...ORDERS })
  first.end()
  await second.met
  // Nor does the cloud itself ever learn what became of the second poster.
  cloud.order({ do: 'fail-job', kind: 'poster', code: 'PROVIDER_SUBMISSION_UNKNOWN' })
  second.end()

  await poster(program).getByText('6 张未完成').waitFor()
  // One picture but two charges: the second poster is paid for and can't be shown. The 6
  // unfinished ones have cost nothing yet.
  await expect.poll(() => pictures(program).count()).toBe(1)
  expect(paid(program)).toBe(2)

  // Keeps the new jobs queued until the title is being edited, so that the posters arrive during
  // the typing.
  const others = cloud.order({ do: 'hold-jobs', kind: 'poster', stage: 'queued' })
  await pressPoster(program, '只重做未完成项')
  await pictures(program).first().click()
  await page.keyboard.press('Escape')
  const title = poster(program).getByLabel('海报标题')
  await title.fill('面包')
  // Puts the caret between the two characters. A field that was drawn anew would lose this place,
  // and the inserted character would land elsewhere than in the middle.
  await title.press('ArrowLeft')
  // A handle stays with this one element, whereas a locator would quietly find its replacement.
  // Only so can the last check tell that the picture wasn't drawn anew.
  const picture = await pictures(program).first().locator('image').elementHandle()
  others.end()
  await expect.poll(() => pictures(program).count()).toBe(7)
  // Each index occurs once, so the redo left out the poster of unknown fate: 2 + 6 orders make 8
  // charges, but 1 + 6 pictures make 7.
  expect(orders(program).map(({ index }) => index)).toEqual([0, 1, 2, 3, 4, 5, 6, 7])
  expect(paid(program)).toBe(8)
  // Arriving posters don't disturb typing.
  await page.keyboard.insertText('大')
  expect(await title.inputValue()).toBe('面大包')
  expect(await picture?.evaluate(image => image.isConnected)).toBe(true)
})

hurriedJourney('a remake is finished by itself after its plan and an order got lost', patient, async ({ program }) => {
  const { cloud } = program
  await openPosters(program, 'remake')
  await choosePicture(program, /^选择参考海报/, 'shop.jpg')
  await pressPoster(program, '3 张')
  // The cloud makes this plan and only the answer is lost, while the second order below is lost
  // before the cloud handles it. No button is pressed after either loss, so the program must
  // recover from both by itself.
  const plan = cloud.order({ do: 'lose', when: 'after', method: 'POST', path: '/v1/posters/plans' })
  const first = cloud.order({ do: 'delay', ...ORDERS })
  await pressPoster(program, '生成 3 张海报')
  await plan.met
  await first.met
  const second = cloud.order({ do: 'lose', when: 'before', ...ORDERS })
  first.end()
  await second.met
  await expect.poll(() => posterButton(program, /^查看复刻.*大图$/).count()).toBe(3)
  // The lost order was not charged when it was lost, so sending it again still makes 3 charges for
  // 3 posters.
  expect(paid(program)).toBe(3)
})

hurriedJourney('a refused redo gives the poster back, and a new title costs nothing', patient, async ({ program }) => {
  const { cloud } = program
  const frame = poster(program)
  await openPosters(program, 'moments')
  await frame.getByLabel('店铺或商品名').fill('小满面包房')
  await pressPoster(program, '生成 1 张海报')
  const title = frame.getByLabel('海报标题')
  await title.waitFor()

  // Telemetry isn't counted.
  const asked = () => cloud.requests.filter(({ path }) => !path.startsWith('/v1/telemetry/'))
  // Marks the end of the log, so that the slice below has just the requests caused by the new
  // title. It must stay empty, as the title is set without the cloud.
  const before = asked().length
  await title.fill('周末第二只半价')
  await title.blur()
  await pictures(program).getByText('周末第二只半价').waitFor()
  expect(asked().slice(before)).toEqual([])

  // The refusal comes before the cloud's work, so the count of charges stays at 1.
  cloud.order({ do: 'answer', when: 'before', ...ORDERS, status: 422, body: { detail: '余额不足，请充值后再生成' } })
  await pressPoster(program, '重做这张')
  await frame.getByText('余额不足，请充值后再生成').first().waitFor()
  await pressPoster(program, '恢复上一版')
  await pictures(program).getByText('周末第二只半价').waitFor()
  expect(paid(program)).toBe(1)

  await pressPoster(program, '重做这张')
  await frame.getByText('版本 3').waitFor()
  await pictures(program).waitFor()
  // Both pictures are paid for, and the button exchanges them.
  const picture = () => pictures(program).locator('image').getAttribute('href')
  const newer = await picture()
  // The second click must not exchange the pictures back. If both counted, the newer picture would
  // be shown again and the comparison below would fail.
  await posterButton(program, '恢复上一版').dblclick()
  await frame.getByText('版本 2').waitFor()
  expect(await picture()).not.toBe(newer)
  await pressPoster(program, '恢复上一版')
  await frame.getByText('版本 3').waitFor()
  expect(await picture()).toBe(newer)
  expect(paid(program)).toBe(2)

  await frame.getByLabel('调整要求').fill('背景换成庭院')
  cloud.order({ do: 'answer', when: 'before', ...ORDERS, status: 402, body: { detail: '余额不足' } })
  await pressPoster(program, '修改这张')
  await pressPoster(program, '只重做未完成项')
  await pictures(program).waitFor()
  // Three bodies for five orders: the refusals with 422 and 402 are logged without theirs. The
  // last one shows that finishing the refused change still sends the user's wish.
  expect(orders(program).map(({ revision }) => revision)).toEqual(['', '', '背景换成庭院'])
  expect(paid(program)).toBe(3)
})

hurriedJourney(
  'words over the subject are set again for nothing, also while the user is elsewhere',
  async ({ program }) => {
    const { cloud } = program
    const frame = poster(program)
    const note = frame.getByText('图片核对 · 发现问题')
    cloud.order({ do: 'fail-job', kind: 'poster', code: 'compose_fix' })
    await openPosters(program, 'activity')
    await frame.getByLabel('活动主题').fill('小满周年庆')
    await pressPoster(program, '生成 1 张海报')
    await note.click()

    const repair = cloud.order({ do: 'delay', method: 'POST', path: '/v1/posters/jobs/<id>/recover' })
    await pressPoster(program, '修复排版')
    // The repair must be on its way before the user leaves, or the journey wouldn't show that it
    // goes on without its page.
    await repair.met
    await openPosters(program, 'moments')
    repair.end()
    await frame.getByLabel('店铺或商品名').fill('小满面包房')
    await pressPoster(program, '生成 1 张海报')
    await pictures(program).waitFor()
    await openPosters(program, 'activity', 'adjust')
    await frame.getByRole('heading', { name: '活动海报1' }).waitFor()
    await pictures(program).waitFor()
    expect(await note.count()).toBe(0)
    // One charge for each scene's poster; the repair adds none.
    expect(paid(program)).toBe(2)

    // A corrected title keeps the place that the cloud has given it, also over a new picture.
    const texts = () => pictures(program).locator('text')
    // Reads the coordinates of all texts, so a title that moves, or that pushes another text away,
    // changes the result.
    const places = () => texts().evaluateAll(all => all.map(text => [text.getAttribute('x'), text.getAttribute('y')]))
    const before = await places()
    await frame.getByLabel('海报标题').fill('小满三年啦')
    await pictures(program).getByText('小满三年啦').waitFor()
    expect(await places()).toEqual(before)
    await frame.getByText('核对活动信息').click()
    // The corrected title must also reach the activity's details, not just the picture.
    await frame.getByRole('paragraph').getByText('小满三年啦').waitFor()
    await pressPoster(program, '重做这张')
    await frame.getByText('版本 3').waitFor()
    await pictures(program).getByText('小满三年啦').waitFor()
    expect(await places()).toEqual(before)
  },
)
