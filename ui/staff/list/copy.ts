import type { AiStaff } from '#common/staff/records.ts'

const LONGEST_NAME = 47

/** A copy of a staff member, switched off and without channels and knowledge spaces: these have to be selected anew. */
export function copyOf({ name, data }: Pick<AiStaff, 'name' | 'data'>): Pick<AiStaff, 'name' | 'data'> {
  const skills = Object.entries(data.skills ?? {}).map(([id, { knowledge_ids: _, ...skill }]) => [id, skill])
  return {
    name: `${[...name].slice(0, LONGEST_NAME).join('')}_副本`,
    data: {
      ...data,
      channel_ids: [],
      knowledge_ids: [],
      enabled: false,
      ...(data.skills && { skills: Object.fromEntries(skills) }),
    },
  }
}
