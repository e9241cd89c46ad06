/*
 * Lets the user choose the permission of new conversations, once the settings have been read. A
 * choice goes through `change`, which shows it at once and reloads the settings if the host
 * refuses.
 */
import type { PermissionPreset } from '#common/agent/events.ts'
import { FailedFace, LoadingFace } from '#ui/kit/parts/faces.tsx'
import { Radios } from '#ui/kit/parts/fields/choices.tsx'
import { permissionNames, permissions } from '../composer/permission.tsx'
import { useSettings } from './use-settings.ts'

export function General() {
  const { row, loaded, failure, load, change } = useSettings()
  // Must precede the `loaded` check: a failed load leaves `loaded` false, too, so the loading face
  // would hide the message and the retry.
  if (failure) return <FailedFace title="设置没有读到" text={failure} onRetry={load} />
  if (!loaded) return <LoadingFace label="正在读取设置" />
  return (
    <section className="stack">
      <header>
        <h2>新对话的权限</h2>
        <p className="quiet">帮手做什么之前要先问你。每段对话里也可以单独调整。</p>
      </header>
      <Radios<PermissionPreset>
        label="新对话的权限"
        value={row('general')?.value.permission as PermissionPreset | undefined}
        options={permissionNames.map(value => ({
          value,
          label: (
            <span className="option-words">
              <b>{permissions[value].label}</b>
              <small className="quiet">{permissions[value].text}</small>
            </span>
          ),
        }))}
        onChange={permission => change('general', { permission })}
      />
    </section>
  )
}
