import { expect, test, vi } from 'vitest'
import type { WorksFileKind, WorksItem } from '#common/creation/works.ts'
import { CloudCallError } from '#ui/kit/cloud/request.ts'
import { idOf } from '../../model/workflow/fixture.ts'
import { createThumbnail } from './thumbnails.ts'

const NOW = 1_000_000
const work: WorksItem = { id: idOf('d0'), title: '茶', created_at: 1, updated_at: 1, files: [] }
/**
 * The timer fires only after the pending promise callbacks, so a load and its repeated request are
 * done by then.
 */
const turn = () => new Promise(resolve => setTimeout(resolve))

/** Thumbnails from a fake cloud, whose every answer contains new URLs. */
function thumbnailOf(assets: string[], ticketSeconds: number) {
  let round = 0
  const ask = vi.fn(async (path: string): Promise<unknown> => {
    round++
    const first = path.split('=')[1]
    // The asset named in the query moves to the front and the others keep their order. Without a
    // query nothing moves.
    const ranked = [...assets].sort((a, b) => Number(idOf(b) === first) - Number(idOf(a) === first))
    const candidates = ranked.slice(0, 6).map(id => ({
      asset_id: idOf(id),
      source: 'image',
      url: `https://m/${id}/${round}`,
      ticket_expires_at: NOW + ticketSeconds,
    }))
    return { candidates }
  })
  // The clock gives milliseconds, while tickets expire in seconds.
  const thumbnail = createThumbnail({ ask, developmentOrigin: null, clock: () => NOW * 1000 })
  const show = async (local?: string, more: Partial<WorksItem> = {}) => {
    thumbnail.show({ ...work, ...more }, local)
    await turn()
    return thumbnail.store.read().url
  }
  const fail = async () => {
    thumbnail.failed(thumbnail.store.read().url ?? '')
    await turn()
    return thumbnail.store.read().url
  }
  return { ask, show, fail }
}

test('the picture on this machine comes first; once its file is gone, the cloud helps out', async () => {
  const { ask, show, fail } = thumbnailOf(['a'], 60)
  expect(await show('file:///a.png')).toBe('file:///a.png')
  expect(ask).not.toHaveBeenCalled()
  expect(await fail()).toBe('https://m/a/1')
  // The same local URL stays marked as lost. The cloud is asked again, but as the picture is
  // unchanged, its first URL is kept. Another local URL clears the mark.
  expect(await show('file:///a.png')).toBe('https://m/a/1')
  expect(await show('file:///b.png')).toBe('file:///b.png')
})

test('a picture that fails gives way to the next one; only an expired address is asked for again, once', async () => {
  const lasting = thumbnailOf(['a', 'b'], 60)
  await lasting.show()
  // 60 seconds are well beyond the margin of 5, so the address isn't blamed: b follows, then
  // nothing, without another request.
  expect([await lasting.fail(), await lasting.fail()]).toEqual(['https://m/b/1', undefined])
  expect(lasting.ask).toHaveBeenCalledTimes(1)

  // 3 seconds are within the margin, so the first failure fetches new URLs and a is tried again.
  // The second one moves on to b.
  const expired = thumbnailOf(['a', 'b'], 3)
  await expired.show()
  expect([await expired.fail(), await expired.fail()]).toEqual(['https://m/a/2', 'https://m/b/2'])
})

test('reading the list again leaves the picture alone unless there is a better one', async () => {
  const { ask, show } = thumbnailOf(['a', 'b'], 60)
  expect([await show(), await show()]).toEqual(['https://m/a/1', 'https://m/a/1'])
  // A changed cover_asset_id drops the candidates first, so the third answer's URL is shown
  // although the asset is still a.
  expect(await show(undefined, { cover_asset_id: idOf('c') })).toBe('https://m/a/3')
  expect(ask).toHaveBeenLastCalledWith(`/v1/projects/${work.id}/thumbnail?cover_asset_id=${idOf('c')}`)
})

test('a film shows no picture of an earlier one', async () => {
  const common = { available: true, expires_at: null, duration: 1 }
  const file = (kind: WorksFileKind, id: string, created_at: number) => ({ id: idOf(id), kind, created_at, ...common })
  const files = [file('avatar', 'a1', 1), file('cover', 'c1', 2), file('avatar', 'a2', 3)]
  expect(await thumbnailOf(['c1', 'a2', 'a1'], 60).show(undefined, { files })).toBe('https://m/a2/1')

  // More covers than the cloud names pictures.
  const covers = ['c1', 'c2', 'c3', 'c4', 'c5', 'c6']
  const many = [file('avatar', 'a1', 1), ...covers.map(id => file('cover', id, 2)), file('avatar', 'a2', 3)]
  // Six covers fill the first answer. The second request names a2, which brings it to the front.
  expect(await thumbnailOf([...covers, 'a2'], 60).show(undefined, { files: many })).toBe('https://m/a2/2')
  const unhelpful = thumbnailOf(covers, 60)
  expect(await unhelpful.show(undefined, { files: many })).toBeUndefined()
  expect(unhelpful.ask).toHaveBeenCalledTimes(2)
})

test('a failed request is repeated once, unless the work has no pictures', async () => {
  const { ask, show } = thumbnailOf(['a'], 60)
  ask.mockRejectedValueOnce(new Error('x'))
  expect(await show()).toBe('https://m/a/1')
  ask.mockRejectedValue(new Error('x'))
  expect(await show()).toBe('https://m/a/1')
  // Two calls for either show: the request and its one repeat. The second show fails twice and
  // leaves the old picture in place.
  expect(ask).toHaveBeenCalledTimes(4)
  ask.mockRejectedValue(new CloudCallError({ status: 404, message: '' }))
  await show()
  expect(ask).toHaveBeenCalledTimes(5)
})
