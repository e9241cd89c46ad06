const packageVersion = /^(?:0|[1-9]\d*)(?:\.(?:0|[1-9]\d*)){2}(?:-[0-9A-Za-z]+(?:[.-][0-9A-Za-z]+)*)?$/

/** A package version as users read it: "2.4.0" is V2.4. */
export function displayVersion(version: string): string {
  if (!packageVersion.test(version)) throw new Error('客户端版本号无效')
  return `V${version.replace(/\.0$/, '')}`
}
