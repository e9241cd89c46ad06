/*
 * Draws the icon of a question category from a table that must cover each category id, hidden from
 * screen readers because it is mere decoration.
 */
import { Briefcase, Lightbulb, type LucideIcon, Target, TrendingUp, User, Video } from 'lucide-react'
import type { QuestionCategoryId } from '#ui/companion/questions/questions.ts'

const icons: Record<QuestionCategoryId, LucideIcon> = {
  position: Target,
  persona: User,
  content: Lightbulb,
  shoot: Video,
  growth: TrendingUp,
  business: Briefcase,
}

export function CategoryIcon({ id }: { id: QuestionCategoryId }) {
  const Icon = icons[id]
  return <Icon className="icon" aria-hidden="true" />
}
