/** The most bytes of a photo, before and after it is converted: 10 MiB. */
export const photoMaxBytes = 10 * 1024 * 1024
