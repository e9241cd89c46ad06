/*
 * Exercises the adapters between the page's requests and the shell, the saving service and the
 * cloud, with small objects that offer only the methods used. A poster passes through name check,
 * decoding, save dialog and account check before it is written, so the refusals assert that no
 * write happened. The other tests cover the order of dialogs, the scaling of brand images, and a
 * context that must arrive even when the cloud fails.
 */
import { describe, expect, test, vi } from 'vitest'
import type { AccountSnapshot } from '#common/account.ts'
import { cloudError } from '#common/cloud/exchange.ts'
import { chooseMaterial, exportPoster, readBrandImage, readContext } from './adapters.ts'

describe('exporting a poster', () => {
  const ownerId = 'a'.repeat(32)
  const archive = (text: string) => `data:application/zip;base64,${btoa(text)}`
  const whole = archive('PK\x03\x04rest')

  // `whileAsking` runs while the save dialog would be open, which is when the account can change
  // under an export.
  function setUp(whileAsking: (account: AccountSnapshot) => unknown = () => {}) {
    const account: AccountSnapshot = { generation: 1, user: { id: ownerId, phone_masked: '' }, reason: 'login' }
    const saving = {
      async saveTarget() {
        whileAsking(account)
        return { canceled: false as const, filePath: '/chosen', generation: account.generation }
      },
      // Accepts everything, so a changed account has to be caught by the export's own check of its
      // scope.
      checkDownloadSession() {},
      writeSavedMedia: vi.fn(async () => {}),
      addOpenedPath: vi.fn(),
    }
    // The snapshot is a copy: a later change of `account` must not reach one that was taken before
    // the dialog.
    const run = (name: string, dataUrl: string) =>
      exportPoster({ saving, snapshot: () => ({ ...account }) }, { name, dataUrl }, { ownerId, generation: 1 })
    return { saving, run }
  }

  test('an archive is written where the user says, and may be revealed', async () => {
    const { saving, run } = setUp()
    expect(await run('海报.zip', whole)).toEqual({ canceled: false, path: '/chosen' })
    expect(saving.writeSavedMedia).toHaveBeenCalledWith('/chosen', Buffer.from('PK\x03\x04rest'))
    expect(saving.addOpenedPath).toHaveBeenCalledWith('/chosen')
  })

  test("a folder that refuses the file is told in the user's words", async () => {
    const { saving, run } = setUp()
    // The sentence is chosen by the `code` property; the message is not looked at.
    saving.writeSavedMedia.mockRejectedValueOnce(Object.assign(new Error('EACCES: open'), { code: 'EACCES' }))
    await expect(run('海报.ZIP', whole)).rejects.toThrow('保存位置无写入权限')
  })

  // The extension selects the decoder. An archive named `.PNG`, or HTML named `.zip`, ends up in
  // `decodeMedia`, which accepts neither. In the last row the generation becomes 2 during the
  // dialog, while the export expects 1.
  test.each([
    ['海报文件格式无效', '海报.exe', whole],
    ['海报文件过大或格式无效', '海报.zip', archive('MZ..')],
    ['仅接受有效的音频、视频或图片', '海报.PNG', whole],
    ['仅接受有效的音频、视频或图片', '海报.zip', 'data:text/html;base64,UEsDBA=='],
    ['登录账号已变化', '海报.zip', whole, (account: AccountSnapshot) => account.generation++],
  ])('%s: nothing is written', async (sentence, name, dataUrl, whileAsking = undefined) => {
    const { saving, run } = setUp(whileAsking)
    await expect(run(name, dataUrl)).rejects.toThrow(sentence)
    expect(saving.writeSavedMedia).not.toHaveBeenCalled()
  })
})

test('before each of two recordings of one moment the user is told which one is wanted', async () => {
  const seen: string[] = []
  const shell = {
    message: async (_: unknown, { message }: { message: string }) => seen.push(message),
    // `push` returns the new length, which makes each path different, and both methods write to
    // one list, so that it shows their order.
    openDialog: async () => [`/${seen.push('dialog')}.mp4`],
  }
  for (const kind of ['avatar_front', 'avatar_side', 'voice']) await chooseMaterial({ shell, window: () => null }, kind)
  expect(seen).toEqual(['选择同步拍摄的正面视频', 'dialog', '选择同步拍摄的侧面视频', 'dialog', 'dialog'])
})

// The last column is the longest side asked for. For 3000 × 4000 it is 4000 × 1000 / 3000, which
// brings the shortest side to 1000. For 1200 × 16,000 the same rule gives about 13,333, which is
// capped at 8000.
test.each([
  ['that fits is sent as it is', 1, 1200, 8000, undefined],
  ['of a phone is scaled down', 4, 3000, 4000, 4000 / 3],
  ['that is long stays as readable as may be', 1, 1200, 16_000, 8000],
])('a brand image %s', async (_, megabytes, width, height, fit) => {
  const bytes = Buffer.alloc(megabytes * 1024 * 1024)
  // Signature, width and height are enough, since type and size are read from the header; the
  // zeros after it only add weight.
  bytes.write('\x89PNG\r\n\x1a\n', 'latin1')
  bytes.writeUInt32BE(width, 16)
  bytes.writeUInt32BE(height, 20)
  const recode = vi.fn(async (_: Uint8Array, __: object) => ({ bytes: Buffer.from('smaller'), width: 1, height: 1 }))
  const read = () =>
    readBrandImage({ saving: { readDownloadBytes: async () => bytes }, shell: { recode } }, 'https://a')
  const whole = { mediaType: 'image/png', data: bytes.toString('base64') }
  expect(await read()).toEqual(fit ? { mediaType: 'image/jpeg', data: btoa('smaller') } : whole)
  if (!fit) return
  expect(recode.mock.lastCall?.[1]).toEqual({ fit, type: 'jpeg', quality: 0.85 })
  // When scaling fails, the original is sent rather than no picture.
  recode.mockRejectedValue(new Error('No canvas'))
  expect(await read()).toEqual(whole)
})

// A refusal resolves to a cloud error while a missing login rejects. Both must give null, which
// stays distinct from an empty list of images.
test.each([
  ['lists them', async () => ({ items: ['logo'] }), ['logo']],
  ['refuses', async () => cloudError(503, '暂不可用'), null],
  ['is not asked', () => Promise.reject(new Error('请先登录')), null],
])(
  'the agent gets the business context, with brand images or without, when the cloud %s',
  async (_, request, brandAssets) => {
    const context = { categories: [], updated_at: 7, writable: true }
    expect(await readContext({ read: async () => context }, { request })).toEqual({ ...context, brandAssets })
  },
)
