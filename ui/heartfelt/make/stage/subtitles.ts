import { cleanBridgeError } from '#common/failure.ts'
import {
  defaultHeartfeltOptions,
  type HeartfeltJobOptions,
  type HeartfeltPreview,
  heartfeltJobOptions,
} from '#common/heartfelt/options.ts'
import { HEARTFELT_STYLES } from '#common/heartfelt/styles.ts'
import { createStore } from '#ui/kit/store.ts'

const PAUSE_MS = 160

type Words = Pick<HeartfeltJobOptions, 'text' | 'pages'>

/** The sample text of the styles while there is no copy. */
const sample: Words = { text: '品质是底子\n靠谱是招牌', pages: 1 }

type State = {
  /** The subtitles on the stage. */
  preview: HeartfeltPreview | undefined
  error: string
  /** The first screen in each style. */
  samples: Readonly<Record<string, string>>
}

/** Has the cloud draw the subtitles, and caches them. Their position doesn't change the pictures. */
export function createSubtitles(ask: (options: HeartfeltJobOptions) => Promise<HeartfeltPreview>) {
  const store = createStore<State>({ preview: undefined, error: '', samples: {} })
  /** The cached previews of the present text, by style. */
  let drawn = { words: '', styles: new Map<string, HeartfeltPreview>() }
  let newest = 0
  let round = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  function drawnOf(words: Words) {
    const key = JSON.stringify([words.text, words.pages])
    if (drawn.words !== key) drawn = { words: key, styles: new Map() }
    return drawn.styles
  }
  async function draw(options: HeartfeltJobOptions): Promise<HeartfeltPreview> {
    const styles = drawnOf(options)
    const preview = await ask({ ...heartfeltJobOptions(options), position: 'top', x: 0.5, y: 0.29, scale: 1 })
    styles.set(options.style, preview)
    return preview
  }

  return {
    store,

    /** Draws the subtitles for the stage, debounced; none without a valid copy. */
    show(options: HeartfeltJobOptions | undefined): void {
      clearTimeout(timer)
      const mine = ++newest
      const known = options && drawnOf(options).get(options.style)
      store.set({ preview: known, error: '' })
      if (!options || known) return
      timer = setTimeout(async () => {
        try {
          const preview = await draw(options)
          if (mine === newest) store.set({ preview })
        } catch (error) {
          if (mine === newest) store.set({ error: cleanBridgeError(error, '字幕预览失败') })
        }
      }, PAUSE_MS)
    },

    /** Draws the text in every style, one after another. Where that fails, the older samples stay. */
    async showStyles(words: Words = sample): Promise<void> {
      const mine = ++round
      for (const { id: style } of HEARTFELT_STYLES.styles) {
        const known = drawnOf(words).get(style)
        const preview = known ?? (await draw({ ...defaultHeartfeltOptions(), ...words, style }).catch(() => undefined))
        if (mine !== round || !preview) return
        const picture = preview.pages[0]?.image
        const { samples } = store.read()
        if (picture && samples[style] !== picture) store.set({ samples: { ...samples, [style]: picture } })
      }
    },

    close(): void {
      clearTimeout(timer)
      newest++
      round++
    },
  }
}
