import { type ReactNode, useEffect, useState } from 'react'
import { getDesktopBridge, isDesktopShell } from '../desktop/bridge.ts'

/** Replaces the system's title bar: dragging it moves the window, `children` stay clickable. */
export function NativeTitleBar({ children, login = false }: { children?: ReactNode; login?: boolean }) {
  const [platform, setPlatform] = useState(() => (isDesktopShell() ? 'unknown' : 'browser'))
  useEffect(() => {
    if (!isDesktopShell()) return
    let mounted = true
    getDesktopBridge()
      .getPlatform()
      .then(
        answer => mounted && setPlatform(answer),
        () => {}, // Without an answer the bar reserves no room for the system's buttons, which does no harm.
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
