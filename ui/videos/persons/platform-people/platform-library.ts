import type { PlatformPortrait, PlatformPortraitFilters, PlatformPortraitPage } from '#common/creation/persons.ts'
import { cleanBridgeError } from '#common/failure.ts'
import { createStore } from '#ui/kit/store.ts'

export type PlatformLibraryState = PlatformPortraitFilters & {
  /** The texts in the input fields; `search` and `country` are the filters in use. */
  searchText: string
  countryText: string
  people: readonly PlatformPortrait[]
  /** Null until the first page has loaded. */
  total: number | null
  hasMore: boolean
  /** The person whose looks are shown. */
  person: PlatformPortrait | null
  loading: boolean
  error: string
}

const TYPING_MS = 350
const HOME = '中国'

const fromStart = { page: 1, people: [], total: null, hasMore: false, person: null }

/** Joins two pages. A person who is in both keeps the earlier place, with the newer record. */
function merged(before: readonly PlatformPortrait[], more: readonly PlatformPortrait[]) {
  const people = new Map([...before, ...more].map(person => [person.id, person]))
  return [...people.values()]
}

/** A paged search of the platform's people. `open` starts it, `close` drops answers in flight. */
export function createPlatformLibrary(ask: (filters: PlatformPortraitFilters) => Promise<PlatformPortraitPage>) {
  const store = createStore<PlatformLibraryState>({
    search: '',
    gender: '',
    age: '',
    country: HOME,
    searchText: '',
    countryText: HOME,
    ...fromStart,
    loading: false,
    error: '',
  })
  let generation = 0
  let typing: ReturnType<typeof setTimeout> | undefined

  async function load(): Promise<void> {
    const turn = ++generation
    store.set({ loading: true, error: '' })
    const { page, search, gender, country, age } = store.read()
    try {
      const { items, total, has_more: hasMore } = await ask({ page, search, gender, country, age })
      if (turn !== generation) return
      const people = page === 1 ? items : merged(store.read().people, items)
      store.set({ people, total, hasMore, loading: false })
    } catch (error) {
      if (turn === generation) store.set({ loading: false, error: cleanBridgeError(error, '形象库暂未加载，请重试') })
    }
  }

  function narrow(filters: Partial<PlatformLibraryState>) {
    store.set({ ...fromStart, ...filters })
    void load()
  }

  const isCountryTyped = () => store.read().countryText.trim() !== store.read().country
  const typedCountry = () => ({ country: store.read().countryText.trim() })

  return {
    store,
    open: () => void load(),
    close() {
      generation++
      clearTimeout(typing)
      store.set({ person: null, loading: false, ...(isCountryTyped() && { ...fromStart, ...typedCountry() }) })
    },

    typeSearch: (searchText: string) => store.set({ searchText }),
    search: () => narrow({ search: store.read().searchText.trim() }),
    setGender: (gender: string) => narrow({ gender }),
    setAge: (age: string) => narrow({ age }),
    /** Debounced: searches when the user has stopped typing. */
    typeCountry(countryText: string) {
      clearTimeout(typing)
      store.set({ countryText })
      if (isCountryTyped()) typing = setTimeout(() => narrow(typedCountry()), TYPING_MS)
    },
    allCountries() {
      clearTimeout(typing)
      narrow({ country: '', countryText: '' })
    },

    reload: load,
    more() {
      store.set({ page: store.read().page + 1 })
      void load()
    },
    show: (person: PlatformPortrait | null) => store.set({ person }),
  }
}

export type PlatformLibrary = ReturnType<typeof createPlatformLibrary>
