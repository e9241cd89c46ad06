/**
 * Translates URLs between the program and the browser. The browser can't load custom schemes, so `scheme://host/path`
 * is `http://host.<label>.scheme.localhost/path` there, which this process serves. The label is a secret that keeps
 * other programs on this machine from requesting the pages.
 */
export type Addresses = {
  readonly label: string
  /** Both translate a single URL, or all URLs in a text such as a JSON message. */
  toBrowser(text: string): string
  toProgram(text: string): string
  /** Whether this process serves a URL of the browser. */
  isOwn(url: string): boolean
  /** The scheme and URL prefix for a request's host; null for a host of another partition. */
  host(name: string): { scheme: string; prefix: string } | null
}

/** The placeholder host of file URLs. */
const NO_HOST = 'local'

/** URLs of schemes that aren't served stay untranslated. */
export function createAddresses(
  label: string,
  schemes: readonly string[],
  isServed: (scheme: string) => boolean = () => true,
): Addresses {
  const names = schemes.join('|')
  // Within a text only URLs after a quote or a bracket are translated, not those in prose.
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
