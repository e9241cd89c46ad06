/** An emotion as the user reads it: the name of its recording. */
export const emotionLabel = (emotion: string | undefined): string => emotion?.replace(/\.(?:mp3|wav)$/i, '') ?? ''
