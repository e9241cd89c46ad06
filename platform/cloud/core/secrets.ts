import { createHash, createHmac, randomBytes } from 'node:crypto'

export const newId = () => randomBytes(16).toString('hex')
export const newToken = () => randomBytes(32).toString('base64url')
export const sha256 = (content: string | Uint8Array) => createHash('sha256').update(content).digest('hex')
export const signatureOf = (text: string, secret: string) => createHmac('sha256', secret).update(text).digest('hex')
