import { ImageOff } from 'lucide-react'
import { type ComponentProps, type Ref, useRef } from 'react'
import { classes } from '#ui/kit/parts/index.ts'
import type { PictureAddress } from './picture-address.ts'
import './addressed-picture.css'

type Props = Omit<ComponentProps<'img'>, 'src' | 'ref'> & {
  address: PictureAddress
  /** A ref for the placeholder while there is no URL: the URL is looked up when the placeholder comes into view. */
  ref: Ref<HTMLSpanElement>
  waitingText: string
  failedText: string
}

/** A picture with a URL that is looked up. After a failure it is loaded once more, then a placeholder stays. */
export function AddressedPicture({ address, ref, waitingText, failedText, alt = '', ...props }: Props) {
  const { className, style, onError, ...rest } = props
  const reloaded = useRef(new Set<string>())
  const { key, url, failed } = address
  return (
    <span ref={url ? null : ref} className={classes('picture addressed', className)} style={style}>
      {url ? (
        <img
          loading="lazy"
          decoding="async"
          draggable={false}
          {...rest}
          src={url}
          alt={alt}
          onError={event => {
            onError?.(event)
            if (reloaded.current.has(key)) return address.fail()
            reloaded.current.add(key)
            address.retry()
          }}
        />
      ) : (
        <span role="img" aria-label={alt} className={failed ? undefined : 'awaited'}>
          {failed && <ImageOff className="icon" aria-hidden="true" />}
          {failed ? failedText : waitingText}
        </span>
      )}
    </span>
  )
}
