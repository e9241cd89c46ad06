/*
 * Lets the user set the length of the next article and start writing it from a dialog. The chosen
 * length is kept in the writer settings and the custom number in a separate page value, so both
 * places that show the choice stay in step. The dialog reads the two together to decide whether
 * writing may begin.
 */
import { Button, NumberInput, Segments } from '#ui/kit/parts/index.ts'
import { articleLengths, customLengths, isValidCustomLength, writerReady } from '../page/brief.ts'
import { useCustomLength, useGeneration, useGrowth, useGrowthPage, useWriterSettings } from '../page/context.ts'
import { isBusy } from '../page/tasks.ts'
import { GrowthModal } from '../pieces/growth-modal.tsx'

const options = articleLengths.map(value => ({ value, label: value }))

/** The length of the next article, shown in the composer and in the dialog before writing. */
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

/**
 * Stands in as the instruction of a remix when the composer holds nothing but white space.
 */
const imitation = '根据参考文章的结构和核心信息重新创作，结合我的业务背景与公众号定位，不照搬原作者的经历。'

/** Asks for the length, then starts writing. */
export function LengthDialog() {
  const page = useGrowthPage()
  const generation = useGeneration()
  const busy = useGrowth(isBusy)
  // Kept apart from busy: while this start is under way the button shows as busy, whereas other
  // running work disables it.
  const starting = useGrowth(state => state.starting !== null)
  const customLength = useGrowth(state => state.customLength)
  const [settings] = useWriterSettings()
  const close = () => page.set({ dialog: null })
  // The number counts only while "自定义" is chosen, so an invalid one left behind doesn't block the
  // other lengths.
  const isMissing = settings.length === '自定义' && !isValidCustomLength(customLength)
  const begin = () =>
    void (settings.tab === '文章仿写'
      ? generation.start('remix', { instruction: settings.composer.trim() || imitation })
      : generation.start('write'))
  return (
    <GrowthModal
      title="选择文章篇幅"
      busy={starting}
      onClose={close}
      footer={
        <>
          <Button variant="outline" disabled={starting} onClick={close}>
            取消
          </Button>
          <Button busy={starting} disabled={(busy && !starting) || !writerReady(settings) || isMissing} onClick={begin}>
            开始写作
          </Button>
        </>
      }
    >
      <LengthChoice field="文章字数" />
    </GrowthModal>
  )
}
