import type { EngineReadiness } from '../../types'

/** What can be said of an engine without starting it. `found` is its program's path, or empty. */
export const readinessByPath = (
  found: string,
  { name, program, advice }: { name: string; program: string; advice: string },
): EngineReadiness => ({
  ok: found !== '',
  status: found ? 'ok' : 'unknown',
  command: found || program,
  detail: found ? `${name} detected; auth checked when used.` : advice,
  auth: null,
  authDetail: found ? 'Auth check deferred until use.' : 'not checked',
})
