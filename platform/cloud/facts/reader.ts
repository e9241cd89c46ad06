import type { FileHandle } from 'node:fs/promises'

const WINDOW = 64 * 1024

/** Small reads anywhere in a file of any size; neighbouring ones touch the disk once. */
export function createReader(file: FileHandle, size: number) {
  let start = 0
  let window: Buffer = Buffer.alloc(0)
  return {
    size,
    /** The bytes from `at` on; fewer than asked for at the end of the file. */
    async bytes(at: number, length: number): Promise<Buffer> {
      if (at < start || at + length > start + window.length) {
        const buffer = Buffer.alloc(Math.max(WINDOW, length))
        const { bytesRead } = await file.read(buffer, 0, buffer.length, at)
        start = at
        window = buffer.subarray(0, bytesRead)
      }
      return window.subarray(at - start, at - start + length)
    },
  }
}

export type Reader = ReturnType<typeof createReader>
