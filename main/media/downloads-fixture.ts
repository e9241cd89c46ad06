/** A fake media host: records the requests, and breaks connections as told. */
export function mediaHost(original: Buffer, type = 'video/mp4') {
  const asked: { url: string; from: number | null }[] = []
  const host = {
    asked,
    type,
    /** The number of bytes after which each of the next answers breaks off. */
    cuts: [] as number[],
    resumes: true,
    /** Called when an answer begins. */
    onBytes: () => {},
    fetcher: (async (url: string, init?: RequestInit) => {
      const range = /^bytes=(\d+)-$/.exec(new Headers(init?.headers).get('range') ?? '')
      asked.push({ url, from: range && Number(range[1]) })
      const from = range && host.resumes ? Number(range[1]) : 0
      const cut = host.cuts.shift()
      const parts = [original.subarray(from, cut === undefined ? undefined : from + cut)]
      const body = new ReadableStream(
        {
          pull(controller) {
            const part = parts.shift()
            if (part) {
              host.onBytes()
              controller.enqueue(part)
            } else if (cut === undefined) controller.close()
            else controller.error(new TypeError('terminated'))
          },
        },
        { highWaterMark: 0 },
      )
      const headers = new Headers({ 'Content-Type': host.type, 'Content-Length': String(original.length - from) })
      if (from > 0) headers.set('Content-Range', `bytes ${from}-${original.length - 1}/${original.length}`)
      return new Response(body, { status: from > 0 ? 206 : 200, headers })
    }) as typeof fetch,
  }
  return host
}
