import { createHash } from 'node:crypto'

/** In hexadecimal digits: what keys, fingerprints and the names of pictures are made of. */
export const sha256 = (content: string | Uint8Array) => createHash('sha256').update(content).digest('hex')
