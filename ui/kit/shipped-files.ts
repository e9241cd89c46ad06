/** The addresses that a glob over shipped files found, by file name. Only addresses: no file is read before it is shown. */
export const byFileName = (found: Record<string, string>): Readonly<Record<string, string>> =>
  Object.fromEntries(Object.entries(found).map(([path, address]) => [path.slice(path.lastIndexOf('/') + 1), address]))
