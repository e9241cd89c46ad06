/*
 * Lists, searches and shows the copies of the library, and stores which of them a user has marked
 * as favourites. The copies themselves are shared constants; only the favourites are in the store.
 * Lists go through page, which filters, cuts out a slice and has summaryOf add the dates and the
 * user's favourite flag. Other code can read a copy's text through the source registered in
 * copySources.
 */
import { type LibraryCopy, libraryCopies } from '../catalog/library/copies.ts'
import { heartfeltCopies } from '../catalog/library/heartfelt.ts'
import { trades } from '../catalog/library/trades.ts'
import { type Call, type Routes, refusal, route } from '../core/route.ts'

const HOUR = 3600

/** The industry copy library, which all users share, and each user's favourites. */
export const libraryRoutes: Routes = ({ store, clock, copySources }) => {
  const favorites = store.table<{ id: string }>('library-favorites')
  // The key joins user and copy, so the mere presence of a row means "favourite". The route that
  // changes favourites must build the same key.
  const isFavorite = (owner: string, { summary }: LibraryCopy) => favorites.get(`${owner}:${summary.id}`) !== undefined
  const find = (id: string) => [...libraryCopies, ...heartfeltCopies].find(({ summary }) => summary.id === id)

  function known(id: string): LibraryCopy {
    const copy = find(id)
    if (!copy) throw refusal(404, '这条文案已下架')
    return copy
  }

  function summaryOf(owner: string, copy: LibraryCopy) {
    // Midnight UTC of the current day, in seconds, while the clock counts milliseconds. At
    // 1,000,000 seconds it is 11 × 86,400 = 950,400; a copy with an age of 86,400 is then
    // published at 864,000 and captured at 896,400. The dates thus move along with the days.
    const today = Math.floor(clock() / 1000 / (24 * HOUR)) * 24 * HOUR
    const published_at = today - copy.age
    const times = { published_at, captured_at: published_at + 9 * HOUR, metrics_captured_at: today }
    return { ...copy.summary, ...times, favorite: isFavorite(owner, copy) }
  }

  function page({ user, query }: Pick<Call, 'user' | 'query'>, copies: readonly LibraryCopy[]) {
    // A missing keyword becomes the empty string, which every text includes, so it filters nothing
    // out. Keyword and texts are both put in lower case before they are compared.
    const [industry, keyword] = [query.get('industry_id'), query.get('keyword')?.toLowerCase() ?? '']
    const searched = ({ summary, texts }: LibraryCopy) =>
      query.get('keyword_scope') === 'title' ? [summary.title] : [summary.title, summary.author, texts.clean_script]
    const found = copies
      .filter(
        ({ summary, opc }) => (!industry || summary.industry_id === industry) && (opc || query.get('opc') !== 'true'),
      )
      .filter(copy => searched(copy).some(text => text.toLowerCase().includes(keyword)))
    const [limit, offset] = [Number(query.get('limit') ?? 20), Number(query.get('offset') ?? 0)]
    const items = found.slice(offset, offset + limit).map(copy => summaryOf(user.id, copy))
    // The total counts all matches before the slice, so that clients can page: 45 matches with
    // offset 40 and limit 20 give 5 items and a total of 45.
    return { items, total: found.length, limit, offset }
  }

  copySources.set('library', (_, id) => {
    // Unknown copies and those that may not be referenced give the same undefined, not a refusal.
    const copy = find(id)
    if (!copy?.summary.can_reference) return undefined
    return { title: copy.summary.title, text: copy.texts.clean_script, version: copy.summary.version }
  })

  return [
    route({
      method: 'GET',
      path: '/v1/library/industries',
      handle: () =>
        trades.map(({ id, name, openings, middles }) => ({ id, name, count: openings.length * middles.length })),
    }),
    route({
      method: 'GET',
      path: '/v1/library/items',
      handle(call) {
        // The heartfelt copies are a separate list, reached only through this industry id. Since
        // page filters by `industry_id` again, their summaries must carry it too, or they would
        // vanish here.
        if (call.query.get('industry_id') !== 'heartfelt') return page(call, libraryCopies)
        const wanted = call.query.get('heartfelt_category')
        const found = heartfeltCopies.filter(({ category }) => !wanted || category === wanted)
        return page(call, found)
      },
    }),
    route({
      method: 'GET',
      path: '/v1/library/favorites',
      handle: call =>
        page(
          call,
          libraryCopies.filter(copy => isFavorite(call.user.id, copy)),
        ),
    }),
    route({
      method: 'GET',
      path: '/v1/library/items/<id>',
      handle: ({ user, params: { id } }) => ({ ...summaryOf(user.id, known(id)), ...known(id).texts }),
    }),
    route({
      method: 'POST',
      path: '/v1/library/items/<id>/favorite',
      handle({ user, params, body: { favorite } }) {
        if (typeof favorite !== 'boolean') throw refusal(422, '收藏状态无效')
        // An unknown copy is refused with a 404 before the store is touched, so no favourite is
        // created for it.
        const id = `${user.id}:${known(params.id).summary.id}`
        if (favorite) favorites.put({ id })
        else favorites.remove(id)
        return { item_id: params.id, favorite }
      },
    }),
  ]
}
