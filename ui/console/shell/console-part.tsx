import { CatchBoundary } from '@tanstack/react-router'
import { type ComponentType, useState } from 'react'
import { lazyPart } from '#ui/kit/lazy-part.tsx'
import { FailedFace } from '#ui/kit/parts/index.ts'

/**
 * A page with a chunk of its own. One that doesn't arrive, or can't be drawn, says so in its place: the console around
 * it stays, and with it the way to the other pages.
 */
export function consolePart<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  let Part = lazyPart(load)

  // biome-ignore lint/correctness/noComponentHookFactories: called once for each page, when its module loads
  function ConsolePart(props: Props) {
    const [tries, setTries] = useState(0)
    const again = () => {
      Part = lazyPart(load)
      setTries(tries + 1)
    }
    return (
      <CatchBoundary
        getResetKey={() => tries}
        errorComponent={() => <FailedFace title="页面没有打开" text="请重试，其他页面仍可使用" onRetry={again} />}
      >
        <Part {...props} />
      </CatchBoundary>
    )
  }
  return Object.assign(ConsolePart, { fetch: () => Part.fetch() })
}
