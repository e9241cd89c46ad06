import { useEffect, useState } from 'react'
import type { CustomStyle } from '#common/creation/templates.ts'
import { cloudApi } from '#ui/creation/cloud/cloud-api.ts'
import type { WorkflowState } from '#ui/creation/model/workflow/state.ts'
import { savedConfig } from '../pip/pip.ts'

/** The built-in styles with their descriptions. */
export const STYLE_PACKAGING_DESCRIPTIONS: ReadonlyMap<string, string> = new Map([
  ['MG动画', '沿用当前 MG 动画包装流程，为重点内容自动匹配动态效果。'],
  ['Vox风格', '暖调纸张质感，剪报层叠拼贴，打造克制理性的图解画面。'],
  ['报刊拼贴风', '报纸油墨质感，黑白网点颗粒，打造怀旧剪报的版画。'],
  ['3D粘土风格', '手工捏塑质感，柔和的光影，打造治愈的 3D 动画效果。'],
  ['手工剪纸拼贴风', '纸片层叠投影，打造轻快立体的信息感。'],
  ['手绘白板风格', '马克笔迹质感，线条实时生长，打造边画边讲的科普画面。'],
  ['积木风格', '清爽多边形积木模型，柔和柔光，用积木打造简约科技产品流程画面。'],
])

export const STYLE_PACKAGING_NAMES = [...STYLE_PACKAGING_DESCRIPTIONS.keys()]

/** The order in the picker: the illustrated styles come first. */
export const STYLE_PACKAGING_PICKER_ORDER = [...STYLE_PACKAGING_NAMES.filter(name => name !== 'MG动画'), 'MG动画']

/** The styles that the card offers while none is chosen. */
export const FEATURED_STYLES = ['手工剪纸拼贴风', '3D粘土风格', '积木风格', '报刊拼贴风', '手绘白板风格', 'MG动画']

/** Switches the style on or off. It replaces picture-in-picture, which is then as it was before, if it still has a clip. */
export function switchStyle(state: WorkflowState, styleEnabled: boolean): Partial<WorkflowState> {
  const { pip, styleReplacesPip } = state
  if (styleEnabled) return { styleEnabled, pip: false, styleReplacesPip: state.styleEnabled ? styleReplacesPip : pip }
  const hasClip = Boolean(savedConfig(state)?.bindings.length)
  const isBack = state.styleEnabled && styleReplacesPip === true && hasClip
  return { styleEnabled, pip: pip || isBack, styleReplacesPip: undefined }
}

/** The changes for choosing a style, which also switches it on. */
export const styleChoice = (state: WorkflowState, effectStyle: string, customStyleId?: string) => ({
  ...switchStyle(state, true),
  effectStyle,
  customStyleId,
})

const CHANGED = 'morvia-custom-styles-changed'

/** Makes every mounted list of custom styles reload. */
export const customStylesChanged = () => void window.dispatchEvent(new Event(CHANGED))

export type CustomStyles = { items: readonly CustomStyle[]; status: 'loading' | 'ready' | 'error' }

/** Reads the list at each `load`. Outdated answers are dropped, and so are all after `stop`. */
export function customStylesReader(list: typeof cloudApi.customStyles, show: (change: Partial<CustomStyles>) => void) {
  let newest = 0
  return {
    async load() {
      const own = ++newest
      show({ status: 'loading' })
      const change = await list().then(
        ({ items }) => ({ items, status: 'ready' }) as const,
        () => ({ status: 'error' }) as const,
      )
      if (own === newest) show(change)
    },
    stop: () => void newest++,
  }
}

/** The account's custom styles. Known ones stay visible during a reload, and after a failed one. */
export function useCustomStyles(): CustomStyles {
  const [styles, setStyles] = useState<CustomStyles>({ items: [], status: 'loading' })
  useEffect(() => {
    const { load, stop } = customStylesReader(cloudApi.customStyles, change =>
      setStyles(now => ({ ...now, ...change })),
    )
    void load()
    window.addEventListener(CHANGED, load)
    return () => {
      stop()
      window.removeEventListener(CHANGED, load)
    }
  }, [])
  return styles
}
