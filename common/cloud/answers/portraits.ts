/*
 * Checks portrait answers, both the user's catalog and pages of platform portraits. Lists are read
 * row by row, so one broken row is dropped and the rest stay usable, while an answer with a
 * missing list is thrown.
 */
import { isRecord } from '../../checks.ts'
import type {
  PlatformPortrait,
  PlatformPortraitLook,
  PlatformPortraitPage,
  PortraitCatalog,
  PortraitGroup,
  PortraitItem,
} from '../../creation/persons.ts'
import { checkedRows, flag, number, optional, recordOf, shaped, text } from './shapes.ts'

const groupShape = recordOf({ id: text, name: text, status: text, qr_data_url: optional(text) })
const itemShape = recordOf({ id: text, group_id: text, asset_id: text, name: text, status: text })
const presetShape = recordOf({ id: text, name: text, group_name: optional(text), url: optional(text) })

export const readPortraitGroup = shaped<PortraitGroup>(groupShape)
export const readPortrait = shaped<PortraitItem>(itemShape)

/**
 * `groups` and `items` must be lists, or `checkedRows` throws. `presets` may be missing or null
 * and then becomes an empty list.
 */
export function readPortraits(answer: unknown): PortraitCatalog {
  const catalog = shaped<PortraitCatalog>(isRecord)(answer)
  return {
    ...catalog,
    groups: checkedRows(catalog.groups, groupShape),
    items: checkedRows(catalog.items, itemShape),
    presets: checkedRows(catalog.presets ?? [], presetShape),
  }
}

const lookShape = recordOf({ id: text, name: text, look: text, url: text })
const personShape = recordOf({ id: text, name: text, images: Array.isArray })

export function readPlatformPage(answer: unknown): PlatformPortraitPage {
  // `total` is passed on as the cloud sent it, so it can exceed the rows that survive the filters
  // below.
  const page = shaped<PlatformPortraitPage>(recordOf({ total: number, has_more: flag }))(answer)
  // `personShape` has already dropped persons whose `images` isn't a list, so the inner
  // `checkedRows` can't throw. A person with two looks, one lacking `url`, keeps one look; a
  // person left with none is removed.
  const items = checkedRows<PlatformPortrait>(page.items, personShape)
    .map(person => ({ ...person, images: checkedRows<PlatformPortraitLook>(person.images, lookShape) }))
    .filter(({ images }) => images.length > 0)
  return { ...page, items }
}

export const readPlatformLook = shaped<Pick<PlatformPortraitLook, 'id' | 'name' | 'url'>>(
  recordOf({ id: text, name: text, url: text }),
)
