import type { HostPlugin } from '#platform/agent/index.ts'

/** The articles' preset is to come; the package holds its place in the profile. */
export const apply: HostPlugin['apply'] = () => {}
