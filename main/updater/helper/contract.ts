import type { HelperPlan } from '../messages.ts'
import type { ReleaseConfig } from '../policy.ts'
import type { UpdateSystem } from '../system.ts'

/** What must not stay behind when nothing comes of the update. */
export type Traces = { stage: string | null; mount: string | null }

export type Preparation = {
  system: UpdateSystem
  settings: ReleaseConfig
  traces: Traces
  /** Aborted when the program has lost interest. */
  signal: AbortSignal
}

/** Everything that the replacement needs, on the volume of the installation. */
export type Staged = {
  plan: HelperPlan
  /** The version that is installed. */
  version: string
  folder: string
  /** Where the replaced installation is kept; on Windows a copy of it lies there already. */
  previous: string
  /** The verified new bundle. macOS only. */
  next: string
}

/** The program only learns that it failed; the name is for whoever looks for the reason. */
export function must(holds: boolean, refusal: string): asserts holds {
  if (!holds) throw new Error(refusal)
}
