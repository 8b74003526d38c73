/**
 * What the stand-in answers. Each file in routes/ exports an area's `routes`, and the `openRoutes` that need no
 * sign-in, one route per line. A handler gives the JSON of its answer, or one of the replies of answers.ts. `:name`
 * stands for one segment of the path and arrives in `params`.
 */
import type { Reply } from './answers'
import type { FakeComputers } from './cloudComputers'
import type { Person } from './tokens'

export interface Call {
  /** Method and path, without the query. */
  route: string
  query: URLSearchParams
  headers: Record<string, unknown>
  token?: string
  body: Record<string, unknown>
}

export interface RoutedCall extends Call {
  params: Record<string, string>
  /** Who is signed in. Only open routes are reached without anybody. */
  person: Person
  computers: FakeComputers
}

export type Answer = Reply | object | null
export type Routes = Record<string, (call: RoutedCall) => Answer>

const areas = import.meta.glob<{ routes?: Routes; openRoutes?: Routes }>('./routes/*.ts', { eager: true })

export const openRoutes = gather('openRoutes')
export const routes = gather('routes')

function gather(kind: 'routes' | 'openRoutes'): Routes {
  const all: Routes = {}
  for (const [file, area] of Object.entries(areas))
    for (const [route, handler] of Object.entries(area[kind] ?? {})) {
      if (route in all) throw new Error(`${file} answers ${route}, which another area answers already.`)
      all[route] = handler
    }
  return all
}
