/*
 * Checks the cloud's answers about portraits and gives them the types used elsewhere. The record
 * shapes test single rows, `shaped` applies a test to a whole answer, and `soundRows` applies one
 * to the rows of a list. Members that no shape names are typed here but not tested.
 */
import { isRecord } from '#common/checks.ts'
import { flag, number, optional, recordOf, shaped, soundRows, text } from '#common/cloud/answers/shapes.ts'
import type {
  PlatformPortrait,
  PlatformPortraitLook,
  PlatformPortraitPage,
  PortraitCatalog,
  PortraitGroup,
  PortraitItem,
} from '#common/creation/persons.ts'

/** What the platform's people are narrowed by; an empty text narrows nothing. */
export type PlatformPortraitFilters = {
  page: number
  search: string
  gender: string
  country: string
  /** Two numbers of years joined by "-". */
  age: string
}

const groupShape = recordOf({ id: text, name: text, status: text, qr_data_url: optional(text) })
const itemShape = recordOf({ id: text, group_id: text, asset_id: text, name: text, status: text })
const presetShape = recordOf({ id: text, name: text, group_name: optional(text), url: optional(text) })

export const soundPortraitGroup = shaped<PortraitGroup>(groupShape)
export const soundPortrait = shaped<PortraitItem>(itemShape)

export function soundPortraitCatalog(answer: unknown): PortraitCatalog {
  // Tests only that the answer is a record; the three lists are tested row by row below, and
  // absent `presets` count as none.
  const catalog = shaped<PortraitCatalog>(isRecord)(answer)
  return {
    ...catalog,
    groups: soundRows(catalog.groups, groupShape),
    items: soundRows(catalog.items, itemShape),
    presets: soundRows(catalog.presets ?? [], presetShape),
  }
}

const lookShape = recordOf({ id: text, name: text, look: text, url: text })
const personShape = recordOf({ id: text, name: text, images: Array.isArray })

export function soundPlatformPage(answer: unknown): PlatformPortraitPage {
  const page = shaped<PlatformPortraitPage>(recordOf({ total: number, has_more: flag }))(answer)
  // Filtering comes last, so a person without any sound look goes too: of two persons with 2 and 0
  // sound looks, one is left, while `total` stays as the cloud told it.
  const items = soundRows<PlatformPortrait>(page.items, personShape)
    .map(person => ({ ...person, images: soundRows<PlatformPortraitLook>(person.images, lookShape) }))
    .filter(({ images }) => images.length > 0)
  return { ...page, items }
}

export const soundPlatformLook = shaped<Pick<PlatformPortraitLook, 'id' | 'name' | 'url'>>(
  recordOf({ id: text, name: text, url: text }),
)
