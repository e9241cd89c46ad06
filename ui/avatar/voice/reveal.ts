/** Ref callback for the selected entry of a list: scrolls it into view when it becomes the selected one. */
export function reveal(element: HTMLElement | null): void {
  element?.scrollIntoView({ block: 'nearest' })
}
