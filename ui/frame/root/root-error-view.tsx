/*
 * Replaces a failed screen with a message, a retry and a way home, and logs the error from an
 * effect, so again only when `error` changes.
 */
import { type ErrorComponentProps, Link, useRouter } from '@tanstack/react-router'
import { useEffect } from 'react'
import { Drawing } from '#ui/kit/drawings/index.ts'
import { Button } from '#ui/kit/parts/index.ts'
import { reportError } from './report-error.ts'

/** In place of a screen that failed to load or to draw itself. */
export function RootErrorView({ error, reset }: ErrorComponentProps) {
  const router = useRouter()
  useEffect(() => reportError(error, 'root error boundary'), [error])
  const tryAgain = async () => {
    // The router must reload first: `reset` renders the screen again, which would otherwise meet
    // the same failed state.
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
