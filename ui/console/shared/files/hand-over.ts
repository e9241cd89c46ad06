/** Long enough for the browser to have taken the bytes. */
const TAKEN_MS = 40_000

/** Gives the user a file whose bytes the page holds. */
export function handOver(bytes: Uint8Array<ArrayBuffer>, name: string) {
  const href = URL.createObjectURL(new Blob([bytes], { type: 'application/octet-stream' }))
  Object.assign(document.createElement('a'), { href, download: name }).click()
  setTimeout(() => URL.revokeObjectURL(href), TAKEN_MS)
}
