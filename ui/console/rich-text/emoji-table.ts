export type Emoji = { emoji: string; label: string }
export type EmojiTable = { categories: { category: string; items: Emoji[] }[]; all_preview: Emoji[] }

/** Made by a script; see emoji-rows.ts. */
export const EMOJI_TABLE: EmojiTable = { categories: [], all_preview: [] }
