import { bare, type Family, open } from '../rows.ts'
import { exactly } from '../rules.ts'

/** Ready-made looks: packaging and cover templates, styles, photo edits, heartfelt cards. */
export const templates = {
  rows: {
    'GET /v1/packaging-templates': { refusesExtras: '包装模板目录查询不接受附加参数' },
    'GET /v1/templates/<slug>/download-info?sha256=<sha>': open,
    'GET /v1/cover-templates/static': bare,
    'GET /v1/cover-templates/static?runtime=durazu-v1': bare,
    'GET /v1/custom-styles': open,
    'POST /v1/custom-styles': open,

    'GET /v1/photo-edit/catalog': open,
    'POST /v1/photo-edit/quote': open,
    'POST /v1/photo-edit/jobs/<id>/recover': open,

    'GET /v1/heartfelt/catalog': bare,
    'GET /v1/heartfelt/library/<id>': bare,
    'POST /v1/heartfelt/preview': { key: 'none', body: exactly({ options: Boolean }) },
  },
} as const satisfies Family
