import { type ReactNode, useId } from 'react'

type TextPanelProps = {
  title: string
  placeholder?: string
  text: string
  /** Nobody writes in it while a model works on it. */
  busy: boolean
  score: number | undefined
  onChange(text: string): void
  /** What can be done with the text. */
  children: ReactNode
}

/** One of the two texts that are compared. */
export function TextPanel({ title, placeholder, text, busy, score, onChange, children }: TextPanelProps) {
  const heading = useId()
  return (
    <section className="sheet text" aria-labelledby={heading}>
      <header className="beside">
        <h2 id={heading}>{title}</h2>
        <span className="small quiet push">{text.length} 字</span>
      </header>
      <textarea
        aria-labelledby={heading}
        placeholder={placeholder}
        readOnly={busy}
        value={text}
        onChange={({ target }) => onChange(target.value)}
      />
      <footer className="beside">
        <span className="quiet" title="机械表达特征评分，分数越低越自然">
          表达评分　<b>{score ?? '—'}</b>
        </span>
        <div className="beside push">{children}</div>
      </footer>
    </section>
  )
}
