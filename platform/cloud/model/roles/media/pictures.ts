/*
 * Holds two dialogues, one that renders a product card through a skill's script and one that finds
 * a logo. Each pass looks at the calls already made and returns either the next tool call or a
 * closing text, so a function is meant to be entered again after each tool result. The card's path
 * runs through the skill, a JSON request, a shell command, reading the picture and presenting it,
 * and a failed write or run ends it with the reason.
 */
import { recordsIn } from '../../../core/route.ts'
import {
  call,
  lastCall,
  mayCall,
  reasonOf,
  recordIn,
  skillFor,
  type Talk,
  withoutFiles,
  writtenAs,
} from '../../talk.ts'
import type { Answer } from '../../writer.ts'
import { answerOf, errorOf, picture, use, used } from './tools.ts'

/** Parses title and price, as in "商品卡：今早摘的桃，39 元/盒". */
function textsOf(words: string) {
  // The `s` flag lets the text run over line breaks, which the split below then treats as
  // separators. Without the label and a colon or comma, `told` is empty and the default title
  // applies.
  const [, told = ''] = /商品卡(?:片)?[：:，,]\s*(.+)/s.exec(withoutFiles(words)) ?? []
  const pieces = told.split(/[，,。；\n]/).map(piece => piece.trim())
  // In "今早摘的桃，39 元/盒" the second piece has a digit before 元 and becomes the price, so the first is
  // left as the title. The order doesn't matter: a price that comes first is skipped by the title
  // search.
  const price = pieces.find(piece => /\d.*(元|块)|[¥￥]\s*\d/.test(piece))
  const title = pieces.find(piece => piece && piece !== price)
  return {
    title: (title?.replace(/^[卖是给]/, '') || '今日推荐').slice(0, 32),
    ...(price && { price: price.slice(0, 24) }),
  }
}

/** Makes a product card: writes the request, runs the skill's script on this machine and presents the picture. */
export function card(talk: Talk): Answer {
  const skill = skillFor(talk, /merchant-product-image/)
  const shell = talk.tools.find(name => name === 'bash' || name === 'pwsh')
  const [, workspace] = /^工作文件夹：(.+)$/m.exec(talk.system) ?? []
  if (!skill || !shell || !workspace)
    return { text: '商品卡由“生意参谋”来做。新建一段对话，选“Corvane · 生意参谋”，再把这句话和照片发给它。' }
  const loaded = lastCall(talk, 'skill')
  if (!loaded) return call('skill', { name: skill }, '好，我来排一张商品卡。')
  const [, folder] = /这个技能的文件夹：(.+)/.exec(loaded.result) ?? []
  if (!folder) return { text: '商品卡暂时做不了，请稍后再试。' }

  // The write call and the shell command both use this name, so the script reads the file that was
  // just written.
  const request = writtenAs(talk, '商品卡.json')
  const written = lastCall(talk, 'write')
  if (!written) {
    // Takes the first attached picture; the path ends at "]" or at a full-width comma, where
    // further details may follow.
    const [, photo] = /\[图片：[^\n]+?，路径 ([^\]，]+)/.exec(talk.words) ?? []
    // The time in the name prevents overwriting an earlier picture.
    const moment = new Date().toLocaleString('sv').replace(/\D/g, '').slice(4)
    const content = {
      ...textsOf(talk.words),
      ...(photo && { imagePath: photo.startsWith('/') ? photo : `${workspace}/${photo}` }),
      layout: 'square',
      theme: 'warm',
      outputPath: `${workspace}/商品卡-${moment}.png`,
    }
    return call('write', { path: request, content: JSON.stringify(content, null, 2) })
  }
  if (written.failed) return { text: `商品卡没有做成。${reasonOf(written)}` }

  const run = lastCall(talk, shell)
  const command = `node "${folder.trim()}/scripts/render-card.mjs" "${workspace}/${request}"`
  if (!run) return call(shell, { command, purpose: '在这台电脑上排出商品卡图片' })
  // A run that failed and one that printed no path end alike, with the reason taken from the run.
  const path = run.failed ? undefined : pathIn(run.result)
  if (!path) return { text: `商品卡没有做成。${reasonOf(run)}` }
  if (!lastCall(talk, 'read')) return call('read', { path })
  if (!lastCall(talk, 'present')) return call('present', { path, title: '商品卡.png' })
  return {
    text: '商品卡做好了，方图正好发朋友圈。价格和品名请再核对一遍；要改字，就说“商品卡：品名，价格”，我重新排一张。',
  }
}

function pathIn(output: string): string | undefined {
  // Searches from the end, so log lines before the script's JSON line don't matter. The JSON has
  // to stand on a single line.
  const line = output.split('\n').findLast(each => each.trim().startsWith('{'))
  const { path } = recordIn(line ?? '')
  return typeof path === 'string' ? path : undefined
}

/** Finds the logo among the brand images and reads it; of several, the user chooses one. */
export function logo(talk: Talk): Answer {
  const listed = used(talk, 'assets', { action: 'list' })
  if (!listed) return use('assets', { action: 'list' }, '我去图片资料里找一下。')
  if (listed.failed) return { text: `图片资料暂时打不开。${errorOf(listed)}` }
  const logos = recordsIn(answerOf(listed).brand_assets).filter(({ category }) => category === 'logo')
  if (!logos.length) return { text: '图片资料里还没有标志。请到“我的资料”里的“图片资料”添加，之后海报和视频都能用上。' }

  const names = logos.map(({ name }) => ({ label: String(name) }))
  if (logos.length > 1 && mayCall(talk, 'ask_user'))
    return call('ask_user', { question: '有几个标志，你说的是哪一个？', choices: names.slice(0, 8) })
  const answer = lastCall(talk, 'ask_user')?.result ?? ''
  const one = logos.length > 1 ? logos.find(({ name }) => answer.includes(String(name))) : logos[0]
  if (!one) return { text: '好，想好用哪一个再告诉我。' }
  const seen = used(talk, 'assets', { action: 'get' })
  if (!seen) return use('assets', { action: 'get', brand_id: one.id })
  if (seen.failed) return { text: `找到了“${one.name}”，但没能打开来看。${errorOf(seen)}` }
  const [, path] = /\[图片：[^\n]+?，路径 ([^\]，]+)/.exec(seen.result) ?? []
  return {
    text: [
      ...(path ? [picture(String(one.name), path)] : []),
      `找到了“${one.name}”。做海报和视频时我直接用这份原图，不会重画。`,
    ].join('\n\n'),
  }
}
