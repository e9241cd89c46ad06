/*
 * Lets the user decide which customer fields a group robot's message carries, either the default
 * set or a selection and order of their own. The component keeps no copy of the selection: the
 * rows are worked out on each render from the form and the field catalogue, and a change goes back
 * to the parent as a whole new form. Dragging, the switches and the two buttons for all fields
 * share one path, which renumbers the rows and marks the form as custom. The catalogue is loaded
 * while the editor is active. Without it the user can't change from the default to a custom
 * selection.
 */
import { useQuery } from '@tanstack/react-query'
import { GripVertical } from 'lucide-react'
import { useState } from 'react'
import type { PushFieldConfig, PushFieldItem, WebhookForm } from '#common/channels/open-platform/records.ts'
import { useFormerContent } from '#ui/console/shared/editors/use-former-content.ts'
import { consoleKey } from '#ui/console/shared/requests/catalog.ts'
import { customerRequest } from '#ui/console/shared/requests/request.ts'
import { Button, Checkbox, Failure, LoadingFace, Segments, Table, useReorder } from '#ui/kit/parts/index.ts'
import { HelpDialog } from './help-dialog.tsx'
import { chosenPushFields, shownPushFields } from './push-fields.ts'

/**
 * The editor reads and returns the whole form, not just the two members it edits, so onChange must
 * take over everything it is given.
 */
type PushFieldEditorProps = { data: WebhookForm; onChange(data: WebhookForm): void; active: boolean }

const explained = ['小红书渠道专属字段仅在对应渠道且有值时推送。广告信息仅在有广告数据时推送，空字段不推送。']

/** The customer fields in a group robot's messages: the default ones, or a custom selection and order. */
export function PushFieldEditor({ data, onChange, active }: PushFieldEditorProps) {
  const catalog = usePushFieldCatalog(active)
  const [isExplained, setExplained] = useState(false)
  // Remembers the configuration of the type that is being left, so that a detour to the default
  // doesn't cost the user their selection.
  const formerOf = useFormerContent<PushFieldConfig>()
  const isCustom = data.push_field_type === 'custom'
  // An error counts only as long as there is no catalogue at all. If a later request fails, the
  // fields that were loaded before stay usable.
  const failure = catalog.data ? null : catalog.error
  // Until the catalogue has arrived, these are just the stored fields with their stored names.
  const fields = shownPushFields(data.field_config, catalog.data?.items)
  // Takes the complete list, including the fields that are off, because the position in it becomes
  // the stored order.
  const store = (items: readonly PushFieldItem[]) =>
    onChange({ ...data, push_field_type: 'custom', field_config: chosenPushFields(items) })
  const order = useReorder({
    list: fields,
    // Rows are told apart by key, not by object, since shownPushFields builds new objects whenever
    // the catalogue is there.
    idOf: ({ key }) => key,
    nameOf: ({ display_name }) => display_name,
    onChange: store,
  })

  function choose(type: 'default' | 'custom') {
    // Without this, choosing the current type again would treat its configuration as one that is
    // being left and report a change.
    if (type === data.push_field_type) return
    // On the first change to custom there is nothing to bring back. The fallback has no items, so
    // that shownPushFields lists the whole catalogue with every field switched off.
    const former = formerOf(data.push_field_type, data.field_config, type) ?? { is_open: true }
    // A remembered selection is matched with the catalogue again, which drops fields that no
    // longer exist and adds new ones.
    if (type === 'custom') store(shownPushFields(former, catalog.data?.items))
    else onChange({ ...data, push_field_type: 'default', field_config: { is_open: false } })
  }
  const switchAll = (enabled: boolean) => store(fields.map(field => ({ ...field, enabled })))

  return (
    <div className="stack push-fields">
      <Segments
        label="推送字段"
        value={data.push_field_type}
        options={[
          { value: 'default', label: '默认' },
          { value: 'custom', label: '自定义', disabled: !catalog.data && !isCustom },
        ]}
        onChange={choose}
      />
      {failure && (
        <Failure
          title="推送字段暂时无法读取"
          cause={failure.message}
          action={
            <Button variant="outline" size="sm" onClick={() => void catalog.refetch()}>
              重试
            </Button>
          }
        />
      )}
      {active && catalog.isPending && <LoadingFace label="加载中..." />}
      {isCustom && !failure && (
        <>
          <h4>自定义推送字段设置</h4>
          <Table aria-label="自定义推送字段设置">
            <thead>
              <tr>
                <th scope="col">排序</th>
                <th scope="col">字段名</th>
                <th scope="col">状态</th>
              </tr>
            </thead>
            <tbody>
              {fields.map(field => (
                <tr key={field.key} {...order.place(field)}>
                  <td>
                    <button
                      type="button"
                      className="handle"
                      aria-label={`拖动${field.display_name}`}
                      {...order.keys(field)}
                    >
                      <GripVertical className="icon" />
                    </button>
                  </td>
                  <td>
                    {field.display_name}
                    {field.tag && <small className="quiet">{field.tag}</small>}
                  </td>
                  <td>
                    <Checkbox
                      role="switch"
                      aria-label={`推送${field.display_name}`}
                      label={field.enabled ? '已开启' : '已关闭'}
                      checked={field.enabled}
                      onChange={enabled => store(fields.map(each => (each === field ? { ...each, enabled } : each)))}
                    />
                  </td>
                </tr>
              ))}
            </tbody>
          </Table>
          <p className="only-spoken" aria-live="polite">
            {order.status}
          </p>
          <div className="beside">
            <Button variant="ghost" size="sm" onClick={() => setExplained(true)}>
              字段说明
            </Button>
            <Button variant="outline" size="sm" onClick={() => switchAll(true)}>
              全部打开
            </Button>
            <Button variant="outline" size="sm" onClick={() => switchAll(false)}>
              全部关闭
            </Button>
          </div>
        </>
      )}
      <HelpDialog open={isExplained} title="字段说明" paragraphs={explained} onClose={() => setExplained(false)} />
    </div>
  )
}

/** The customer fields that can be pushed. */
export const usePushFieldCatalog = (enabled: boolean) =>
  useQuery({
    queryKey: consoleKey('webhook-field-catalog'),
    queryFn: () => customerRequest('GET', '/webhooks/field-catalog'),
    enabled,
    retry: false,
  })
