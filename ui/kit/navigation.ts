import type { NavigateFn } from '@tanstack/react-router'

let router: { navigate: NavigateFn } | undefined

/** The frame hands over its router once, before anything is drawn. */
export function holdRouter(given: { navigate: NavigateFn }): void {
  router = given
}

/** Opens a screen from outside the components, such as after a wait that may have mounted the page anew. */
export const navigate: NavigateFn = async options => {
  if (!router) throw new Error('页面尚未就绪')
  await router.navigate(options)
}
