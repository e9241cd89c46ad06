import { type UIEvent, useEffect, useLayoutEffect, useRef } from 'react'

const NEAR_END = 36

const toEnd = (place: HTMLElement) => {
  place.scrollTop = place.scrollHeight
}

/** For a list that grows at its end: it stays there, unless the user has scrolled up. */
export function useFollowEnd<Place extends HTMLElement>() {
  const ref = useRef<Place>(null)
  const follows = useRef(true)
  useLayoutEffect(() => {
    if (ref.current && follows.current) toEnd(ref.current)
  })
  useEffect(() => {
    const { current: place } = ref
    if (!place) return
    const sizes = new ResizeObserver(() => follows.current && toEnd(place))
    sizes.observe(place)
    return () => sizes.disconnect()
  }, [])
  const onScroll = ({ currentTarget: place }: UIEvent<Place>) => {
    follows.current = place.scrollHeight - place.scrollTop - place.clientHeight < NEAR_END
  }
  return { ref, onScroll }
}
