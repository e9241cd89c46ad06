import { accountScope, type SnapshotSource } from '#common/account.ts'
import type { CloudSettings } from '#common/cloud/origins.ts'
import { Failure } from '#common/failure.ts'
import { isAudioAddress } from '../cloud/addresses.ts'
import { MAX_MEDIA_BYTES } from '../program/policy.ts'
import { memorySink, transferResumable } from './transfer.ts'

/** Downloads a sound for the page, whose security policy forbids connections to the media origins. */
export function createAudioReader({
  settings,
  snapshot,
  fetcher = fetch,
}: {
  settings: CloudSettings
  snapshot: SnapshotSource
  fetcher?: typeof fetch
}) {
  return async function readAudio({ url }: { url: string }): Promise<{ bytes: Uint8Array; mime: string }> {
    if (!isAudioAddress(url, settings)) throw new Failure('音频地址无效')
    if (!snapshot()?.user) throw new Failure('请先登录')
    const { check } = accountScope(snapshot, '登录账号已变化')
    const sink = memorySink()
    let mime = ''
    await transferResumable({
      address: () => url,
      attempts: 1,
      sink,
      check,
      accept(response) {
        mime = (response.headers.get('content-type') ?? '').replace(/;.*/, '').trim().toLowerCase()
        if (!mime.startsWith('audio/') && mime !== 'application/octet-stream')
          throw new Failure('音频格式无效或文件过大')
      },
      fetcher,
      maxBytes: MAX_MEDIA_BYTES,
      failed: '音频读取失败',
      oversized: '音频文件过大',
      incomplete: '音频读取不完整',
    })
    const bytes = sink.bytes()
    // Small buffers are views of a shared pool: copied, so that no foreign bytes cross to the page.
    return { bytes: bytes.length === bytes.buffer.byteLength ? bytes : new Uint8Array(bytes), mime }
  }
}
