import type { FontRole } from '../state/fonts.ts'
import brush from './MaShanZheng-Regular.ttf'
import sans from './NotoSansSC[wght].ttf'
import serif from './NotoSerifSC[wght].ttf'
import display from './SmileySans-Oblique.ttf'
import rounded from './ZCOOLKuaiLe-Regular.ttf'

/** The URLs of the font files. */
export const fontFiles: Readonly<Record<FontRole, string>> = { sans, serif, rounded, brush, display }
