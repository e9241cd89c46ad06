import { useCallback, useState } from 'react'

/** For lazy loading: `near` is true once the element with the ref `watch` has come near the viewport. */
export function useNear() {
  const [near, setNear] = useState(false)
  const watch = useCallback((element: HTMLElement) => {
    const observer = new IntersectionObserver(seen => seen.some(entry => entry.isIntersecting) && setNear(true), {
      rootMargin: '100px',
      scrollMargin: '300px',
    })
    observer.observe(element)
    return () => observer.disconnect()
  }, [])
  return { near, watch }
}
