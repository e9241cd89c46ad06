/*
 * Draws a 404 face whose one action is a link to `/`.
 */
import { Link } from '@tanstack/react-router'
import { Button, EmptyFace } from '#ui/kit/parts/index.ts'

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
