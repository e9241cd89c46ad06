/** As the `ref` of one entry of a list: scrolls to it when it becomes that one. */
export function reveal(element: HTMLElement | null): void {
  element?.scrollIntoView({ block: 'nearest' })
}
