import { useState } from 'react'
import type { ChannelAccount, ChannelPlatform } from '#common/channels/accounts.ts'
import { Radios, SearchInput } from '#ui/kit/parts/index.ts'
import type { AuthorizationFormProps } from './authorization-dialog.tsx'
import { partnerOf } from './notes.ts'

type AssociationFormProps = AuthorizationFormProps & { platform: ChannelPlatform; accounts: readonly ChannelAccount[] }

export function AssociationForm({ platform, accounts, form, onType }: AssociationFormProps) {
  const [words, setWords] = useState('')
  const partner = partnerOf(platform)
  const found = accounts.filter(
    ({ name, status, data }) =>
      data.platform === partner.platform && status === 'authorized' && name.includes(words.trim()),
  )
  return (
    <>
      <div>
        <h3>{`已授权${partner.name}`}</h3>
        <p className="quiet">复用已有账号授权，无需重复登录。</p>
      </div>
      <SearchInput
        aria-label="搜索账号名称"
        placeholder="搜索账号名称"
        value={words}
        onChange={event => setWords(event.target.value)}
      />
      {found.length === 0 ? (
        <p className="quiet">暂无可关联账号</p>
      ) : (
        <Radios
          label={`已授权${partner.name}`}
          value={form.channel_id}
          options={found.map(({ id, name }) => ({ value: id, label: name }))}
          onChange={channel_id => onType({ channel_id })}
        />
      )}
    </>
  )
}
