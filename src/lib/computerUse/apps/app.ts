import { firstText, recordOf } from '../../base/json/fields'

export interface AppName {
  name: string
  /** May be empty. */
  bundleId: string
}

export interface App extends AppName {
  pid: number | null
  windowTitle: string | null
}

/** From what the helper reports, or from an entry of the settings. */
export function normalizeApp(raw: unknown): App | null {
  const app = recordOf(raw)
  const bundleId = firstText(app, ['bundle_id', 'bundleId']).trim()
  const name = firstText(app, ['name']).trim() || bundleId
  if (!name) return null
  const title = app.window_title ?? app.windowTitle
  return {
    name,
    bundleId,
    pid: Number.isInteger(app.pid) ? Number(app.pid) : null,
    windowTitle: typeof title === 'string' ? title : null,
  }
}

export function sameApp(one?: AppName | null, other?: AppName | null): boolean {
  if (!one || !other) return false
  if (one.bundleId && other.bundleId) return one.bundleId === other.bundleId
  return one.name.toLowerCase() === other.name.toLowerCase()
}

export const listedIn = (list: readonly AppName[], app: AppName): boolean =>
  list.some(entry => sameApp(entry, app))
