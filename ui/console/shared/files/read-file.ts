/** The whole file as base64, for a request's body. */
export const base64Of = (file: Blob, failure: string): Promise<string> =>
  new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result).replace(/^[^,]*,?/, ''))
    reader.onerror = () => reject(new Error(failure))
    reader.readAsDataURL(file)
  })

/** Until the page shows what was just set: a large file keeps it from drawing for a while. */
export const afterPaint = (): Promise<void> =>
  new Promise(resolve => {
    requestAnimationFrame(() => setTimeout(resolve))
    // Nothing is drawn in a window out of sight.
    setTimeout(resolve, 100)
  })
