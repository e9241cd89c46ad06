/**
 * The browser loads no page from a scheme that it doesn't know, so `scheme://host/path` lives there as
 * `http://host.<label>.scheme.localhost/path`, answered by this process. The label is secret: other programs
 * of this machine can't ask for what only the program's own pages may see.
 */
export type Addresses = {
  readonly label: string
  /** Both work on a single address and on any text that holds addresses, such as a message in JSON. */
  toBrowser(text: string): string
  toProgram(text: string): string
  /** Whether this process serves the browser's address. */
  isOwn(url: string): boolean
  /** The scheme and the program's form of a request's host, or null for a host that isn't this partition's. */
  host(name: string): { scheme: string; prefix: string } | null
}

/** A file address has no host. */
const NO_HOST = 'local'

/** Addresses of a scheme that isn't served are text like any other. */
export function createAddresses(
  label: string,
  schemes: readonly string[],
  isServed: (scheme: string) => boolean = () => true,
): Addresses {
  const names = schemes.join('|')
  // Within a text an address follows a quote or a bracket: prose that mentions a file address stays as it is.
  const program = new RegExp(`(?<=^|["'(]|blob:)(${names})://([\\w.-]*)`, 'g')
  const browser = new RegExp(`http://([\\w.-]+)\\.${label}\\.(${names})\\.localhost`, 'g')
  const host = new RegExp(`^([\\w.-]+)\\.${label}\\.(${names})\\.localhost$`)
  const toProgram = (scheme: string, name: string) => `${scheme}://${name === NO_HOST ? '' : name}`

  return {
    label,
    toBrowser: text =>
      schemes.some(scheme => text.includes(`${scheme}://`))
        ? text.replace(program, (whole, scheme, name) =>
            isServed(scheme) ? `http://${name || NO_HOST}.${label}.${scheme}.localhost` : whole,
          )
        : text,
    toProgram: text =>
      text.includes(label) ? text.replace(browser, (_, name, scheme) => toProgram(scheme, name)) : text,
    isOwn: url => host.test(URL.parse(url)?.hostname ?? ''),
    host(text) {
      const [, name, scheme] = host.exec(text) ?? []
      return name && scheme ? { scheme, prefix: toProgram(scheme, name) } : null
    },
  }
}
