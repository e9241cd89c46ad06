import { useQueryClient } from '@tanstack/react-query'
import { CatchBoundary } from '@tanstack/react-router'
import { type ComponentType, useState } from 'react'
import { lazyPart } from '#ui/kit/lazy-part.tsx'
import { FailedFace } from '#ui/kit/parts/index.ts'
import { consoleKey } from '../shared/requests/catalog.ts'

/**
 * A page with a chunk of its own. If it can't be loaded or rendered, an error is shown in its place, and the console's
 * navigation keeps working.
 */
export function consolePart<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  let Part = lazyPart(load)

  // biome-ignore lint/correctness/noComponentHookFactories: called once for each page, when its module loads
  function ConsolePart(props: Props) {
    const queries = useQueryClient()
    const [tries, setTries] = useState(0)
    const again = () => {
      // The page may have failed because of an answer, and would fail again with the cached one.
      queries.removeQueries({ queryKey: consoleKey(), type: 'inactive' })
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
