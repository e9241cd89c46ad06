import { productionApiOrigin, webSiteOrigins } from '#common/product.ts'

/** A development run talks to a cloud of its own, which the build can't know. */
export const cloudApiBase = (): string => window.dovrelDevelopment?.cloudApiBase ?? productionApiOrigin
/** The one origin beside the product's own that media may come from. */
export const developmentOrigin = (): string | null => window.dovrelDevelopment?.cloudApiBase ?? null
export const webSite = (): string => window.dovrelDevelopment?.webSite ?? webSiteOrigins[0]
