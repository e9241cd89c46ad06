/*
 * Works out how much to stock by running a skill's script. Successive passes load the skill, run
 * the command found in its text and show the output. General advice is the answer whenever the
 * skill, a shell or a usable command is lacking, and it also follows a failed run.
 */
import { call, type Flow, lastCall, reasonOf, skillFor } from './flow.ts'

/** The command that a skill's text gives for its script, with the script's place in full. */
function commandOf(skill: string): string | null {
  const [, folder] = /这个技能的文件夹：(.+)/.exec(skill) ?? []
  // The quotes around the script are optional in the skill's text; the command built below puts
  // them around the full path.
  const [, script, rest = ''] = /node "?(scripts\/[\w./-]+\.m?js)"?([^\n`]*)/.exec(skill) ?? []
  const listed = /^- (scripts\/[\w./-]+\.m?js)$/m.exec(skill)?.[1]
  const file = script ?? listed
  // Folder "/s" and script "scripts/a.mjs" give `node "/s/scripts/a.mjs"` plus any arguments.
  return folder && file ? `node "${folder.trim()}/${file}"${rest.trimEnd()}` : null
}

const general = [
  '备货可以用一个简单的算法：',
  '> **该备多少 = 每天卖出的量 ×（到货天数 + 2 天富余）− 手上的存货**',
  '比如每天卖 12 份、进货要 3 天、手上还有 20 份，就是 12 × 5 − 20 = **40 份**。',
  '把最近两周的销售表发给我，我按每款商品算给你。',
].join('\n\n')

/** Has the skill's own script reckon, and explains what it has printed. */
export const stock: Flow = talk => {
  const skill = skillFor(talk, /备货|库存/)
  const shell = talk.tools.find(name => name === 'bash' || name === 'pwsh')
  if (!skill || !shell) return { text: general }
  const loaded = lastCall(talk, 'skill')
  if (!loaded) return call('skill', { name: skill }, '我用备货计算来算一遍。')
  const command = loaded.failed ? null : commandOf(loaded.result)
  if (!command) return { text: general }
  const run = lastCall(talk, shell)
  // An earlier run, even a failed one, keeps the command from being started twice.
  if (!run) return call(shell, { command, purpose: '按销量和到货天数计算该备多少货' })
  if (run.failed) return { text: `计算没有完成。${reasonOf(run)}\n\n${general}` }
  const lines = run.result.split('\n').filter(line => line.trim())
  return {
    text: [
      '算好了，结果是：',
      lines.map(line => (/^[-|#>]/.test(line.trim()) ? line : `- ${line.trim()}`)).join('\n'),
      '这是用技能里的示例数字算的。告诉我你的**每天销量、到货天数和现有存货**，我换成你的数字再算一遍。',
    ].join('\n\n'),
  }
}
