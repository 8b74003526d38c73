/** Where the local CRM is: in the open project, or else in its own folder. */
import { realpath } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { writesOutside } from '../../../base/files/outside'
import { pathIsUnder } from '../../../base/files/pathIsUnder'
import { hasText } from '../../../base/json/fields'
import { CRM_VIEWS_DIR } from '../lists/listFiles'

export interface CrmLocation {
  kind: 'workspace' | 'legacy'
  /** The project that owns the program. Undefined if it is the person's own. */
  project?: string
  dir: string
  db: string
  engine: string
  viewsDir: string
}

export interface CrmSearch {
  safeProjectPathAsync: (path: string) => Promise<string | null>
  env: NodeJS.ProcessEnv
  appPath: string
}

const LEGACY_SIBLINGS = ['nuvro-crm', 'crm', 'agent-crm']

/** Ignores a path that is no registered project. */
export async function resolveCrmLocation(
  projectPath: unknown,
  search: CrmSearch,
): Promise<CrmLocation | null> {
  const root = hasText(projectPath) && (await search.safeProjectPathAsync(projectPath).catch(() => null))
  return (root && (await workspaceCrmLocation(root))) || legacyCrmLocation(search)
}

/** Ignores links that lead outside the project. */
async function workspaceCrmLocation(root: string): Promise<CrmLocation | null> {
  const realRoot = await existingPath(root)
  const dir = join(root, 'apps/crm')
  for (const engine of ['engine/crm.py', 'crm.py']) {
    const location = locationOf('workspace', dir, engine)
    const paths = await Promise.all([dir, location.db, location.engine].map(existingPath))
    const isInside = realRoot && paths.every(path => path && pathIsUnder(path, realRoot))
    if (isInside && !(await writesOutside(location.viewsDir, root))) return { ...location, project: root }
  }
  return null
}

async function legacyCrmLocation({ env, appPath }: CrmSearch): Promise<CrmLocation | null> {
  const siblings = LEGACY_SIBLINGS.map(name => join(dirname(appPath), name))
  for (const dir of env.NUVRO_CRM_REPO ? [resolve(env.NUVRO_CRM_REPO), ...siblings] : siblings) {
    const location = locationOf('legacy', dir, 'crm.py')
    if ((await existingPath(location.engine)) && (await existingPath(location.db))) return location
  }
  return null
}

const locationOf = (kind: CrmLocation['kind'], dir: string, engine: string): CrmLocation => ({
  kind,
  dir,
  db: join(dir, 'crm.db'),
  engine: join(dir, engine),
  viewsDir: join(dir, CRM_VIEWS_DIR),
})

const existingPath = (path: string) => realpath(path).catch(() => null)
