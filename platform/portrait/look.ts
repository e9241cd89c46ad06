import { restorePortraitConfig } from '#common/creation/portrait.ts'

/**
 * What the settings come to without finding any face: the whole picture is smoothed where it is even already, and
 * brightened. Thresholds keep edges such as hair, eyes and lettering sharp.
 */
export function filterOf(config: unknown): string {
  const { smooth, whiten, clarity, temperature } = restorePortraitConfig(config)
  const filters = [
    smooth > 0 && `smartblur=lr=${(0.8 + smooth / 28).toFixed(2)}:ls=${(0.4 + smooth / 170).toFixed(2)}:lt=8`,
    clarity > 0 && `unsharp=5:5:${(clarity / 110).toFixed(2)}`,
    (whiten > 0 || clarity > 0) &&
      `eq=brightness=${(whiten / 1400).toFixed(3)}:gamma=${(1 + whiten / 400).toFixed(3)}:contrast=${(1 + clarity / 900).toFixed(3)}`,
    temperature !== 0 && `colorbalance=rm=${(temperature / 400).toFixed(3)}:bm=${(-temperature / 400).toFixed(3)}`,
  ]
  return filters.filter(Boolean).join(',') || 'null'
}
