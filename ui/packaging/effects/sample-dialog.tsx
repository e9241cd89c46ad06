import { Play } from 'lucide-react'
import type { ReactNode } from 'react'
import {
  Button,
  classes,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
  DialogTrigger,
} from '#ui/kit/parts/index.ts'
import './effects.css'

/** The player's settings for examples. */
export const samplePlaying = { autoPlay: true, muted: true, loop: true }

type Props = {
  name: string
  text: string
  /** The text is for screen readers only. */
  spoken?: boolean
  /** The video is in landscape format. */
  wide?: boolean
  /** The button that opens it, if not "预览效果". */
  opener?: ReactNode
  /** The video. */
  children: ReactNode
}

/** A button that plays the example of a style or a template. */
export const SampleDialog = ({ name, text, spoken = false, wide = false, opener, children }: Props) => (
  <Dialog>
    <DialogTrigger asChild>
      {opener ?? (
        <Button variant="outline" size="sm">
          <Play className="icon" />
          预览效果
        </Button>
      )}
    </DialogTrigger>
    <DialogContent className={classes('effect-sample', wide && 'wide')}>
      <DialogHeader>
        <DialogTitle>{name}</DialogTitle>
        <DialogDescription className={spoken ? 'only-spoken' : undefined}>{text}</DialogDescription>
      </DialogHeader>
      {children}
    </DialogContent>
  </Dialog>
)
