import { useCallback, useState } from 'react'

/** Whether the element that gets `watch` as its ref has ever come near the visible area. */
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
