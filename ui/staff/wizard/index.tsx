import { useQuery } from '@tanstack/react-query'
import type { AiStaff } from '#common/staff/records.ts'
import { FailedFace, LoadingFace } from '#ui/kit/parts/index.ts'
import { Hiring } from './hiring.tsx'
import { loadStaffTemplates } from './templates/index.ts'

export type AiStaffWizardProps = {
  onClose(): void
  /** `startGuide`: the editor starts with its tour. */
  onCreated(record: AiStaff, startGuide?: boolean): void
}

/** Creates a staff member from a template. The templates are large, so they load only here. */
export function AiStaffWizard(props: AiStaffWizardProps) {
  const templates = useQuery({
    queryKey: ['staff-templates'],
    queryFn: loadStaffTemplates,
    staleTime: Number.POSITIVE_INFINITY,
    networkMode: 'always',
    retry: false,
    structuralSharing: false,
  })
  if (templates.data) return <Hiring templates={templates.data} {...props} />
  if (templates.error && !templates.isFetching)
    return <FailedFace title="行业模板没有打开" text="请重试，或稍后再来" onRetry={() => void templates.refetch()} />
  return <LoadingFace label="正在准备行业模板" />
}
