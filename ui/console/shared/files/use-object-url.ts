import { useEffect, useState } from 'react'

/** An address under which this page shows or plays `content`, for as long as the component shows it. */
export function useObjectUrl(content: Blob | null | undefined): string | undefined {
  const [url, setUrl] = useState<string>()
  useEffect(() => {
    if (!content) return setUrl(undefined)
    const own = URL.createObjectURL(content)
    setUrl(own)
    return () => URL.revokeObjectURL(own)
  }, [content])
  return content ? url : undefined
}
