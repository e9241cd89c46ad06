/** The page asks for its jobs every three seconds, which would make long tests: here it waits a tenth of that. */
const isAsking = (ms: number) => ms >= 1000 && ms <= 3000

const { setTimeout: wait } = window
Object.assign(window, { setTimeout: (work: () => void, ms = 0) => wait(work, isAsking(ms) ? ms / 10 : ms) })
