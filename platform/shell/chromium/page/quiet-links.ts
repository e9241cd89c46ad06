/**
 * The browser shows the address of the link under the mouse or the keyboard in a bubble, unless it can't read that address.
 * So such a link has an unreadable one, except while it is being followed.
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
    // The page may have given it a new address meanwhile.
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
  for (const name of ['click', 'auxclick']) addEventListener(name, follow, true)
  // The page has gone there by itself. Where a view now takes the keyboard, the bubble would stay until the mouse moves.
  addEventListener('click', event => event.defaultPrevented && update())
}
