import { useState } from 'react'
import { isDeleted, newRequestKey } from './request.ts'

/**
 * Sends what makes something new. The same content goes out under the same key until it is known to be stored, however
 * often it is tried from this screen.
 */
export function useContentKeys() {
  const [keys] = useState(() => new Map<string, string>())
  return async function sendOnce<Answer>(content: string, send: (key: string) => Promise<Answer>): Promise<Answer> {
    const tried = keys.get(content)
    const key = tried ?? newRequestKey()
    keys.set(content, key)
    const answer = await send(key)
    keys.delete(content)
    // An earlier try had arrived after all, and what it made was deleted since: the user wants it anew.
    return tried && isDeleted(answer) ? sendOnce(content, send) : answer
  }
}
