import { useState } from 'react'
import type { GrowthTitle } from '#common/articles/tasks.ts'
import { Button, oneStop } from '#ui/kit/parts/index.ts'
import { useGrowth, useGrowthPage } from '../page/context.ts'
import { GrowthModal } from '../pieces/growth-modal.tsx'
import './choices.css'

/** Offers the generated titles, one for each of eight kinds; the chosen one replaces the article's title. */
export function TitlesDialog() {
  const page = useGrowthPage()
  const titles = useGrowth(state => state.titles)
  const [choice, setChoice] = useState<GrowthTitle | null>(null)
  // New titles may arrive while earlier ones are shown.
  const chosen = choice && titles.includes(choice) ? choice.title : ''
  const close = () => page.set({ dialog: null })
  function apply() {
    page.saving.editArticle({ title: chosen })
    close()
  }
  return (
    <GrowthModal
      title="选择爆款标题"
      opensItself
      onClose={close}
      footer={
        <>
          <Button variant="outline" onClick={close}>
            取消
          </Button>
          <Button disabled={!chosen} onClick={apply}>
            应用标题
          </Button>
        </>
      }
    >
      <div ref={oneStop} className="title-choices" role="radiogroup" aria-label="标题">
        {titles.map(each => (
          // biome-ignore lint/a11y/useSemanticElements: two titles may be the same, and then both are chosen
          <button
            key={`${each.type} ${each.title}`}
            type="button"
            className="row"
            role="radio"
            aria-checked={each.title === chosen}
            onClick={() => setChoice(each)}
          >
            <small className="quiet">{each.type}</small>
            <span>{each.title}</span>
          </button>
        ))}
      </div>
    </GrowthModal>
  )
}
