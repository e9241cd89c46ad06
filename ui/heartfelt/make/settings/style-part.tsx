/*
 * A row of three styles and a dialog with the full list both change the draft's style. Their cards
 * are alike: the clip's first frame below, and the style's sample from the subtitles' store above
 * it.
 */
import { useState } from 'react'
import { HEARTFELT_STYLES, type HeartfeltStyle } from '#common/heartfelt/styles.ts'
import { Button, ChoiceDialog, MediaCard, MediaGrid } from '#ui/kit/parts/index.ts'
import { usePicked } from '#ui/kit/store.ts'
import type { Make } from '../use-heartfelt-video.ts'
import { FirstFrame, useFirstFrame } from './first-frame.tsx'

/**
 * The short list counts on this order: its third place goes to the chosen style if that is fourth
 * or later, and otherwise to the third style.
 */
const { styles } = HEARTFELT_STYLES

/** Two that always stand there, and the chosen one. */
const shortList = (chosen: string) =>
  [...styles.slice(0, 2), styles.slice(3).find(({ id }) => id === chosen) ?? styles[2]].filter(style => !!style)

/** What the subtitles look like. */
export function StylePart({ make }: { make: Make }) {
  const { draft, change, subtitles, drawStyles, source, busy } = make
  const [choosing, setChoosing] = useState(false)
  const samples = usePicked(subtitles.store, state => state.samples)
  const frame = useFirstFrame(source.url)

  // Curried so that one card serves both lists, which differ only in the ratio.
  const card =
    (ratio: string) =>
    ({ id, name }: HeartfeltStyle) => (
      <MediaCard
        key={id}
        title={name}
        ratio={ratio}
        chosen={id === draft.style}
        picture={
          <span className="style-sample">
            {frame && <FirstFrame picture={frame} />}
            {samples[id] && <img src={samples[id]} alt="" draggable={false} />}
          </span>
        }
        disabled={busy}
        onClick={() => {
          change({ style: id })
          // Closes the dialog after a choice; for a card in the row it is closed already.
          setChoosing(false)
        }}
      />
    )
  // Drawing the samples is put off until the list is opened; a card without one shows the bare
  // frame until then.
  function openAll() {
    drawStyles()
    setChoosing(true)
  }
  return (
    <fieldset className="make-part" disabled={busy}>
      <header>
        <h3>字幕样式</h3>
        <Button variant="ghost" size="sm" onClick={openAll}>
          查看全部 {styles.length}款
        </Button>
      </header>
      <MediaGrid label="字幕样式" className="style-row">
        {shortList(draft.style).map(card('4 / 3'))}
      </MediaGrid>
      {choosing && (
        <ChoiceDialog title="字幕样式" onClose={() => setChoosing(false)}>
          <MediaGrid label="全部字幕样式" least={156}>
            {styles.map(card('1 / 1'))}
          </MediaGrid>
        </ChoiceDialog>
      )}
    </fieldset>
  )
}
