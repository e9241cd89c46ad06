import type { Role } from '../role.ts'

/** Sums a long talk up, as the runtime asks for it when the talk grows beyond the model's window. */
export const summary: Role = {
  fits: ({ system, tools }) => tools.length === 0 && system.includes('摘要'),
  next({ words }) {
    const asked = [...words.matchAll(/^用户：(.+)$/gm)].map(([, line = '']) => `- ${line.slice(0, 80)}`)
    return { text: ['用户到目前为止提过：', ...asked.slice(-20)].join('\n') }
  },
}
