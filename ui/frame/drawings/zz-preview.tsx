/**
 * Shows the scene files side by side in a grid, each behind a translucent white panel; all of them
 * are loaded at once, through Vite's eager glob.
 */
const all = import.meta.glob('./industries/scenes/*.tsx', { eager: true, import: 'default' }) as Record<string, () => React.ReactNode>
/**
 * `?s=a,b` keeps the paths that contain either piece; without `s` the global is used, and without
 * both nothing is filtered.
 */
const want = new URLSearchParams(location.search).get('s')?.split(',') ?? (globalThis as any).__want
export default () => (
  <div style={{ display: 'grid', gridTemplateColumns: `repeat(${(globalThis as any).__cols ?? 2}, 1fr)`, gap: 8 }}>
    {Object.entries(all).filter(([f]) => !want || want.some((w: string) => f.includes(w))).map(([f, S]) => (
      <svg key={f} className="drawing" viewBox="0 0 1600 880" style={{ width: '100%' }}>
        <rect width="1600" height="880" fill="var(--draw-sand)" stroke="none" />
        <S />
        <rect x="1120" y="160" width="400" height="560" rx="12" fill="white" opacity=".72" stroke="none" />
      </svg>
    ))}
  </div>
)
