/*
 * Keeps an account's default settings for new videos as overrides on top of fixed system settings.
 * Each route ends in answer, which merges the two, collects the options on offer and names the
 * chosen defaults that are no longer among them. Both changing routes go through change, which
 * compares revisions before it stores anything. The options are gathered anew for each answer, so
 * an issue shows up as soon as a template, style or piece of music is gone.
 */
import { DEFAULT_SETTING_KEYS, type DefaultSettings, type SettingValues } from '#common/creation/default-settings.ts'
import { BUILT_IN_EFFECT_STYLES } from '#common/creation/effects.ts'
import { covers, numberedCovers } from '../catalog/covers.ts'
import { type Call, checkVersion, originOf, type Routes, refusal, route } from '../core/route.ts'
import { listCovers } from './covers.ts'
import { stylesOf } from './custom-styles.ts'
import { listPackaging } from './templates.ts'

/**
 * Only the categories that the account has set are stored, so the others follow the system
 * settings if those change.
 */
type Row = { id: string; revision: number; overrides: Partial<SettingValues> }

/**
 * An empty string means that nothing is chosen, and issuesOf skips such a value.
 */
const systemSettings: SettingValues = {
  packaging: '',
  cover: covers[0]?.id ?? '',
  grade: null,
  captions: true,
  style: '',
  pip: false,
  sound: true,
  music: { id: '', volume: 30 },
}

const isOffered = (value: string, options: readonly { id: string }[]) => options.some(({ id }) => id === value)

/** The account's default settings for new videos. */
export const defaultSettingsRoutes: Routes = core => {
  const { store, assets } = core
  const rows = store.table<Row>('default-settings')
  // An account without a row counts as revision 0, and reading stores nothing. The first change is
  // therefore compared with 0 and saved as revision 1.
  const rowOf = (owner: string): Row => rows.get(owner) ?? { id: owner, revision: 0, overrides: {} }

  function optionsFor(call: Call): DefaultSettings['options'] {
    const { id: owner } = call.user
    const origin = originOf(call)
    const pictureOf = (id: string) => ({ preview_url: origin + assets.ticket(owner, id).path })
    return {
      packaging: listPackaging(origin).map(template => ({ ...template, client_supported: true })),
      covers: [
        ...listCovers(core, origin).map(cover => ({
          id: cover.id,
          name: cover.name,
          preview_url: cover.preview_url,
          static: cover,
        })),
        ...numberedCovers.map(({ id, name }) => ({ id: `legacy-${id}`, name, legacy_template: id })),
      ],
      music: assets.list(owner).filter(({ kind }) => kind === 'music'),
      custom_styles: stylesOf(core, owner).map(({ id, display_name, cover_asset_id }) => ({
        id,
        name: display_name,
        ...(assets.has(owner, cover_asset_id) && pictureOf(cover_asset_id)),
      })),
    }
  }

  /** Messages for defaults that no longer exist. */
  function issuesOf({ music, style, packaging }: SettingValues, options: DefaultSettings['options']) {
    // Custom styles share one setting with the built-in ones and are told apart by a prefix: the
    // style with the id 'abc' is stored as 'custom-abc'.
    const styles = [...Object.keys(BUILT_IN_EFFECT_STYLES), ...options.custom_styles.map(({ id }) => `custom-${id}`)]
    // Templates that aren't available still appear in the options, so they must be filtered out
    // before the default is looked up.
    const templates = options.packaging.filter(({ available }) => available)
    // A key is added only for a value that is set but not offered, so the result is an empty
    // object when all is well.
    return {
      ...(packaging && !isOffered(packaging, templates) && { packaging: '默认包装模板已下架，请重新选择' }),
      ...(style && !styles.includes(style) && { style: '默认风格包装已删除，请重新选择' }),
      ...(music.id && !isOffered(music.id, options.music) && { music: '默认背景音乐已删除或过期，请重新选择' }),
    }
  }

  function answer(call: Call): DefaultSettings {
    const { revision, overrides } = rowOf(call.user.id)
    // The merge is shallow: an override for music replaces the id and the volume together.
    const settings = { ...systemSettings, ...overrides }
    const options = optionsFor(call)
    const issues = issuesOf(settings, options)
    return { revision, global_revision: 1, settings, global_settings: systemSettings, overrides, issues, options }
  }

  function change(call: Call, overrides: Row['overrides']): DefaultSettings {
    const { id, revision } = rowOf(call.user.id)
    // The check must stay before the put, or a client with an old revision would overwrite a newer
    // change.
    checkVersion(call.body.expected_revision, revision)
    rows.put({ id, revision: revision + 1, overrides })
    return answer(call)
  }

  return [
    route({ method: 'GET', path: '/v1/me/default-settings', handle: answer }),
    route({
      method: 'PUT',
      path: '/v1/me/default-settings',
      handle(call) {
        // Taking the key from the known list, not from the body, keeps unknown categories out of
        // the stored overrides.
        const category = DEFAULT_SETTING_KEYS.find(key => key === call.body.category)
        if (!category) throw refusal(422, '设置类别无效')
        // The other overrides are copied along, because change replaces the whole set.
        return change(call, { ...rowOf(call.user.id).overrides, [category]: call.body.value })
      },
    }),
    route({
      method: 'POST',
      path: '/v1/me/default-settings/reset',
      // A reset stores an empty set under a higher revision and doesn't delete the row, so a
      // client that still holds the old revision is noticed.
      handle: call => change(call, {}),
    }),
  ]
}
