import { type ReactNode, useEffect, useState } from 'react'
import { getDesktopBridge, isDesktopShell } from '../desktop/bridge.ts'

/** Stands in for the system's title bar: the window is moved by it, `children` stay clickable. */
export function NativeTitleBar({ children, login = false }: { children?: ReactNode; login?: boolean }) {
  const [platform, setPlatform] = useState(() => (isDesktopShell() ? 'unknown' : 'browser'))
  useEffect(() => {
    if (!isDesktopShell()) return
    let mounted = true
    getDesktopBridge()
      .getPlatform()
      .then(
        answer => mounted && setPlatform(answer),
        () => {}, // The bar keeps room on neither side; nothing is lost.
      )
    return () => {
      mounted = false
    }
  }, [])
  return (
    <header className="title-bar" data-platform={platform} data-login={login || undefined}>
      {children && <div className="lead">{children}</div>}
      <span className={children ? 'only-spoken' : undefined}>Morvia AI</span>
    </header>
  )
}
