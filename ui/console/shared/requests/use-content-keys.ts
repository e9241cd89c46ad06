import { useState } from 'react'
import { newRequestKey } from './request.ts'

/**
 * Sends what makes something new. The same content goes out under the same key until it is known to be stored, however
 * often it is tried from this screen.
 */
export function useContentKeys() {
  const [keys] = useState(() => new Map<string, string>())
  return async <Answer>(content: string, send: (key: string) => Promise<Answer>): Promise<Answer> => {
    const key = keys.get(content) ?? newRequestKey()
    keys.set(content, key)
    const answer = await send(key)
    keys.delete(content)
    return answer
  }
}
