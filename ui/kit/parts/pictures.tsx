import { ImageOff } from 'lucide-react'
import { type ComponentProps, useState } from 'react'
import logo from '../drawings/logo.svg?inline'
import { classes } from './classes.ts'

/** The product's logo. */
export const ProductLogo = ({ size = 32 }: { size?: number }) => (
  <img className="logo" src={logo} width={size} height={size} alt="Morvia AI标志" draggable={false} />
)

export type LazyPictureProps = ComponentProps<'img'> & {
  alt: string
  /** Width by height, such as "3 / 4": the place that is reserved until the picture has loaded. */
  ratio?: string
}

/** A lazily loaded picture that reserves its place, and shows an icon when it can't be loaded. */
export function LazyPicture({ src, alt, ratio, className, style, onError, ...rest }: LazyPictureProps) {
  const [failed, setFailed] = useState<string>()
  const lost = src !== undefined && failed === src
  return (
    <span className={classes('picture', className)} style={{ aspectRatio: ratio, ...style }}>
      {lost && <ImageOff className="icon" role="img" aria-label={alt} />}
      {src && !lost && (
        <img
          loading="lazy"
          draggable={false}
          {...rest}
          src={src}
          alt={alt}
          onError={event => {
            setFailed(src)
            onError?.(event)
          }}
        />
      )}
    </span>
  )
}
