import type { HostPlugin } from '#platform/agent/index.ts'

/** These skills are to come; the package holds its place in the profile. */
export const apply: HostPlugin['apply'] = () => {}
