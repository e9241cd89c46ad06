import type { ConsoleRecord } from '#common/console/records.ts'
import type { AiStaff } from '#common/staff/records.ts'

/** A collection of documents that AI staff can use. */
export type KnowledgeSpace = ConsoleRecord

const LONGEST_NAME = 160

/** The reason why the name is invalid, or an empty text. */
export function spaceNameTrouble(name: string): string {
  if (!name.trim()) return '知识库名称不能为空'
  return name.length > LONGEST_NAME ? '知识库名称最多160字' : ''
}

export const staffOfSpace = (staff: readonly AiStaff[], { id }: KnowledgeSpace) =>
  staff.filter(({ data }) => Array.isArray(data.knowledge_ids) && data.knowledge_ids.includes(id))
