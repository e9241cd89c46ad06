import { refusal } from './route.ts'

/** A sign-in that somebody confirms on a phone. `phone` is the number of whoever confirmed. */
export type Attempt = { id: string; secret: string; status: string; until: number; phone: string }

const MINUTES = 5

/** The sign-ins by code picture that are under way. The phone's side of them is played by `move`. */
export function createSignIns({ clock }: { clock: () => number }) {
  const attempts = new Map<string, Attempt>()
  return {
    start(id: string, secret: string): Attempt {
      const attempt = { id, secret, status: 'waiting', until: clock() + MINUTES * 60_000, phone: '13800138000' }
      attempts.set(id, attempt)
      return attempt
    },

    /** The attempt that only its starter can name; null when there is none. */
    find(id: unknown, secret: unknown): Attempt | null {
      const attempt = attempts.get(String(id))
      return attempt && attempt.secret === secret ? attempt : null
    },

    secondsLeft: ({ until }: Attempt) => Math.max(0, Math.floor((until - clock()) / 1000)),
    end: (id: string) => attempts.delete(id),

    /** What the phone did: moves one attempt, or the newest, to a status. */
    move({ id, status, phone }: { id?: string; status: string; phone?: string }) {
      const attempt = id === undefined ? [...attempts.values()].at(-1) : attempts.get(id)
      if (!attempt) throw refusal(404, 'No sign-in is under way')
      attempt.status = status
      if (phone !== undefined) attempt.phone = phone
    },

    expire(id: string): boolean {
      const attempt = attempts.get(id)
      if (attempt) attempt.until = clock()
      return attempt !== undefined
    },
  }
}
