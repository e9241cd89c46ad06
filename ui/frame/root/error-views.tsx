import { type ErrorComponentProps, Link, useRouter } from '@tanstack/react-router'
import { useEffect } from 'react'
import { Drawing } from '#ui/kit/drawings/index.ts'
import { Button, EmptyFace } from '#ui/kit/parts/index.ts'

const reported = new WeakSet<object>()

/** Logs an error that replaced a whole screen, once, with the place that caught it. */
function reportError(error: unknown, caughtBy: string): void {
  if (typeof error === 'object' && error !== null) {
    if (reported.has(error)) return
    reported.add(error)
  }
  console.error(`[${caughtBy}]`, error)
}

/** Shown in place of a screen that failed to load or to render. */
export function RootErrorView({ error, reset }: ErrorComponentProps) {
  const router = useRouter()
  useEffect(() => reportError(error, 'root error boundary'), [error])
  const tryAgain = async () => {
    await router.invalidate()
    reset()
  }
  return (
    <section className="face" role="alert">
      <Drawing name="failed" />
      <h1>This page didn't load</h1>
      <div className="actions">
        <Button onClick={tryAgain}>Try again</Button>
        <Button variant="outline" asChild>
          <Link to="/">Go home</Link>
        </Button>
      </div>
    </section>
  )
}

export const NotFoundView = () => (
  <EmptyFace
    title="404"
    text="Page not found"
    action={
      <Button asChild>
        <Link to="/">Go home</Link>
      </Button>
    }
  />
)
