import { ChevronUp } from 'lucide-react'
import { Button, Popover, PopoverContent, PopoverTrigger } from '#ui/kit/parts/index.ts'

/** Beside a button that can't be pressed yet: what is still to be done, opened on request. Nothing when all is there. */
export const MissingList = ({ items }: { items: readonly string[] }) =>
  items.length > 0 && (
    <Popover>
      <PopoverTrigger asChild>
        <Button variant="link">
          还有 {items.length} 项待完善
          <ChevronUp className="icon" />
        </Button>
      </PopoverTrigger>
      <PopoverContent side="top" aria-label="待完善">
        <ul className="stack">
          {items.map(item => (
            <li key={item}>{item}</li>
          ))}
        </ul>
      </PopoverContent>
    </Popover>
  )
