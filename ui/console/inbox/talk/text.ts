const MOST = 3000

/** What goes out of a typed text: the cloud takes 3,000 characters, and none that is cut in half. */
export function messageTextOf(typed: string): { text: string; isCut: boolean } {
  const whole = typed.trim()
  const text = whole.slice(0, MOST).replace(/[\uD800-\uDBFF]$/, '')
  return { text, isCut: whole.length > MOST }
}
