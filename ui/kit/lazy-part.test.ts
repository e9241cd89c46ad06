/*
 * Checks `lazyPart` through server rendering, where a component that isn't loaded yet gives the
 * fallback.
 */
import { createElement, Suspense } from 'react'
import { renderToString } from 'react-dom/server'
import { expect, test } from 'vitest'
import { lazyPart } from './lazy-part.tsx'

test('what was fetched before is drawn without a sign of loading', async () => {
  const Greeting = lazyPart(
    async () =>
      ({ name }: { name: string }) =>
        `你好，${name}`,
  )
  // Renders from scratch at each call, so `Part` chooses again between the fetched component and
  // the lazy one.
  const drawn = () =>
    renderToString(createElement(Suspense, { fallback: '正在加载' }, createElement(Greeting, { name: '小满' })))

  expect(drawn()).toContain('正在加载')
  Greeting.fetch()
  await expect.poll(drawn).toContain('你好，小满')
  expect(drawn()).not.toContain('正在加载')
})
