/*
 * Shows the platform tiles and the authorization modes of the selected platform, and starts the
 * one that is clicked. A single authorization object, made once per mount, keeps mode, form,
 * answer and pending request in its store; the view subscribes to that store and hands the same
 * object to the inline status and the dialog. The modes oauth and guide report inline, while the
 * others open the dialog. The selected platform is local state, so each tile click has to change
 * it and reset the store together.
 */
import { ArrowLeft } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { ChannelAccount, ChannelContract, ChannelPlatform } from '#common/channels/accounts.ts'
import { PlatformMark } from '#ui/console/shared/platform-mark.tsx'
import { useConsoleRefresh } from '#ui/console/shared/requests/catalog.ts'
import { openChannelAuthorizationPage } from '#ui/console/shared/requests/desktop.ts'
import { customerRequest, newRequestKey, workspaceScopeKey } from '#ui/console/shared/requests/request.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, Failure, oneStop } from '#ui/kit/parts/index.ts'
import { useStore } from '#ui/kit/store.ts'
import { createAuthorization } from './authorization.ts'
import { AuthorizationDialog, AuthorizationStatus } from './authorization-dialog.tsx'
import { CHANNEL_PLATFORM_NOTES, furtherNotes, isSecondChoice, modeLabel } from './notes.ts'

type ConnectViewProps = {
  contracts: readonly ChannelContract[]
  accounts: readonly ChannelAccount[]
  initialPlatform: ChannelPlatform
  onBack(): void
}

/**
 * Makes the authorization object in a state initializer, so that it survives every render. A
 * second object would begin with an empty store and lose the key under which a pending request is
 * looked up.
 */
function useAuthorization() {
  const refresh = useConsoleRefresh()
  // The initializer runs on the first render, so the callbacks and the refresh function it
  // captures are the ones used for the object's whole life.
  const [authorization] = useState(() =>
    createAuthorization({
      request: customerRequest,
      openPage: openChannelAuthorizationPage,
      scope: workspaceScopeKey,
      newKey: newRequestKey,
      onConnected() {
        toast.success('授权成功')
        void refresh()
      },
      onRefuse: trouble => void toast.error(trouble),
    }),
  )
  // Leaving makes the object ignore answers that arrive after unmounting. Entering must undo that,
  // because React's strict mode runs effect, cleanup and effect again on the same object, which
  // would otherwise stay deaf. The cleanup can be passed without its object since it uses a
  // closure variable, not "this".
  useEffect(() => {
    authorization.enter()
    return authorization.leave
  }, [authorization])
  return authorization
}

/** Selects a platform and connects an account in one of its modes. */
export function ConnectView({ contracts, accounts, initialPlatform, onBack }: ConnectViewProps) {
  const authorization = useAuthorization()
  const state = useStore(authorization.store)
  const { mode, busy } = state
  // The prop only seeds this state. A new value during the same mount doesn't move the selection.
  const [platform, setPlatform] = useState(initialPlatform)
  // Undefined if the platform has no contract; then the tiles are shown without the section below
  // them.
  const contract = contracts.find(({ id }) => id === platform)
  // With mode "scan" this is false and the dialog opens; with null it is false too, but the dialog
  // stays closed because it also requires a mode.
  const isInline = mode === 'oauth' || mode === 'guide'
  // An unclear outcome counts even without an answer. It turns the main inline button into a
  // secondary one, as the status below now matters more.
  const hasStatus = state.answer !== null || state.unknown
  return (
    <>
      <Button variant="ghost" size="sm" className="back" onClick={onBack}>
        <ArrowLeft className="icon" />
        新媒体平台
      </Button>
      <h2>请选择你想要接入的新媒体账号</h2>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a grid with a hidden legend */}
      <div ref={oneStop} className="platform-tiles" role="group" aria-label="新媒体账号">
        {contracts.map(({ id, name }) => (
          <button
            key={id}
            type="button"
            className="row"
            aria-pressed={id === platform}
            disabled={busy}
            onClick={() => {
              // The reset also drops a pending request and its key. It does nothing while busy,
              // which is why the tiles are disabled by the same flag: otherwise the new platform
              // would show the old one's state.
              setPlatform(id)
              authorization.reset()
            }}
          >
            <PlatformMark platform={id} size={32} />
            <span>
              {name}
              <small className="quiet">{id === 'wechat_personal' ? '接入个人微信' : '收发客服消息'}</small>
            </span>
          </button>
        ))}
      </div>
      {contract && (
        <section className="connecting-account" aria-label={`接入${contract.name}`}>
          <h2>{`接入${contract.name}`}</h2>
          <p>{CHANNEL_PLATFORM_NOTES[contract.id] ?? contract.description}</p>
          {furtherNotes[contract.id] && <p className="quiet">{furtherNotes[contract.id]}</p>}
          <div className="beside">
            {contract.modes.map(each => (
              <Button
                key={each}
                variant={isSecondChoice(each) ? 'outline' : isInline && hasStatus ? 'secondary' : 'default'}
                busy={busy && each === mode}
                disabled={busy && each !== mode}
                onClick={() => void authorization.start(each, contract)}
              >
                {modeLabel(each, contract.id)}
              </Button>
            ))}
          </div>
          {!contract.configured && !contract.modes.includes('guide') && (
            <Failure role="status" title="此平台授权服务暂未开通。" />
          )}
          {isInline && <AuthorizationStatus authorization={authorization} />}
          <AuthorizationDialog
            authorization={authorization}
            contract={contract}
            accounts={accounts}
            open={mode !== null && !isInline}
          />
        </section>
      )}
    </>
  )
}
