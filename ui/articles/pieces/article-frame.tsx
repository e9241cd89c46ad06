import { type ComponentProps, useMemo } from 'react'
import { renderPreview } from '#common/articles/render/index.ts'

type ArticleFrameProps = { title: string; article: Parameters<typeof renderPreview>[0] }

/** An article as its readers see it. The keyboard passes it by; the dialog around it hears the keys that are pressed in it. */
export function ArticleFrame({ title, article }: ArticleFrameProps) {
  const page = useMemo(() => renderPreview(article), [article])
  const frame: ComponentProps<'iframe'> = { sandbox: 'allow-same-origin', tabIndex: -1 }
  return <iframe {...frame} className="article-frame" title={title} srcDoc={page} />
}
