/** Scrolls as little as it takes to show the element. As a `ref` it does so for an entry that becomes the current one. */
export function intoView(element: Element | null | undefined): void {
  element?.scrollIntoView({ block: 'nearest' })
}
