/*
 * Pins the platform rules: each case changes one valid post and expects the exact list of faults,
 * so their wording and order are fixed too. Composed bodies are compared to the last trailing
 * space.
 */
import { expect, test } from 'vitest'
import type { PlatformMetadata } from '#common/cloud/answers/social.ts'
import { checkPlatformMetadata, composePublishBody, splitKeywords } from './platforms.ts'

/**
 * Its title has 7 characters, which is just enough for tencent, the strictest platform.
 */
const post: PlatformMetadata = {
  platform: 'douyin',
  title: '面包刚刚出炉了',
  summary: '欢迎来尝。',
  keywords: ['面包', 'Cafe'],
}
const words = (count: number) => '字'.repeat(count)
const badKeyword = '关键词不带井号或空格，每个不超过20字'

// The emoji counts as two UTF-16 units, so 19 characters and an emoji make 21, over the limit of
// 20. The summary of 490 breaks two limits at once: its own 300, and 500 for the body, which comes
// to 7 + 1 + 490 + 1 + 10 = 509.
test.each<[Partial<PlatformMetadata>, string[]]>([
  [{ summary: '两行\n\t文字' }, []],
  [{ platform: 'tencent', title: words(6) }, ['标题需为7–15字']],
  [{ platform: 'tencent', title: `${words(7)}。` }, ['标题仅支持汉字、字母和数字']],
  [{ platform: 'xiaohongshu', title: `${words(19)}😀` }, ['标题需为1–20字']],
  [{ title: '标题　', summary: '\n摘要' }, ['标题包含无效字符或首尾空格', '摘要包含无效字符或首尾空格']],
  [{ keywords: ['Coffee', 'coffee', 'a b'] }, [badKeyword, '关键词不能重复']],
  [{ platform: 'kuaishou', keywords: ['a', 'b', 'c', ''] }, ['最多3个关键词', badKeyword]],
  [{ platform: 'kuaishou', summary: words(490) }, ['摘要需为1–300字', '发布正文与话题合计不能超过500字']],
  [{ platform: 'constructor' as never }, ['不支持的发布平台']],
])('%j breaks %j', (change, faults) => expect(checkPlatformMetadata({ ...post, ...change })).toEqual(faults))

test.each([
  ['douyin', '欢迎来尝。 #面包  #Cafe '],
  ['tencent', '面包刚刚出炉了\n#面包 #Cafe \n欢迎来尝。'],
  ['kuaishou', '面包刚刚出炉了\n欢迎来尝。\n#面包 #Cafe '],
  ['xiaohongshu', '欢迎来尝。\n#面包 #Cafe '],
] as const)('the body on %s', (platform, body) => expect(composePublishBody({ ...post, platform })).toBe(body))

test('keywords are split at every kind of separator', () => {
  expect(splitKeywords('咖啡，手冲、;;#拿铁\n')).toEqual(['咖啡', '手冲', '拿铁'])
})
