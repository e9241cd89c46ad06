import { createHash, createHmac, randomBytes, randomUUID } from 'node:crypto'

/** Made from a UUID, which is fast: Node buffers the random bytes for many of them. */
export const newId = () => randomUUID().replaceAll('-', '')
export const newToken = () => randomBytes(32).toString('base64url')
export const sha256 = (content: string | Uint8Array) => createHash('sha256').update(content).digest('hex')
export const signatureOf = (text: string, secret: string) => createHmac('sha256', secret).update(text).digest('hex')
