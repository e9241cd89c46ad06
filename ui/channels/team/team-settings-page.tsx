/*
 * Loads the team settings and shows one of two sections, the team's information or the assignment
 * of agents. A single mutex is handed to the settings hook and on to the section, so they share
 * one busy state. Once the team is transferred or closed, the page gives way to a farewell.
 */
import { useState } from 'react'
import type { TeamOperation } from '#common/channels/team.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, EmptyFace, FailedFace, LoadingFace, PageHead } from '#ui/kit/parts/index.ts'
import { useAlone } from '#ui/kit/use-alone.ts'
import { Assignment } from './assignment.tsx'
import { TeamInformation } from './team-information.tsx'
import { useTeamSettings } from './use-team-settings.ts'
import './team.css'

const titles = { team: '团队信息', assign_agent: '客服排序与权重' }
/**
 * Keyed by the operation's action, and shown both as a toast and as the page's final text.
 */
const farewells = {
  close: '团队已注销，无法再进入工作台',
  transfer: '转让成功，你的角色权限已变成「普通用户」',
}

export function TeamSettingsPage({ section }: { section: 'team' | 'assign_agent' }) {
  const mutex = useAlone()
  const team = useTeamSettings(mutex)
  const [finished, setFinished] = useState<TeamOperation['action'] | null>(null)
  const { settings, failure, unknown } = team

  function finish(action: TeamOperation['action']) {
    setFinished(action)
    // A toast, because the new permissions may remove this page at once.
    toast.success(farewells[action])
  }

  // Checked before the settings, which may still be loaded and would bring the old forms back.
  if (finished) return <EmptyFace title={farewells[finished]} />
  // A failure takes over the page just when there are no settings to show. With neither settings
  // nor failure, loading is still going on.
  if (!settings) {
    if (!failure) return <LoadingFace label="正在加载团队…" />
    return <FailedFace title="团队没有加载出来" text={failure.message} onRetry={team.retry} />
  }
  return (
    <section className="team-page stack" aria-label={titles[section]}>
      <PageHead title={titles[section]} />
      {unknown && (
        <p className="beside" role="status">
          保存结果尚未确认。
          <Button variant="secondary" size="sm" disabled={mutex.busy} onClick={() => void team.check()}>
            查询当前配置
          </Button>
        </p>
      )}
      {section === 'team' ? (
        <TeamInformation settings={settings} team={team} mutex={mutex} onFinished={finish} />
      ) : (
        <Assignment settings={settings} team={team} busy={mutex.busy} />
      )}
    </section>
  )
}
