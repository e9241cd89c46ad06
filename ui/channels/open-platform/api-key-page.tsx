import { useQuery } from '@tanstack/react-query'
import { BookOpen, Copy, Eye, EyeOff } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import type { ApiKey } from '#common/channels/open-platform/records.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { consoleKey } from '#ui/console/shared/requests/catalog.ts'
import { customerRequest, workspaceScopeKey } from '#ui/console/shared/requests/request.ts'
import { copyText } from '#ui/kit/notices/copy-text.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import {
  Button,
  ConfirmDialog,
  EmptyFace,
  FailedFace,
  LoadingFace,
  PageHead,
  Table,
  Tool,
} from '#ui/kit/parts/index.ts'
import { useAlone } from '#ui/kit/use-alone.ts'
import { HelpDialog } from './help-dialog.tsx'
import './open-platform.css'

const copied = (name: string) => ({ done: `${name}已复制`, failed: '复制失败，请手动复制' })

const signing = [
  '请求地址：POST /v1/private-customer/openapi/chat/messages',
  '使用 X-App-Key、X-Timestamp、X-Nonce、X-Signature 请求头。时间戳为Unix秒，随机标识使用UUID；同一随机标识只能使用一次。',
  '请求体按键排序后，以UTF-8紧凑JSON计算MD5作为body_hash。依次拼接 app_key、timestamp、nonce、body_hash、secret_key，再计算MD5得到签名。',
  '传入 page（从1开始）、page_size（最多100），以及 from_tm/to_tm 时间范围或 client_ids。时间范围不得早于31天前；请求每分钟最多60次。',
  '只返回当前团队数据。删除密钥或停用账号后，签名调用失效。',
]

/** Manages the API key for the merchant's own programs. */
export function ApiKeyPage() {
  const { data, error, isFetching, refetch } = useQuery({
    queryKey: consoleKey('api-key'),
    queryFn: () => customerRequest('GET', '/api-key'),
    retry: false,
  })
  const { busy, alone } = useAlone()
  /** The secret is kept in this component's state only, so that it disappears with the page. */
  const [revealed, setRevealed] = useState<ApiKey | null>(null)
  const [isHelping, setHelping] = useState(false)
  const [deleting, setDeleting] = useState<ApiKey | null>(null)
  const key = data?.items[0]
  /** Compares keys, because the API key may have been replaced since it was revealed or selected for deletion. */
  const isStill = (earlier: ApiKey | null) => earlier !== null && earlier.app_key === key?.app_key
  const secret = (isStill(revealed) && revealed?.secret_key) || null

  /** Errors are ignored after a switch to another enterprise. */
  const run = (failed: string, work: (isHere: () => boolean) => Promise<void>) =>
    alone(async () => {
      const scope = workspaceScopeKey()
      const isHere = () => scope === workspaceScopeKey()
      await work(isHere).catch(reason => isHere() && toast.error(cleanBridgeError(reason, failed)))
    })

  const create = () =>
    run('生成失败', async isHere => {
      await customerRequest('POST', '/api-key')
      if (!isHere()) return
      await refetch()
      toast.success('API Key 生成成功')
    })

  const reveal = () =>
    run('密钥暂时无法查看', async isHere => {
      const { items } = await customerRequest('GET', '/api-key?reveal=true')
      if (!isHere()) return
      const now = items[0] ?? null
      setRevealed(now)
      if (!isStill(now)) await refetch()
    })

  const remove = ({ version }: ApiKey) =>
    run('删除失败', async isHere => {
      try {
        await customerRequest('DELETE', `/api-key?version=${version}`)
      } catch (error) {
        // The key may have been deleted nevertheless, or changed by a colleague.
        if (isHere()) void refetch()
        throw error
      }
      if (!isHere()) return
      setRevealed(null)
      setDeleting(null)
      await refetch()
      toast.success('API Key 已删除')
    })

  function contents(): ReactNode {
    // An older answer isn't shown after an error, because the key may have changed since.
    if (error && !isFetching)
      return <FailedFace title="暂时无法读取" text={error.message} onRetry={() => void refetch()} />
    if (error || !data) return <LoadingFace label="加载中..." />
    if (!key) {
      return (
        <EmptyFace
          title="暂无密钥"
          text="点击下方按钮，快速生成"
          action={
            <Button busy={busy} onClick={() => void create()}>
              {busy ? '生成中...' : '生成密钥'}
            </Button>
          }
        />
      )
    }
    return (
      <>
        <p className="quiet">请妥善保管密钥，避免泄露给他人。</p>
        <Table aria-label="API 密钥">
          <thead>
            <tr>
              <th scope="col">app_key</th>
              <th scope="col">secret_key</th>
              <th scope="col">操作</th>
            </tr>
          </thead>
          <tbody>
            <tr>
              <td>
                <span className="secret-value">
                  <code>{key.app_key}</code>
                  <CopyTool label="复制app_key" text={key.app_key} {...copied('app_key')} />
                </span>
              </td>
              <td>
                <SecretValue
                  name="secret_key"
                  secret={secret}
                  disabled={busy}
                  onToggle={() => (secret === null ? void reveal() : setRevealed(null))}
                  {...copied('secret_key')}
                />
              </td>
              <td>
                <Button variant="ghost" size="sm" disabled={busy} onClick={() => setDeleting(key)}>
                  删除
                </Button>
              </td>
            </tr>
          </tbody>
        </Table>
      </>
    )
  }

  return (
    <section className="open-platform stack" aria-label="API">
      <PageHead
        title="API"
        actions={
          <Button variant="outline" onClick={() => setHelping(true)}>
            <BookOpen className="icon" />
            帮助文档
          </Button>
        }
      />
      {contents()}
      <HelpDialog open={isHelping} title="开放API文档" paragraphs={signing} onClose={() => setHelping(false)} />
      <ConfirmDialog
        open={isStill(deleting)}
        title="删除 API Key"
        text="删除 API Key 后，使用该密钥的应用将无法访问。此操作不可撤销。"
        confirmLabel="删除"
        destructive
        busy={busy}
        onConfirm={() => key && void remove(key)}
        onCancel={() => setDeleting(null)}
      />
    </section>
  )
}

type CopyToolProps = {
  label: string
  text: string
  /** The messages after copying or failing to copy. */
  done: string
  failed: string
}

const CopyTool = ({ label, text, done, failed }: CopyToolProps) => (
  <Tool
    label={label}
    onClick={() =>
      void copyText(text).then(
        () => toast.success(done),
        () => toast.error(failed),
      )
    }
  >
    <Copy className="icon" />
  </Tool>
)

const MASK = '•'.repeat(24)

type SecretValueProps = Omit<CopyToolProps, 'label' | 'text'> & {
  name: string
  /** Null while it is hidden. The owner must not keep it longer than the page or dialog is open. */
  secret: string | null
  disabled?: boolean
  /** Shows or hides the secret. Absent if the owner has another way to reveal it. */
  onToggle?(): void
}

/** A masked secret. It can be copied only while it is visible. */
const SecretValue = ({ name, secret, disabled, onToggle, ...copy }: SecretValueProps) => (
  <span className="secret-value">
    <code>{secret ?? MASK}</code>
    {onToggle && (
      <Tool label={`${secret === null ? '显示' : '隐藏'}${name}`} disabled={disabled} onClick={onToggle}>
        {secret === null ? <Eye className="icon" /> : <EyeOff className="icon" />}
      </Tool>
    )}
    {secret !== null && <CopyTool {...copy} label={`复制${name}`} text={secret} />}
  </span>
)
