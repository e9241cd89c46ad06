/**
 * Maps the results of a glob over shipped files from file name to URL. The files themselves are loaded when they
 * are shown.
 */
export const byFileName = (found: Record<string, string>): Readonly<Record<string, string>> =>
  Object.fromEntries(Object.entries(found).map(([path, address]) => [path.slice(path.lastIndexOf('/') + 1), address]))
