import { X } from 'lucide-react'

export type KeywordTagsProps = {
  className: string
  keywords: readonly string[]
  /** What a tag's button is called, before the keyword. */
  removeLabel: string
  onChange(keywords: string[]): void
}

export const KeywordTags = ({ className, keywords, removeLabel, onChange }: KeywordTagsProps) =>
  keywords.length > 0 && (
    <ul className={className}>
      {keywords.map((keyword, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a keyword is its place; the same may be stored twice
        <li key={index} className="tag">
          <span className="cut" title={keyword}>
            {keyword}
          </span>
          <button
            type="button"
            aria-label={`${removeLabel} ${keyword}`}
            // The next one then lies under the pointer.
            onClick={({ detail }) => detail < 2 && onChange(keywords.toSpliced(index, 1))}
          >
            <X className="icon" />
          </button>
        </li>
      ))}
    </ul>
  )
