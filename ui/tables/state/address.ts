// The one writer of the address query. Tab strips and tables say what their keys should hold, and it keeps that true.
import { inject, onScopeDispose, watch } from 'vue'
import { routerKey, type LocationQuery, type Router } from 'vue-router'
import { logger } from '#ui/foundation/logger.ts'
import { pinia } from '#ui/state/pinia.ts'
import { useFiltersStore } from '#ui/state/tables.ts'

/** A key without a value is left out of the address. */
export type QueryValues = Record<string, string | undefined>

interface Source {
  values: () => QueryValues
  /** The path of the page that the source stands on. */
  path: string | undefined
}

const filtersOfAll = () => ({ ...useFiltersStore(pinia).tableFilters })

export class Address {
  readonly #router: Router | undefined
  readonly #sources = new Set<Source>()
  #timer: ReturnType<typeof setTimeout> | undefined
  /** Where a navigation under way leads: replacing the query would cancel it. */
  #destination: unknown
  /** The filters that the store had when the address came. */
  #earlierFilters = filtersOfAll()

  constructor(router?: Router) {
    this.#router = router
    const settle = (to: unknown) => {
      if (this.#destination === to) this.#destination = undefined
      this.#writeSoon()
    }
    router?.beforeEach((to) => void (this.#destination = to))
    router?.afterEach((to, from, failure) => {
      if (to.path !== from.path) this.#earlierFilters = filtersOfAll()
      settle(failure ? to : this.#destination)
    })
    router?.onError((_error, to) => settle(to))
  }

  read(key: string): string | undefined {
    const value = this.#query()[key]
    return typeof value === 'string' ? value : undefined
  }

  /**
   * Whether the store's filters are newer than what the address says. A link may filter a table whose tab is still to be
   * opened.
   */
  hasNewerFilters(tableId: string): boolean {
    return this.#earlierFilters[tableId] !== filtersOfAll()[tableId]
  }

  /** Keeps the values in the address for as long as the calling component lives. */
  mirror(values: () => QueryValues): void {
    const source = { values, path: this.#router?.currentRoute.value.path }
    this.#sources.add(source)
    watch(values, () => this.#writeSoon(), { immediate: true })
    onScopeDispose(() => this.#sources.delete(source))
  }

  #query(): LocationQuery {
    return this.#router?.currentRoute.value.query ?? Object.fromEntries(new URLSearchParams(location.search))
  }

  /** Writes in a task of its own, so that all changes of this one go together, and a navigation has shown itself. */
  #writeSoon(): void {
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => this.#write())
  }

  #write(): void {
    if (this.#destination) return
    const route = this.#router?.currentRoute.value
    const changes = [...this.#sources]
      .filter(({ path }) => path === route?.path)
      .flatMap(({ values }) => Object.entries(values()))
      .filter(([key, value]) => value !== this.read(key))
    if (changes.length === 0) return
    if (this.#router) {
      const query = { ...this.#query(), ...Object.fromEntries(changes) }
      this.#router.replace({ query, hash: route?.hash }).catch((error: unknown) => {
        logger.app.error('Error updating route query params', { error: String(error) })
      })
      return
    }
    const url = new URL(location.href)
    for (const [key, value] of changes) {
      if (value === undefined) url.searchParams.delete(key)
      else url.searchParams.set(key, value)
    }
    history.replaceState(history.state, '', url)
  }
}

const addresses = new Map<Router | undefined, Address>()

/** The address that belongs to the router. A detached window has no router, and an address of its own. */
export function useAddress(): Address {
  const router = inject(routerKey, undefined)
  const address = addresses.get(router) ?? new Address(router)
  addresses.set(router, address)
  return address
}
