/*
 * Holds the four base colours of every theme and turns an unknown value into a usable theme id. A
 * palette's position in the array is its id, so new rows belong at the end: inserting one earlier
 * would shift the ids that other tables use as keys.
 */
import type { Palette } from './records.ts'

/**
 * All four parameters are strings, so swapped colours would go unnoticed by the compiler.
 */
const row = (accent: string, text: string, pale: string, border: string): Palette => ({ accent, text, pale, border })

/** By theme id. */
export const palettes: readonly Palette[] = [
  row('#dc2626', '#111111', '#fff1f2', '#fecaca'),
  row('#09090b', '#3f3f46', '#fafafa', '#d4d4d8'),
  row('#6366f1', '#475569', '#eef2ff', '#c7d2fe'),
  row('#22d3ee', '#cbd5e1', '#17243b', '#155e75'),
  row('#b45309', '#44403c', '#fffbeb', '#f5d7b0'),
  row('#07c160', '#3f3f3f', '#f0fdf4', '#bbf7d0'),
  row('#c8a048', '#5a5a50', '#faf5ed', '#e8e0d0'),
  row('#7c5ce7', '#4a4a6a', '#f0edff', '#e8e0f8'),
  row('#c75b3a', '#4a3028', '#fef8f0', '#f0d8c8'),
  row('#5bb89a', '#3d4a5a', '#f5faff', '#d8e8f0'),
  row('#6b7c3e', '#4a5440', '#f0f4e8', '#d8dfc8'),
  row('#c23b2a', '#3a4a5a', '#f0f4f8', '#d0d8e0'),
  row('#b89340', '#4a5568', '#f5f6fb', '#d4d8e0'),
  row('#e8543e', '#4a3028', '#fef5ee', '#f0e0d0'),
  row('#3182ce', '#4a5568', '#f0f7ff', '#e2e8f0'),
  row('#2adb5c', '#374151', '#f0fdf4', '#cef5d9'),
  row('#d4a574', '#6b4d3a', '#fff8f3', '#f0d8c0'),
  row('#2adb5c', '#374151', '#f0fdf4', '#bbf7d0'),
  row('#5D7A74', '#4A4440', '#F2EFEA', '#D4CFC6'),
  row('#8b5cf6', '#374151', '#f5f3ff', '#c4b5fd'),
  row('#f56e0b', '#374151', '#ffffff', '#e5e7eb'),
]

/** The theme of new articles, and the fallback for unknown ids. */
export const FALLBACK_THEME = 6

/** The theme that takes its colours and layout from the article's design. */
export const SMART_THEME = 19

/**
 * `in` tests whether the array has that index, so with 21 rows 0 to 20 pass, while 21, -1, 2.5,
 * null and the string '3' all give 6.
 */
export const themeId = (theme: unknown) =>
  typeof theme === 'number' && Number.isInteger(theme) && theme in palettes ? theme : FALLBACK_THEME
