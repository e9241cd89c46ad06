/*
 * Checks the life of a plugin context through its public methods: waiting for a service, cleaning
 * up when it goes, and passing on failures of starting and ending.
 */
import { expect, test } from 'vitest'
import { Context } from './context.ts'

type Services = { store: { add(word: string): () => void; words: string[] } }
type Events = { said: (word: string) => void }

test('a plugin starts when its services are there, and what it registered ends with it', async () => {
  const root = Context.root<Services, Events>()
  const words: string[] = []
  const heard: string[] = []
  const mounted = root.plugin(
    {
      inject: ['store'],
      apply(ctx, word: string) {
        ctx.use('store').add(word)
        ctx.on('said', heardWord => void heard.push(heardWord))
      },
    },
    'one',
    { preset: 'shop' },
  )
  expect(words).toEqual([])

  const withdraw = root.provide('store', caller => ({
    words,
    // The effect belongs to the calling context, not to the provider, so the word goes when the
    // plugin's context ends.
    add: word =>
      caller.effect(() => {
        words.push(`${caller.preset}: ${word}`)
        return () => void words.splice(0)
      }),
  }))
  // Providing the store only schedules `apply` in a promise; without this wait the list would
  // still be empty.
  await mounted.ready
  expect(words).toEqual(['shop: one'])

  for (const handler of root.handlers('said', 'shop')) handler('hello')
  for (const handler of root.handlers('said', 'other')) handler('unheard')
  expect(heard).toEqual(['hello'])

  // No wait is needed here: these clean-ups are synchronous and finish before `withdraw` returns.
  withdraw()
  expect(words).toEqual([])
  expect(root.handlers('said', 'shop')).toEqual([])
})

test('a plugin that fails tells whoever mounted it', async () => {
  const root = Context.root<Services, Events>()
  const { ready } = root.plugin({ apply: () => Promise.reject(new Error('no key')) }, undefined)
  await expect(ready).rejects.toThrow('no key')
})

test('ending goes on after a failing clean-up and reports it', async () => {
  const root = Context.root<Services, Events>()
  const ended: string[] = []
  root.effect(() => () => void ended.push('first'))
  // Registered second, this clean-up runs first, so the other one is reached only if ending goes
  // on after the error.
  root.effect(() => () => {
    throw new Error('stuck')
  })
  await expect(root.dispose()).rejects.toThrow('stuck')
  expect(ended).toEqual(['first'])
})
