import { Plus } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useWorkflow } from '#ui/creation/workspace/workflow.tsx'
import { Button, ChoiceDialog, MediaCard, MediaGrid } from '#ui/kit/parts/index.ts'
import { CustomStyleDialog } from './custom-style-dialog.tsx'
import { type CustomStyles, customStylesChanged } from './custom-styles.ts'
import { STYLE_PACKAGING_DESCRIPTIONS, STYLE_PACKAGING_PICKER_ORDER, styleChoice } from './names.ts'
import { StylePreviewVideo, StyleReferenceImage } from './previews.tsx'
import './style.css'

/** Chooses among the built-in styles and the account's own, or leads on to making a new one. */
export function StylePickerDialog({ items, status, onClose }: CustomStyles & { onClose(): void }) {
  const { state, update } = useWorkflow()
  const { effectStyle, customStyleId } = state
  const [draft, setDraft] = useState<{ name: string; id?: string }>({ name: effectStyle, id: customStyleId })
  const [creating, setCreating] = useState(false)
  useEffect(() => setDraft({ name: effectStyle, id: customStyleId }), [effectStyle, customStyleId])
  useEffect(customStylesChanged, [])

  return (
    <>
      <ChoiceDialog
        open={!creating}
        topic="特效包装"
        title="选择风格包装"
        text="MG动画为内置风格，其他风格将通过自动画中画能力生成。"
        toolbar={
          <div className="beside style-count">
            <span className="quiet" role="status">
              {status === 'loading' && items.length === 0
                ? '正在加载自定义风格…'
                : `共 ${STYLE_PACKAGING_PICKER_ORDER.length + items.length} 种风格`}
            </span>
            {status === 'error' && (
              <Button variant="link" onClick={customStylesChanged}>
                自定义风格加载失败，重试
              </Button>
            )}
            <span className="push cut">
              已选择：<b>{draft.name || '无'}</b>
            </span>
          </div>
        }
        confirmLabel="确认选择"
        confirmDisabled={!draft.name || (Boolean(draft.id) && !items.some(({ id }) => id === draft.id))}
        onConfirm={() => {
          update(styleChoice(draft.name, draft.id))
          onClose()
        }}
        onClose={() => !creating && onClose()}
      >
        <MediaGrid label="风格列表" least={200} className="style-grid">
          {STYLE_PACKAGING_PICKER_ORDER.map(name => (
            <MediaCard
              key={name}
              ratio="16 / 9"
              picture={<StylePreviewVideo name={name} active={false} />}
              title={name}
              text={STYLE_PACKAGING_DESCRIPTIONS.get(name)}
              chosen={!draft.id && draft.name === name}
              onClick={() => setDraft({ name })}
            />
          ))}
          {items.map(({ id, display_name: name, description, cover_asset_id }) => (
            <MediaCard
              key={id}
              ratio="16 / 9"
              picture={<StyleReferenceImage assetId={cover_asset_id} />}
              title={name}
              text={description}
              chosen={draft.id === id}
              onClick={() => setDraft({ name, id })}
            />
          ))}
          <button type="button" className="upload" onClick={() => setCreating(true)}>
            <Plus className="icon" />
            自定义风格
          </button>
        </MediaGrid>
      </ChoiceDialog>
      <CustomStyleDialog open={creating} onBack={() => setCreating(false)} />
    </>
  )
}
