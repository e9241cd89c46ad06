/*
 * Lets the user tick colleagues from the member list and hands the chosen IDs back as a new
 * `WxPushConfig`. The list is requested only while `active` is true, and until it arrives the
 * picker shows a loading or error notice instead.
 */
import { useQuery } from '@tanstack/react-query'
import type { WxPushConfig } from '#common/channels/open-platform/records.ts'
import { consoleKey } from '#ui/console/shared/requests/catalog.ts'
import { customerRequest } from '#ui/console/shared/requests/request.ts'
import { Button, ChecklistPicker, Field } from '#ui/kit/parts/index.ts'

type WxPushMemberPickerProps = { value: WxPushConfig; onChange(value: WxPushConfig): void; active: boolean }

/** Which colleagues get a notice on their own WeChat. */
export function WxPushMemberPicker({ value, onChange, active }: WxPushMemberPickerProps) {
  // Without automatic retries a failure shows at once, and the retry button in the notice calls
  // `refetch`.
  const { data, error, refetch } = useQuery({
    queryKey: consoleKey('members', 'all'),
    queryFn: () => customerRequest('GET', '/members'),
    enabled: active,
    retry: false,
  })
  const { agent_ids } = value
  // Empty until the members have arrived, so the picker can be drawn before then.
  const options = data?.items.map(({ user_id, name }) => ({ id: user_id, name })) ?? []
  // Names follow the order of the member list, not the order of ticking. Before the list is loaded
  // no name is found, so three stored IDs are summed up as "已选择3位客服".
  const names = options.filter(({ id }) => agent_ids.includes(id)).map(({ name }) => name)
  return (
    <div className="stack">
      <Field label="选择指定客服">
        <ChecklistPicker
          label="选择指定客服"
          placeholder="请选择客服"
          options={options}
          value={agent_ids}
          onChange={ids => onChange({ agent_ids: ids })}
          summary={names.length > 0 ? names.join('、') : `已选择${agent_ids.length}位客服`}
          empty="暂无客服"
          notice={
            !data &&
            (error ? (
              <p className="trouble beside" role="alert">
                {error.message}
                <Button variant="outline" size="sm" onClick={() => void refetch()}>
                  重试
                </Button>
              </p>
            ) : (
              <p role="status">加载中...</p>
            ))
          }
        />
      </Field>
      <p className="quiet">服务号通知服务尚未开通，当前配置不会发送。</p>
    </div>
  )
}
