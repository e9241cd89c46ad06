import { defineConfig } from 'vitest/config'
import { LongestFirst } from './tests/support/longest-first.ts'

const browser = ['tests/**/*.test.ts', '**/*.browser.test.ts']
const never = ['node_modules/**', 'dist*/**', '.cache/**']

/** `unit` runs after every edit; `program` needs the built program and Chromium. */
export default defineConfig({
  test: {
    sequence: { sequencer: LongestFirst },
    projects: [
      {
        extends: true,
        test: {
          name: 'unit',
          include: ['**/*.test.ts'],
          exclude: [...never, ...browser],
          environment: 'node',
          // Only guards against hanging: a busy machine takes many times as long.
          testTimeout: 240_000,
          hookTimeout: 60_000,
          expect: { poll: { timeout: 60_000 } },
          // Loading every module anew for each file costs more than the tests themselves.
          isolate: false,
          setupFiles: ['tests/support/patience.ts', 'tests/support/tidy.ts'],
        },
      },
      {
        extends: true,
        test: {
          name: 'program',
          include: browser,
          exclude: never,
          environment: 'node',
          // As above, and a program has more to do.
          testTimeout: 240_000,
          hookTimeout: 120_000,
          expect: { poll: { timeout: 120_000 } },
          isolate: false,
          setupFiles: 'tests/support/tidy.ts',
          // A journey often waits for its cloud: the processors have time for more than half as many as there are.
          maxWorkers: '75%',
        },
      },
    ],
  },
})
