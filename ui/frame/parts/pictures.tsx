import { ImageOff } from 'lucide-react'
import { type ComponentProps, useState } from 'react'
import { classes } from './classes.ts'

/** The product's colour symbol. */
export const ProductLogo = ({ size = 32 }: { size?: number }) => (
  <svg className="logo" viewBox="0 0 28 28" width={size} height={size} role="img" aria-label="Morvia AI标志">
    <rect width="28" height="28" rx="8" fill="var(--accent)" />
    <path
      d="M6.5 8.5v11M10.25 9.75v5M14 12.5v5M17.75 9.75v5M21.5 8.5v11"
      fill="none"
      stroke="var(--ink)"
      strokeWidth="2.25"
      strokeLinecap="round"
    />
  </svg>
)

export type LazyPictureProps = ComponentProps<'img'> & {
  alt: string
  /** Width by height, such as "3 / 4": the place that is kept while nothing is there. */
  ratio?: string
}

/** A picture that loads when it comes near, keeps its place, and says so when it can't be shown. */
export function LazyPicture({ src, alt, ratio, className, style, ...rest }: LazyPictureProps) {
  const [failed, setFailed] = useState<string>()
  const lost = src !== undefined && failed === src
  return (
    <span className={classes('picture', className)} style={{ aspectRatio: ratio, ...style }}>
      {lost && <ImageOff className="icon" role="img" aria-label={alt} />}
      {src && !lost && (
        <img loading="lazy" draggable={false} {...rest} src={src} alt={alt} onError={() => setFailed(src)} />
      )}
    </span>
  )
}
