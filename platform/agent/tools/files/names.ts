/** The files below a folder whose names match. Some patterns take a long name apart for ever. */
export async function namesBelow(folder: string, pattern: string): Promise<string[]> {
  const { glob } = await import('tinyglobby')
  return glob(pattern, {
    cwd: folder,
    ignore: ['**/node_modules/**', '**/.git/**'],
    absolute: true,
    caseSensitiveMatch: false,
    dot: false,
    expandDirectories: false,
    followSymbolicLinks: false,
  })
}
