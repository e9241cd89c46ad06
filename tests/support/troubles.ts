/** Numbers between 0 and 1 that are the same for the same seed. */
export function randomFrom(seed: number) {
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}

/** Where is asked what became of something. */
export const questions = [
  ...['/v1/jobs/by-key/<key>', '/v1/jobs/<id>', '/v1/text/requests/<key>', '/v1/assets/<id>/media'],
  '/v1/creation/projects/<id>',
]

/** What can go wrong with any request. */
export const troubles = [
  { do: 'lose', when: 'before' },
  { do: 'lose', when: 'after' },
  { do: 'answer', when: 'before', status: 503 },
  { do: 'answer', when: 'after', status: 500 },
  { do: 'answer', when: 'after', status: 502, body: '<html>Bad gateway</html>' },
  { do: 'delay', ms: 300 },
  { do: 'delay', ms: 1500 },
] as const

/** After the work was done no honest cloud says that it refuses. */
export const refusals = [
  { do: 'answer', when: 'before', status: 422, body: { detail: '内容未通过审核' } },
  { do: 'answer', when: 'before', status: 429 },
] as const
