/*
 * Shows the console's start page from a single dashboard request: the daily figures with their
 * charts, the platforms that can be connected, the running totals and the ways to get help. Two
 * permissions shape it. The one for reports comes with the data and locks the figures, while the
 * one for connecting comes from the parent and decides whether the platforms appear. Leaving the
 * page is left to the parent's callbacks; only the service dialog is opened here.
 */
import { useQuery } from '@tanstack/react-query'
import { ChevronRight, Headset, LifeBuoy, LockKeyhole } from 'lucide-react'
import { Suspense, useState } from 'react'
import type { NamedPlatform } from '#common/console/access.ts'
import { Button, Failure, LoadingFace, PageHead } from '#ui/kit/parts/index.ts'
import { CustomerServiceDialog } from '#ui/kit/support/index.ts'
import { changeOf, Figure, numberText } from '../shared/figures.tsx'
import { PlatformMark } from '../shared/platform-mark.tsx'
import { consoleKey } from '../shared/requests/catalog.ts'
import { customerRequest } from '../shared/requests/request.ts'
import { Distribution, Funnel, HOME_METRICS, HOME_PLATFORM_ORDER, HomeTrend } from './home-charts.tsx'
import './home.css'

/**
 * The channels supply the platforms' names, both for the connect buttons and for the distribution
 * chart. onChannels gets a platform's id from that platform's button, and no argument from the
 * button that manages all accounts.
 */
type ConsoleHomeProps = {
  channels: readonly NamedPlatform[]
  canConnect: boolean
  onChannels(platform?: string): void
  onUsage(): void
  onHelp(): void
}

export function ConsoleHome({ channels, canConnect, onChannels, onUsage, onHelp }: ConsoleHomeProps) {
  // The dialog is mounted only while this is true, so its code and state cost nothing before the
  // first press. It closes itself by passing false to the setter.
  const [contact, setContact] = useState(false)
  // Pending means that there is neither data nor an error yet. After a failed first request the
  // page is therefore drawn without data, below the message with its retry button. If a later
  // request fails, the query keeps the earlier data, and the message appears above the figures
  // that are already there.
  const { data, error, refetch, isPending } = useQuery({
    queryKey: consoleKey('dashboard'),
    queryFn: () => customerRequest('GET', '/dashboard'),
  })
  // The empty objects let everything below read its fields before the data has arrived, or if it
  // never does. The totals need their own default because the answer may come without them.
  const { display_name, date, metrics, previous_metrics, cumulative = {} } = data ?? {}
  // Compares a figure with the same key in the previous metrics. Null means that there is no
  // change to tell and becomes a dash, whereas a change of zero is a real result and is shown as
  // 0%. The key's type admits only the fields of the metrics, so a wrong name in HOME_METRICS
  // fails at compile time.
  const change = (key: keyof NonNullable<typeof metrics>) => {
    const value = changeOf(metrics?.[key], previous_metrics?.[key], 1)
    return value === null ? '—' : `${value}%`
  }
  // Without the permission for reports the figures are still rendered, but inert, so that neither
  // the mouse nor the keyboard reaches the switches under the lock; the usage section is left out
  // altogether. The platform buttons follow HOME_PLATFORM_ORDER, not the order of the channels,
  // and a platform that the parent didn't pass gets no button.
  return (
    <div className="console-figures console-home">
      <PageHead title={`Hey, ${display_name ?? '—'} 👋`} description={date && `以下为 ${date} 的数据`} />
      {error && (
        <Failure
          title={error.message}
          action={
            <Button variant="secondary" size="sm" onClick={() => void refetch()}>
              重试
            </Button>
          }
        />
      )}
      {isPending ? (
        <LoadingFace label="正在加载…" />
      ) : (
        <div className="columns">
          <div className="main">
            <div className="lockable">
              <div className="main" inert={!data?.can_report}>
                <div className="figures">
                  {HOME_METRICS.map(([key, label, title]) => (
                    <Figure
                      key={key}
                      label={label}
                      title={title}
                      value={numberText(metrics?.[key])}
                      change={change(key)}
                    />
                  ))}
                </div>
                <HomeTrend rows={data?.trend ?? []} />
                <div className="halves">
                  <Funnel figures={data?.daily?.conv_data} />
                  <Distribution rows={data?.channels} channels={channels} />
                </div>
              </div>
              {!data?.can_report && (
                <p className="lock" role="status">
                  <LockKeyhole className="icon" />
                  当前没有数据查看权限，请联系管理员
                </p>
              )}
            </div>
            {canConnect && (
              <section className="part" aria-label="新媒体渠道聚合">
                <header>
                  <h2>新媒体渠道聚合</h2>
                  <Button variant="outline" size="sm" className="push" onClick={() => onChannels()}>
                    管理账号
                  </Button>
                </header>
                <p className="quiet">聚焦社交媒体，赋能您的对话，快速接入</p>
                <p>
                  {`已接入 ${numberText(data?.channel_count)} 个社交媒体账号，累计接待 ${numberText(cumulative.conversation_count)} 次对话`}
                </p>
                <div className="platforms">
                  {HOME_PLATFORM_ORDER.flatMap(id => channels.find(channel => channel.id === id) ?? []).map(
                    ({ id, name }) => (
                      <button key={id} type="button" className="row" onClick={() => onChannels(id)}>
                        <PlatformMark platform={id} />
                        <span className="cut">{name}</span>
                        <small className="quiet push">查看接入</small>
                      </button>
                    ),
                  )}
                </div>
              </section>
            )}
          </div>
          <aside className="beside-main">
            {data?.can_report && (
              <section className="part" aria-label="用量">
                <h2>用量</h2>
                <Button variant="outline" onClick={onUsage}>
                  用量
                </Button>
              </section>
            )}
            <section className="part" aria-label="累计运营">
              <h2>累计运营</h2>
              <dl className="totals">
                {(
                  [
                    ['累计客资', cumulative.resource_client_cnt, '个'],
                    ['AI员工 · 接待对话', cumulative.pure_ai_conv_cnt, '条'],
                    ['智能助理 · 处理任务', cumulative.ai_task_cnt, '次'],
                    ['自动化 · 累计运行', cumulative.automation_run_cnt, '次'],
                  ] as const
                ).map(([label, value, unit]) => (
                  <div key={label}>
                    <dt className="quiet">{label}</dt>
                    <dd>{`${numberText(value)} ${unit}`}</dd>
                  </div>
                ))}
              </dl>
              <small className="quiet">数据更新于 {date ?? '—'}</small>
            </section>
            <section className="part" aria-label="支持与帮助">
              <h2>支持与帮助</h2>
              <button type="button" className="row" onClick={() => setContact(true)}>
                <Headset className="icon" />
                人工客服
                <ChevronRight className="icon push" />
              </button>
              <button type="button" className="row" onClick={onHelp}>
                <LifeBuoy className="icon" />
                帮助中心
                <ChevronRight className="icon push" />
              </button>
            </section>
          </aside>
        </div>
      )}
      {contact && (
        <Suspense>
          <CustomerServiceDialog open onOpenChange={setContact} />
        </Suspense>
      )}
    </div>
  )
}
