import { Image } from 'lucide-react'
import type { ReactNode } from 'react'

export type ScriptTableProps = {
  label: string
  columns: readonly { title: string; width: number | string }[]
  /** The rows of the table's body. */
  children: ReactNode
  minWidth?: number
}

/** The wide tables of shots and lines; they scroll sideways, with the keyboard too. */
export const ScriptTable = ({ label, columns, children, minWidth = 1000 }: ScriptTableProps) => (
  // biome-ignore lint/a11y/noNoninteractiveTabindex: a region that scrolls must be reachable with the keyboard
  <section className="script-table" aria-label={label} tabIndex={0}>
    <table className="table" style={{ minWidth }}>
      <caption className="only-spoken">{label}</caption>
      <colgroup>
        {columns.map(({ title, width }) => (
          <col key={title} style={{ width }} />
        ))}
      </colgroup>
      <thead>
        <tr>
          {columns.map(({ title }) => (
            <th key={title} scope="col">
              {title}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>{children}</tbody>
    </table>
  </section>
)

/** The pictures that a shot refers to. */
export const ReferenceThumbs = ({ items }: { items: readonly { id: string; url?: string; label: string }[] }) => (
  <div className="reference-thumbs">
    {items.map(({ id, url, label }) => (
      <figure key={id}>
        <Image className="icon" aria-hidden="true" />
        {url && (
          <img
            key={url}
            src={url}
            alt=""
            loading="lazy"
            onError={event => event.currentTarget.setAttribute('hidden', '')}
          />
        )}
        <figcaption>{label}</figcaption>
      </figure>
    ))}
  </div>
)
