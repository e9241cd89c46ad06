import { useRef, useState } from 'react'
import { toast } from '#ui/kit/notices/toasts.ts'
import { useShown } from '#ui/kit/use-shown.ts'
import { pictureTrouble, uploadName, useKeyedUpload } from '../../shared/files/local-files.ts'
import { customerRequest, workspaceScopeKey } from '../../shared/requests/request.ts'
import { orNothing, type Settled, tellWhenBack, usePendingRequest } from '../../shared/requests/use-pending-request.ts'

const MB = 1_048_576

const sizeRule = (platform: string) => (platform === 'wecom' ? 10 : platform === 'wechat_kf' ? 2 : 5)

export const imageAccept = (platform: string): string =>
  platform === 'wecom' ? 'image/jpeg,image/png,image/gif' : 'image/jpeg,image/png'

type Named = Pick<File, 'name' | 'size'>

/** Why a picture can't be sent on this platform; empty if it can. */
export const imageTrouble = (file: Named, platform: string): string =>
  pictureTrouble(file, sizeRule(platform), platform === 'wecom')

export type AttachmentKind = 'file' | 'video'

export const ATTACHMENT_FILE_ACCEPT = '.ppt,.pptx,.pdf,.txt,.docx,.doc,.xlsx,.xls,.csv,.zip,.rar,.gz'
export const attachmentAccept = { file: ATTACHMENT_FILE_ACCEPT, video: 'video/mp4' }
const endings = { file: /\.(pptx?|pdf|txt|docx?|xlsx?|csv|zip|rar|gz)$/i, video: /\.mp4$/i }

/** The same for a file or a video. */
export function attachmentTrouble({ name, size }: Named, kind: AttachmentKind, platform: string): string {
  const most = kind === 'video' && platform === 'wechat_kf' ? 10 : 20
  if (size === 0 || size > most * MB) return `${kind === 'video' ? '视频' : '文件'}大小不能超过${most}MB`
  return endings[kind].test(name) ? '' : '该渠道不支持的附件格式'
}

export type MediaComposerProps = {
  conversationId: string
  /** The customer's name. */
  customer: string
  version: number
  platform: string
  /** Why nothing can be sent right now; empty if it can. A file can be chosen all the same. */
  blocked: string
  /** True while a chosen file is shown in its preview. */
  onChosen(chosen: boolean): void
  /** True while something is being sent or has an unclear outcome. */
  onBusy(busy: boolean): void
  onSent(): void
}

type Uploaded = { id: string }
const rule = 'with time-out'

/** The outcome for the chosen file: after "refused" it stays chosen; "gone" means that the composer was unmounted. */
type Step = 'sent' | 'refused' | 'unclear' | 'gone'

/**
 * Sends a file in two requests, each with its own idempotency key: first its bytes become an asset of the conversation,
 * then the asset becomes a message. After a lost answer the outcome is queried, so that nothing is uploaded or sent
 * twice.
 */
export function useMediaSend(
  path: 'image' | 'attachment',
  { conversationId, customer, version, onBusy, onSent }: MediaComposerProps,
) {
  const base = `/conversations/${conversationId}/${path}` as const
  const upload = useKeyedUpload<{ filename: string; media_type?: string }, Uploaded>({
    rule,
    unreadable: path === 'image' ? '图片读取失败' : '附件读取失败',
    send: (body, key) => customerRequest('POST', `${base}-uploads`, body, key),
    // A definite refusal means that nothing was stored: the file is sent again.
    find: key => orNothing(rule, customerRequest('GET', `${base}-uploads/${key}`)),
  })
  const message = usePendingRequest<{ asset_id: string; expected_version: number }, unknown>({
    rule,
    send: (body, key) => customerRequest('POST', `${base}-messages`, body, key),
  })
  const started = useRef(version)
  const running = useRef(false)
  const shown = useShown()
  const [scope] = useState(workspaceScopeKey)
  const [sending, setSending] = useState(false)
  const unclear = upload.unclear || message.unclear

  function settle(outcome: Settled<unknown>): Step {
    if (outcome.state === 'changed')
      tellWhenBack(scope, () =>
        toast.warning(`退出登录时，发给${customer}的${path === 'image' ? '图片' : '附件'}还在发送`, {
          description: '请打开对话，确认顾客是否收到',
          duration: Number.POSITIVE_INFINITY,
        }),
      )
    if (!shown.current || outcome.state === 'changed') return 'gone'
    if (outcome.state === 'done') return 'sent'
    if (outcome.state === 'missing') return 'refused'
    toast.error(outcome.message || '提交结果待确认，请查询原请求')
    return outcome.state
  }
  async function post(uploaded: Settled<Uploaded>): Promise<Step> {
    if (uploaded.state !== 'done' || !shown.current) return settle(uploaded)
    return settle(await message.send({ asset_id: uploaded.value.id, expected_version: started.current }))
  }

  /** True if the message was sent. */
  async function run(work: () => Promise<Step>): Promise<boolean> {
    if (running.current) return false
    running.current = true
    setSending(true)
    onBusy(true)
    const step = await work()
    running.current = false
    if (step === 'gone' && !shown.current) return false
    setSending(false)
    onBusy(step === 'unclear')
    if (step === 'sent') onSent()
    return step === 'sent'
  }

  return {
    sending,
    unclear,
    send: (file: File, more: { media_type?: string } = {}) =>
      run(async () => {
        started.current = version
        return post(await upload.upload(file, { filename: uploadName(file), ...more }))
      }),
    resume: () => run(async () => (message.unclear ? settle(await message.query()) : post(await upload.query()))),
  }
}
