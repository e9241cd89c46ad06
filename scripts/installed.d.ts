export function makeExecutable(file: string): Promise<void>

export type InstalledOptions = {
  folder: string
  platform: NodeJS.Platform
  executable: string
  /** Entries that take the place of the shipped ones. */
  program?: string
  helper?: string
}
export function layOut(options: InstalledOptions): Promise<{ root: string; executable: string }>
