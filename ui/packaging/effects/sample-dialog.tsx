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

/** How the example of a look plays when it was asked for. */
export const samplePlaying = { autoPlay: true, muted: true, loop: true }

type Props = {
  name: string
  text: string
  /** The text is only for those who don't see the dialog. */
  spoken?: boolean
  /** The video lies on its side. */
  wide?: boolean
  /** The button that opens it, if not "预览效果". */
  opener?: ReactNode
  /** The video. */
  children: ReactNode
}

/** A button that shows the example of a style or a template in motion. */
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
