/*
 * Finds the JSON list of saved sections in the prompt, gathers their labelled values and shortens
 * four of them for use in texts.
 */
import { isRecord } from '#common/checks.ts'

export type Business = { name: string; trade: string; customers: string; products: string }

const short = (text: string, most: number) => {
  // Keeps the first sentence or line; the ellipsis comes on top of the maximum length.
  const [first = ''] = text.trim().split(/[\n。；]/)
  return first.length > most ? `${first.slice(0, most)}…` : first
}

/** What the user has saved about the business, from the prompt; empty where nothing is saved. */
export function businessOf(system: string): Business {
  const [, json = '[]'] = /资料（JSON）：\s*\n(\[[\s\S]*?\n\]|\[\])/.exec(system) ?? []
  // A label that occurs again overwrites the earlier value. Malformed JSON leaves the map empty.
  const values = new Map<string, string>()
  try {
    const sections: unknown = JSON.parse(json)
    for (const section of Array.isArray(sections) ? sections : [])
      if (isRecord(section) && isRecord(section.内容))
        for (const [label, value] of Object.entries(section.内容)) values.set(label, String(value))
  } catch {}
  const value = (label: string, most: number) => short(values.get(label) ?? '', most)
  return {
    name: value('IP 名称', 20),
    trade: value('行业信息', 40),
    customers: value('目标客群', 40),
    products: value('产品和服务', 40),
  }
}
