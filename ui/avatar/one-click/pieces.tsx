import { RefreshCw } from 'lucide-react'
import { type ReactNode, useId, useState } from 'react'
import type { useCloudAssets } from '#ui/creation/media/queries.ts'
import { NativeSelect, Spinner, Tool } from '#ui/kit/parts/index.ts'

/** One of the steps that the video goes through: its name at the left, what can be chosen for it at the right. */
export function Step({ number, name, children }: { number: string; name: string; children: ReactNode }) {
  const id = useId()
  return (
    <section className="one-click-step" aria-labelledby={id}>
      <h2 id={id}>
        <span className="quiet">{number}</span>
        {`\u3000${name}`}
      </h2>
      <div className="stack">{children}</div>
    </section>
  )
}

type AssetSelectProps = {
  library: ReturnType<typeof useCloudAssets>
  /** What is chosen here, such as "声音". */
  what: string
  reloadLabel: string
  /** Says where to get one, while the library has none. */
  whenEmpty: string
  value: string
  onChange(id: string): void
  /** Further buttons of the row. */
  children: ReactNode
}

/** One of the user's assets by its name. One that is no longer listed shows as not chosen. */
export function AssetSelect({ library, what, reloadLabel, whenEmpty, value, onChange, children }: AssetSelectProps) {
  const { assets, error, loading, refresh } = library
  const [reloading, setReloading] = useState(false)
  const shown = assets.some(({ id }) => id === value) ? value : ''
  async function reload() {
    setReloading(true)
    await refresh()
    setReloading(false)
  }
  return (
    <div className="asset-select">
      <div className="beside">
        <NativeSelect
          aria-label={`选择${what}`}
          aria-invalid={error !== '' || undefined}
          value={shown}
          onChange={({ target }) => onChange(target.value)}
        >
          <option value="">{error || `请选择${what}`}</option>
          {assets.map(({ id, name }) => (
            <option key={id} value={id}>
              {name}
            </option>
          ))}
        </NativeSelect>
        <Tool label={reloadLabel} onClick={() => void reload()}>
          {loading || reloading ? <Spinner /> : <RefreshCw className="icon" />}
        </Tool>
        {children}
      </div>
      {error && shown && <p className="small trouble">{error}</p>}
      {!loading && !error && assets.length === 0 && <p className="small quiet">{whenEmpty}</p>}
    </div>
  )
}
