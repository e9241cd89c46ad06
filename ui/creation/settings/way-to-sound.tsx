import { Link } from '@tanstack/react-router'
import { Button } from '#ui/kit/parts/index.ts'
import { workspaceActions } from '../workspace/actions.ts'

/** Why a packaging template can't be applied to a silent clip. */
export const SOUND_NEEDED = '请开启原声后生成。'

/** A link to the switch of a clip's own sound, which is on the screen of single clips. */
export const WayToSound = () => (
  <Button variant="outline" size="sm" asChild>
    <Link to="/live" onClick={() => workspaceActions.patchDraft({ liveEditor: 'single' })}>
      前往开启原声
    </Link>
  </Button>
)
