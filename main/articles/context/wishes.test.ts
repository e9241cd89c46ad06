/*
 * Pins down how withWishes reads length limits and picture wishes out of Chinese sentences. The
 * tables pair near-identical wordings with different outcomes, so a change to one pattern shows
 * which neighbours it disturbs. Limits come first, then the effect of workflow and scope on them,
 * then pictures under two starting policies.
 */
import { expect, test } from 'vitest'
import type { GrowthConstraints, GrowthWorkflow } from '#common/articles/tasks.ts'
import { withWishes } from './wishes.ts'

/**
 * The given constraints are spread last and so replace the defaults. The defaults hold no
 * maxVisibleChars, so undefined in a result means that no limit was taken from the words.
 */
const wished = (wish: string, workflow: GrowthWorkflow = 'rewrite', given: Partial<GrowthConstraints> = {}) =>
  withWishes(
    {
      allowSearch: true,
      factsPolicy: 'provided_and_cited_only',
      editScope: 'full',
      imagePolicy: 'existing_only',
      ...given,
    },
    wish,
    workflow,
  )

// Limits above 300 are judged more loosely than low ones: "标题更吸引人，不超过800字" gives 800, while the
// same sentence with 20 gives nothing. In "标题20字以内、正文200字以内" the 20 is passed over because its
// clause names the title, and the 200 counts.
test.each([
  ['标题改得更吸引人，标题不超过20字', undefined],
  ['标题改得更吸引人，不超过20字', undefined],
  ['标题改得更吸引人。语气活泼一点，20字以内', undefined],
  ['标题：不超过20字以内', undefined],
  ['改成不超过20字的标题', undefined],
  ['每段不超过60字', undefined],
  ['每段正文最多60字', undefined],
  ['介绍三款面包，每款上限50字', undefined],
  ['第一段不超过50字', undefined],
  ['开头点明文章主题，不超过50字', undefined],
  ['每个部分不超过400字', undefined],
  ['结尾加一句提醒，不超过30字', undefined],
  ['补充门店地址，不超过30字', undefined],
  ['第二自然段缩短到80字以内', undefined],
  ['活动规则写清楚，不超过100字', undefined],
  ['介绍一下老板，100字以内', undefined],
  ['文章里的店名不超过10字', undefined],
  ['分成小段，60字以内一段', undefined],
  ['文章开头不超过400字', undefined],
  ['写一篇1,500字以内的文章', undefined],
  ['写一篇1，500字以内的文章', undefined],
  ['突出买2送1，1000字以内', 1000],
  ['太长了，压缩到300字以内', 300],
  ['标题20字以内、正文200字以内', 200],
  ['精简一点，不超过800字', 800],
  ['写给每位老顾客，800字以内', 800],
  ['标题不变，正文不超过200字', 200],
  ['标题更吸引人，不超过800字', 800],
  ['标题和正文一共不超过800字', 800],
  ['每段不超过60字，全文不超过800字', 800],
  ['全文800字以内，标题不超过20字', 800],
  ['写一篇不超过800字的文章，分三段，每段都有小标题', 800],
  ['周末吐司怎么挑\n补充要求：200字以内', 200],
])('“%s” limits the article to %s characters', (wish, limit) => {
  expect(wished(wish).maxVisibleChars).toBe(limit)
})

// A limit on the title counts once the title is the whole job, through the workflow or through
// "只改标题" in the words. Layout is exempt from that, and with block_ids no limit is read at all.
test.each<[string, GrowthWorkflow, Partial<GrowthConstraints>, number | undefined]>([
  ['标题不超过20字', 'title', { editScope: 'title_only' }, 20],
  ['只改标题，标题不超过20字', 'rewrite', {}, 20],
  ['只改标题颜色，标题不超过20字', 'layout', {}, undefined],
  ['改短一点，不超过60字', 'rewrite', { editScope: 'block_ids' }, undefined],
])('“%s” in the task %s %j: %s', (wish, workflow, given, limit) => {
  expect(wished(wish, workflow, given).maxVisibleChars).toBe(limit)
})

// Pictures start as existing_only here, so just the stricter pattern applies. What follows the
// word decides: "不要图片" turns them off, "不要图片说明文字" keeps them.
test.each([
  ['不要图片说明文字', 'existing_only'],
  ['不要图片上的文字', 'existing_only'],
  ['不要配图的水印', 'existing_only'],
  ['不需要图片太大', 'existing_only'],
  ['不要图片挤在一起', 'existing_only'],
  ['开头不要图片，直接说事', 'existing_only'],
  ['要不要配图都行', 'existing_only'],
  ['别写成纯文字', 'existing_only'],
  ['不要图片', 'off'],
  ['不要配图，也不要图片说明文字', 'off'],
  ['写一篇不需要配图的文章', 'off'],
  ['标题和正文都不要图片和表格', 'off'],
  ['周末吐司怎么挑\n补充要求：不要图片', 'off'],
  ['纯文字就好', 'off'],
])('“%s” leaves the pictures: %s', (wish, policy) => {
  expect(wished(wish).imagePolicy).toBe(policy)
})

// Starting from search_or_generate brings in the looser pattern as well. In the last row "保留图片"
// first lowers the policy to existing_only, so the looser pattern is no longer tried and "别再配图"
// doesn't switch pictures off.
test.each([
  ['不要配图直接写正文', 'off'],
  ['不用配图', 'off'],
  ['这篇别配图', 'off'],
  ['不要图，我自己拍', 'off'],
  ['不需要再给我生成图片', 'off'],
  ['不要AI配图，我有照片', 'off'],
  ['配图就不用了，我自己拍', 'off'],
  ['模糊的图片不要', 'search_or_generate'],
  ['图片不要太花', 'search_or_generate'],
  ['开头不要图片', 'search_or_generate'],
  ['三款面包分别配图', 'search_or_generate'],
  ['要不要配图都行', 'search_or_generate'],
  ['识别图片里的价格', 'search_or_generate'],
  ['不要图片上的文字', 'search_or_generate'],
  ['不要图片说明', 'search_or_generate'],
  ['不要图文混排', 'search_or_generate'],
  ['我们什么都不图，就图大家吃得开心', 'search_or_generate'],
  ['选材料不要图便宜，别忘了配图', 'search_or_generate'],
  ['保留图片，别再配图', 'existing_only'],
])('where pictures would be made, “%s” means: %s', (wish, policy) => {
  expect(wished(wish, 'write', { imagePolicy: 'search_or_generate' }).imagePolicy).toBe(policy)
})
