/*
 * Asks for the article's length in a modal and then starts the generation: 'remix' when the
 * settings are on the tab '文章仿写', otherwise 'write'. LengthChoice edits the length, and the dialog
 * reads the same state to decide whether the start button can be pressed.
 */
import { Button } from '#ui/kit/parts/index.ts'
import { useGeneration, useGrowth, useGrowthPage } from '../page/context.ts'
import { GrowthModal } from '../pieces/growth-modal.tsx'
import { isBusy } from '../tasks/rules.ts'
import { LengthChoice } from './length-choice.tsx'
import { isValidCustomLength, writerReady } from './settings.ts'
import { useWriterSettings } from './use-settings.ts'

const imitation = '根据参考文章的结构和核心信息重新创作，结合我的业务背景与公众号定位，不照搬原作者的经历。'

/** The last question before an article is written. */
export function LengthDialog() {
  const page = useGrowthPage()
  const generation = useGeneration()
  const busy = useGrowth(isBusy)
  const starting = useGrowth(state => state.starting !== null)
  const customLength = useGrowth(state => state.customLength)
  const [settings] = useWriterSettings()
  const close = () => page.set({ dialog: null })
  // Checks the number as it stands in the field. settings.customLength wouldn't do: while the
  // field holds 50, useCustomLength keeps 1000 there, and the button would stay enabled.
  const isMissing = settings.length === '自定义' && !isValidCustomLength(customLength)
  const begin = () =>
    void (settings.tab === '文章仿写'
      ? generation.start('remix', { instruction: settings.composer.trim() || imitation })
      : generation.start('write'))
  return (
    <GrowthModal
      title="选择文章篇幅"
      onClose={close}
      footer={
        <>
          <Button variant="outline" onClick={close}>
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
