const isLoopback = (host: string) => host === 'localhost' || host === '[::1]' || /^127(\.\d+){3}$/.test(host)

/** The address of a shared history, exactly as the cloud makes them; fails for any other. */
export function checkedShareLink(url: unknown): string {
  const link = typeof url === 'string' && URL.canParse(url) ? new URL(url) : null
  const isSafe = link?.protocol === 'https:' || (link?.protocol === 'http:' && isLoopback(link.hostname))
  const isBare = link && !link.username && !link.password && !/[?#]/.test(link.href)
  if (!isSafe || !isBare || !/^\/chat-history\/[A-Za-z0-9_-]{43}$/.test(link.pathname))
    throw new Error('分享链接格式无效')
  return link.href
}
