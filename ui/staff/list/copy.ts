import type { AiStaff } from '#common/staff/records.ts'

const LONGEST_NAME = 47

/** A second staff member like this one, off duty: where it works and what it knows of the business is chosen anew. */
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
