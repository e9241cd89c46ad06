/** Copies text and HTML unchanged. The asynchronous clipboard API would strip the HTML's styles. */
export default function copyContent(content: { text?: string; html?: string }): boolean {
  let copied = false
  const onCopy = (event: ClipboardEvent) => {
    event.preventDefault()
    if (content.text !== undefined) event.clipboardData?.setData('text/plain', content.text)
    if (content.html !== undefined) event.clipboardData?.setData('text/html', content.html)
    copied = true
  }
  document.addEventListener('copy', onCopy, { once: true })
  return document.execCommand('copy') && copied
}
