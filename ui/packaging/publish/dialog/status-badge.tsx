import { classes } from '#ui/kit/parts/index.ts'
import { SOCIAL_STATUS_LABELS } from '../social/platforms.ts'

const tones = {
  done: ['ready', 'succeeded'],
  now: ['busy', 'queued', 'running', 'submitting', 'needs_review'],
  danger: ['login_required', 'verification_required', 'failed'],
}

/** The state of an account or a job; a word that isn't known here is shown as it is. */
export const StatusBadge = ({ word }: { word: string }) => (
  <span className={classes('badge', Object.entries(tones).find(([, words]) => words.includes(word))?.[0])}>
    {SOCIAL_STATUS_LABELS.get(word) ?? word}
  </span>
)
