/*
 * Shows, creates and deletes the merchant's API key; the secret is in the answer only when the
 * query asks to reveal it.
 */
import { checkVersion, type Route } from '../../core/route.ts'
import { newId, newToken } from '../../core/secrets.ts'
import type { On } from '../console-route.ts'

/** The key of the merchant's own programs. What they would ask with it isn't served here. */
export const apiKeyRoutes = (on: On): Route[] => [
  on('GET', '/api-key', ({ records }, { query }) => ({
    items: records.list('api_key').map(({ name, version, data }) => ({
      app_key: name,
      version,
      ...(query.get('reveal') === 'true' && data),
    })),
  })),
  on('POST', '/api-key', ({ records }) => {
    // Asking again returns the existing key, so a repeated request neither adds a second one nor
    // changes the secret.
    const made = records.list('api_key')[0] ?? records.add('api_key', `mk_${newId()}`, { secret_key: newToken() })
    return { app_key: made.name, version: made.version }
  }),
  on('DELETE', '/api-key', ({ records }, { query }) => {
    for (const row of records.list('api_key')) {
      // Checked before the removal, so an outdated version can't delete the key.
      checkVersion(Number(query.get('version')), row.version)
      records.remove(row)
    }
  }),
]
