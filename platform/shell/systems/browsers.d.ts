export const BROWSER_WANTED: string

export function findBrowser(options?: {
  environment?: Readonly<Record<string, string | undefined>>
  platform?: NodeJS.Platform
  exists?: (path: string) => boolean
}): string | undefined
