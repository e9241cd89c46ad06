export const bytesToHex = (bytes: Uint8Array): string =>
  Array.from(bytes, byte => byte.toString(16).padStart(2, '0')).join('')

export const sha256Hex = async (bytes: BufferSource): Promise<string> =>
  bytesToHex(new Uint8Array(await crypto.subtle.digest('SHA-256', bytes)))

/** 32 random lower-case hexadecimal digits, the form of the cloud's own ids. */
export const newHexId = (): string => bytesToHex(crypto.getRandomValues(new Uint8Array(16)))
