/*
 * Lets the user pick the article's length from segments, with a number field beside them for '自定义'
 * alone. The picked length goes into the open article's settings, while the number goes through
 * useCustomLength, which also holds one that isn't valid yet, as in the middle of typing.
 */
import { NumberInput, Segments } from '#ui/kit/parts/index.ts'
import { articleLengths, customLengths } from './settings.ts'
import { useCustomLength, useWriterSettings } from './use-settings.ts'

const options = articleLengths.map(value => ({ value, label: value }))

/** How long the next article gets. The composer and the dialog before writing show the same choice. */
export function LengthChoice({ field }: { field: string }) {
  const [{ length }, change] = useWriterSettings()
  const [customLength, setCustomLength] = useCustomLength()
  return (
    <div className="beside length-choice">
      <Segments
        label="篇幅"
        value={articleLengths.find(each => each === length)}
        options={options}
        onChange={length => change({ length })}
      />
      {length === '自定义' && (
        <NumberInput aria-label={field} {...customLengths} empty={0} value={customLength} onChange={setCustomLength} />
      )}
    </div>
  )
}
