import { useEffect, useState } from 'react'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'

type Link = { id: string; media?: Awaited<ReturnType<typeof cloudApi.media>>; failed?: boolean }

/** An asset's record and address, asked for once an id. `fail` says that the address didn't work. */
export function useMediaLink(id: string) {
  const [link, setLink] = useState<Link>()
  useEffect(() => {
    let current = true
    cloudApi.media(id).then(
      media => current && setLink({ id, media }),
      () => current && setLink({ id, failed: true }),
    )
    return () => {
      current = false
    }
  }, [id])
  const { media, failed = false } = link?.id === id ? link : {}
  return { media, failed, fail: () => setLink({ id, failed: true }) }
}
