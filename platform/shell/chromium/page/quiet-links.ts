/**
 * Hides the browser's status bubble, which shows the URL of the hovered or focused link. Such a link gets an invalid
 * URL, for which there is no bubble, and its own one back when it's clicked or copied.
 */
export default function quietLinks() {
  const UNREADABLE = 'http://['
  const addresses = new Map<HTMLAnchorElement, string>()

  function hide(link: HTMLAnchorElement) {
    const address = link.getAttribute('href')
    if (address === null || address === UNREADABLE) return
    addresses.set(link, address)
    link.setAttribute('href', UNREADABLE)
  }
  function restore(link: HTMLAnchorElement) {
    // Unless the page has set a new URL meanwhile.
    if (link.getAttribute('href') === UNREADABLE) link.setAttribute('href', addresses.get(link) ?? '')
    addresses.delete(link)
  }
  function update() {
    const current = [...document.querySelectorAll<HTMLAnchorElement>('a:hover, a:focus')]
    for (const link of addresses.keys()) if (!current.includes(link)) restore(link)
    for (const link of current) hide(link)
  }
  function follow() {
    for (const link of addresses.keys()) restore(link)
    setTimeout(update)
  }
  for (const name of ['pointerover', 'pointerout', 'focusin', 'focusout']) addEventListener(name, update, true)
  // Copied text contains the URLs of its links.
  for (const name of ['click', 'auxclick', 'copy', 'cut']) addEventListener(name, follow, true)
  // The page handled the click itself. If a view gets the focus then, the bubble would stay until the mouse moves.
  addEventListener('click', event => event.defaultPrevented && update())
  // By then the browser has put the invalid URL into the dragged data.
  addEventListener('dragstart', ({ target, dataTransfer }) => {
    if (!(target instanceof HTMLAnchorElement) || !dataTransfer?.getData('text/uri-list').startsWith(UNREADABLE)) return
    restore(target)
    // The host name of the program's own pages is a secret.
    if (target.host === location.host) return
    dataTransfer.setData('text/uri-list', target.href)
    dataTransfer.setData('text/plain', target.href)
    dataTransfer.setData('text/html', target.outerHTML)
  })
}
