/*
 * Lists the webhooks and offers what can be done with them: adding, editing, copying, switching,
 * deleting, and showing the secret. The rows come without the credentials for other systems, so
 * actions that need the full content first read the webhook anew. The actions on a row and the
 * editor's save share one mutex, and while it is busy the buttons for them are disabled. Failures
 * of row actions end in one place, which reports them and reloads the list. The log takes the
 * place of the list when it is opened.
 */
import { BookOpen, Copy, KeyRound, Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { webhookFormOf } from '#common/channels/open-platform/form.ts'
import type { Webhook } from '#common/channels/open-platform/records.ts'
import { eventLabel, pushPlatforms } from '#common/channels/open-platform/vocabulary.ts'
import type { RecordPage } from '#common/console/records.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { type Column, MoreFoot, RecordTable, withFurtherFailure } from '#ui/console/shared/lists/record-table.tsx'
import { useGrowingList, useRowInQuestion } from '#ui/console/shared/lists/use-paged-list.ts'
import { customerRequest, onceMore } from '#ui/console/shared/requests/request.ts'
import { copyText } from '#ui/kit/notices/copy-text.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  Checkbox,
  ConfirmDialog,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogTitle,
  PageHead,
  Tool,
} from '#ui/kit/parts/index.ts'
import { useAlone } from '#ui/kit/use-alone.ts'
import { HelpDialog } from './help-dialog.tsx'
import { openingOf, WebhookEditor, type WebhookOpening } from './webhook-editor.tsx'
import { WebhookLogPage } from './webhook-log-page.tsx'
import './open-platform.css'

/**
 * The limit in the request and the page size of the list, which must agree.
 */
const PAGE = 100

const protocol = [
  '自定义接收方使用公开 HTTPS 地址，接收 POST JSON。X-Morvia-Signature 的值为 SHA1（请求体原始字节 + Webhook 密钥），返回 HTTP 200 表示成功。',
  '飞书、Lark、钉钉和企微使用对应官方群机器人地址。机器人回复还须包含成功的业务状态码；回执缺失或格式错误时保留待核对状态。',
  '日志支持查看推送内容和结果，明确失败的记录可以重试；回执待核对的记录不重复推送。',
]

/**
 * A webhook without this member counts as switched on. Only an explicit false means off.
 */
const isOn = ({ data }: Webhook) => data.enabled !== false

/** Removes the credentials for other systems, because the list stays in the cache after the page is closed. */
const withoutPasswords = (page: RecordPage<Webhook>): RecordPage<Webhook> => ({
  ...page,
  items: page.items.map(({ data: { workec, xiao_shou_yi, ...data }, ...webhook }) => ({ ...webhook, data })),
})

/** Manages webhooks, which report events to other systems. */
export function WebhooksPage() {
  // One view replaces the other. Opening the log unmounts the list along with its dialogs and the
  // revealed secret.
  const [isLog, setLog] = useState(false)
  return isLog ? <WebhookLogPage onBack={() => setLog(false)} /> : <WebhookList onLog={() => setLog(true)} />
}

function WebhookList({ onLog }: { onLog(): void }) {
  const list = useGrowingList<Webhook, RecordPage<Webhook>>({
    key: ['webhooks'],
    // The credentials are removed before the page is handed to the list, and so before it can be
    // cached. Rows must therefore never serve as the source of a form or a PUT: the settings for
    // these systems would be missing.
    read: async offset => withoutPasswords(await customerRequest('GET', `/webhooks?limit=${PAGE}&offset=${offset}`)),
    size: PAGE,
    retry: onceMore,
  })
  // Shared with the editor, so that a save and an action on a row can't run at the same time.
  const mutex = useAlone()
  const { busy, alone } = mutex
  const [opening, setOpening] = useState<WebhookOpening | null>(null)
  const [deleting, setDeleting] = useRowInQuestion(list.rows)
  // Held in the state of this component and not in the query cache, so that closing the dialog or
  // leaving the page forgets it. Null keeps the dialog closed.
  const [secret, setSecret] = useState<string | null>(null)
  const [isHelping, setHelping] = useState(false)

  // Reads one webhook directly, without the cache, and thus with its current content and version.
  // The secret is asked for only by reveal.
  const read = (id: string, query: '' | '?reveal=true' = '') => customerRequest('GET', `/webhooks/${id}${query}`)
  // Wraps the actions on a row: one runs at a time, and an error becomes a message. After a
  // success the list isn't reloaded here, so an action that changes something has to do it itself.
  const run = (work: () => Promise<void>) =>
    void alone(async () => {
      try {
        await work()
      } catch (error) {
        toast.error(cleanBridgeError(error, '操作失败'))
        // A colleague may have changed or deleted the webhook.
        list.retry()
      }
    })

  // The editor opens after the webhook has been read, not at once with the row. The row lacks the
  // credentials, and its version may be outdated.
  const edit = ({ id }: Webhook) => run(async () => setOpening(openingOf(await read(id))))
  // Nothing is created yet. The content is read in full and opened with null as the webhook, so
  // that saving makes a new one.
  const copy = ({ id }: Webhook) =>
    run(async () => {
      const form = webhookFormOf(await read(id))
      setOpening(openingOf(null, { ...form, name: `${form.name}（副本）` }))
    })
  // A reply without a secret still opens the dialog, because only null keeps it closed.
  const reveal = ({ id }: Webhook) => run(async () => setSecret((await read(id, '?reveal=true')).secret ?? ''))
  // PUT takes the whole webhook, so the rest of the body comes from a fresh read. Sending the row
  // instead would leave out the credentials. If the row shows 'on', enabled becomes false,
  // whatever the fresh copy says.
  const toggle = (shown: Webhook) =>
    run(async () => {
      const { id } = shown
      const fresh = await read(id)
      // What the user has pressed, also if a colleague has switched it meanwhile.
      const body = { ...webhookFormOf(fresh), enabled: !isOn(shown), expected_version: fresh.version }
      // The version is the one just read. It covers changes made between this read and the write,
      // not those made since the list was loaded.
      await customerRequest('PUT', `/webhooks/${id}`, body)
      list.retry()
    })
  // Sends the version from the row, in contrast to toggle, so the request refers to the state that
  // the user has seen and confirmed.
  const remove = ({ id, version }: Webhook) =>
    run(async () => {
      await customerRequest('DELETE', `/webhooks/${id}?version=${version}`)
      // Reached only if the deletion succeeded. After a failure this step and the message of
      // success are skipped.
      setDeleting(null)
      toast.success('已删除')
      list.retry()
    })

  const columns: Column<Webhook>[] = [
    { title: '名称', className: 'words', cell: ({ name }) => <span title={name}>{name}</span> },
    { title: '订阅事件', cell: ({ data }) => eventLabel(data.event_type ?? '') },
    { title: 'URL 地址', className: 'words address', cell: ({ data }) => <span title={data.url}>{data.url}</span> },
    {
      title: '推送平台',
      // A webhook without a platform is shown as 'Custom'. A platform that the vocabulary doesn't
      // know appears under its raw name.
      cell: ({ data: { push_platform = 'Custom' } }) => pushPlatforms[push_platform]?.label ?? push_platform,
    },
    {
      title: '状态',
      className: 'state',
      // The switch shows the state of the row and changes when the list has been reloaded, not at
      // the click. It can't be used while the integration isn't configured.
      cell: webhook => (
        <Checkbox
          role="switch"
          aria-label={`开启${webhook.name}`}
          label={isOn(webhook) ? '已开启' : '已关闭'}
          checked={isOn(webhook)}
          disabled={busy || webhook.data.integration_status === 'not_configured'}
          onChange={() => toggle(webhook)}
        />
      ),
    },
    {
      title: '操作',
      className: 'at-hand',
      // Deleting only asks at first. The request follows from the confirmation dialog.
      cell: webhook => (
        <span className="beside tools">
          <Button variant="ghost" size="sm" disabled={busy} onClick={() => edit(webhook)}>
            编辑
          </Button>
          <Tool label={`复制${webhook.name}`} disabled={busy} onClick={() => copy(webhook)}>
            <Copy className="icon" />
          </Tool>
          <Tool label={`查看${webhook.name}密钥`} disabled={busy} onClick={() => reveal(webhook)}>
            <KeyRound className="icon" />
          </Tool>
          <Tool label={`删除${webhook.name}`} disabled={busy} onClick={() => setDeleting(webhook)}>
            <Trash2 className="icon" />
          </Tool>
        </span>
      ),
    },
  ]

  return (
    <section className="open-platform stack" aria-label="Webhooks">
      <PageHead
        title="Webhooks"
        actions={
          <>
            <Button variant="ghost" onClick={() => setHelping(true)}>
              <BookOpen className="icon" />
              帮助文档
            </Button>
            <Button variant="outline" onClick={onLog}>
              日志
            </Button>
            <Button disabled={busy} onClick={() => setOpening(openingOf(null))}>
              <Plus className="icon" />
              添加 Webhook
            </Button>
          </>
        }
      />
      <RecordTable
        label="Webhooks"
        list={withFurtherFailure(list)}
        columns={columns}
        empty="暂无Webhook配置"
        loadingText="加载中..."
      />
      <MoreFoot list={list} />
      <WebhookEditor opening={opening} mutex={mutex} onClose={() => setOpening(null)} onSaved={list.retry} />
      <SecretDialog secret={secret} onClose={() => setSecret(null)} />
      <HelpDialog open={isHelping} title="Webhooks 帮助文档" paragraphs={protocol} onClose={() => setHelping(false)} />
      <ConfirmDialog
        open={deleting !== null}
        title="删除 Webhook"
        text={`确定删除「${deleting?.name}」吗？删除后停止该配置的推送。`}
        confirmLabel="确定"
        destructive
        busy={busy}
        onConfirm={() => deleting && remove(deleting)}
        onCancel={() => setDeleting(null)}
      />
    </section>
  )
}

/**
 * Null closes the dialog. Any string, even an empty one, opens it.
 */
type SecretDialogProps = { secret: string | null; onClose(): void }

/** Shows the secret for verifying signatures. It isn't kept after closing. */
const SecretDialog = ({ secret, onClose }: SecretDialogProps) => (
  <Dialog open={secret !== null} onOpenChange={next => !next && onClose()}>
    <DialogContent>
      <DialogTitle>Webhook 密钥</DialogTitle>
      <DialogDescription>用于校验推送签名，请妥善保管。</DialogDescription>
      <code className="secret">{secret}</code>
      <DialogFooter>
        <Button
          onClick={() =>
            void copyText(secret ?? '').then(
              () => toast.success('已复制'),
              () => toast.error('复制失败'),
            )
          }
        >
          复制
        </Button>
      </DialogFooter>
    </DialogContent>
  </Dialog>
)
