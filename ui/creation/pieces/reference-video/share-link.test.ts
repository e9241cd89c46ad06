/*
 * Tests which share texts yield a link and which files are accepted as reference video. The host
 * names come from the shared product settings, so the cases follow them.
 */
import { expect, test } from 'vitest'
import { outsideHosts } from '#common/product.ts'
import { parseShareLink } from './share-link.ts'
import { videoFileTrouble } from './video-files.ts'

const { douyinShort, douyinWeb, wechatChannels } = outsideHosts

// The first three rows show what is cut away: surrounding text, query and hash, Chinese brackets
// and full stop. The others must give nothing: two links, plain http, a port, credentials, ids
// that are too short, a host that merely begins like a known one, and no link.
test.each([
  [`7.43 复制打开抖音 https://${douyinShort}/iRNBho6u/，看看【老王】的作品`, `https://${douyinShort}/iRNBho6u/`],
  [
    `https://www.${douyinWeb}/video/7312345678901234567?from=share#top`,
    `https://www.${douyinWeb}/video/7312345678901234567`,
  ],
  [`（https://${wechatChannels}/sph/AbCd-1）。`, `https://${wechatChannels}/sph/AbCd-1`],
  [`https://${douyinShort}/iRNBho6u/ https://${douyinShort}/other/`, undefined],
  [`http://${douyinShort}/iRNBho6u/`, undefined],
  [`https://${douyinShort}:8443/iRNBho6u/`, undefined],
  [`https://me:secret@${douyinShort}/iRNBho6u/`, undefined],
  [`https://${douyinWeb}/video/731234567`, undefined],
  [`https://${wechatChannels}/sph/AbCd`, undefined],
  [`https://${douyinWeb}.example/video/7312345678901234567`, undefined],
  ['没有链接', undefined],
])('finds the one link to a work in %s', (text, link) => expect(parseShareLink(text)).toBe(link))

test('takes videos up to the limit, whatever the case of their extension', () => {
  const rules = { maxMB: 256, formats: 'MP4 / MOV' }
  const size = 256 * 1024 ** 2
  // Exactly 256 MiB still passes and one byte more does not. Only the part after the last dot
  // counts, so "shop.v2.MOV" is a MOV, while "mp4" has no extension at all.
  expect(videoFileTrouble({ name: 'shop.v2.MOV', size }, rules)).toBeUndefined()
  expect(videoFileTrouble({ name: 'shop.mov', size: size + 1 }, rules)).toBe('视频不能超过 256MB')
  expect(videoFileTrouble({ name: 'mp4', size }, rules)).toBe('请选择 MP4 / MOV 视频')
})
