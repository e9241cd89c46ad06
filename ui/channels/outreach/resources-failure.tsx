/*
 * Offers a retry when accounts and tags couldn't be loaded, but stays hidden while earlier data is
 * still there to choose from.
 */
import { Button, Failure } from '#ui/kit/parts/index.ts'
import type { useOutreachResources } from './use-outreach.ts'

export const ResourcesFailure = ({ resources }: { resources: ReturnType<typeof useOutreachResources> }) =>
  resources.error &&
  !resources.data && (
    <Failure
      title="账号和标签暂时无法读取"
      cause={resources.error.message}
      action={
        <Button variant="outline" size="sm" onClick={() => void resources.refetch()}>
          重试
        </Button>
      }
    />
  )
