/** Connects the worker to the application's account, projects, backend and model. */
import type { Project } from '../../../types'
import type { ApiJson } from '../../backend/apiJson'
import { workspaceRoute } from '../../backend/workspaceRoute'
import { recordOf, textOf } from '../../base/json/fields'
import type { LocalBusinesses } from '../../projects/cloud/localBusinesses'
import type { HomePlayer } from '../homePlayer'
import { runLocalFleetHomeDraft } from './homeDraft'
import { createLocalFleetTasks } from './localFleetTasks'
import type { FleetAccount, FleetNeeds, Publication } from './needs'
import { identityOf } from './operation'
import { checkedRecord } from './recoveryRecord'
import { createLocalFleetStore } from './recoveryStore'
import { readLocalArtifact, writeLocalArtifact } from './resultFiles'

export interface LocalFleetNeeds extends Pick<FleetNeeds, 'loadAccount' | 'heartbeatMs' | 'draftLimitMs'> {
  /** Holds the recovery records. */
  folder: string
  apiJson: ApiJson
  readProjectsAsync: () => Promise<Project[]>
  businesses: Pick<LocalBusinesses, 'list' | 'publish'>
  getHomePlayer: () => HomePlayer
  clock?: () => number
}

export type LocalFleet = ReturnType<typeof createLocalFleet>

export function createLocalFleet(needs: LocalFleetNeeds) {
  const { apiJson, businesses, getHomePlayer, loadAccount, readProjectsAsync, clock = Date.now } = needs
  const store = createLocalFleetStore(needs.folder)

  async function loadLocalFleetProject(projectId: string): Promise<Project> {
    const project = (await readProjectsAsync()).find(({ id }) => id === projectId)
    if (!project?.path || project.kind === 'cloud') throw new Error('Choose a registered local project.')
    const { ok, bindings } = await businesses.list()
    if (!ok || !bindings.some(row => row.projectId === projectId && row.status === 'authorized'))
      throw new Error('Reconnect this project to an authorized business before running cloud work.')
    return project
  }

  /** Checks that the workspace's copy has the same content. */
  async function verifyArtifact({ projectId, relativePath, content }: Publication) {
    const [{ cloudBusinessBinding: binding }, account] = await Promise.all([
      loadLocalFleetProject(projectId),
      loadAccount(),
    ])
    if (!binding || binding.accountId !== account.userId)
      return { ok: false, error: 'The signed-in account changed.' }
    const route = `${workspaceRoute(binding)}/file?path=${encodeURIComponent(relativePath)}`
    const copy = recordOf(await apiJson(account.backendUrl, route, { token: account.authToken }))
    const verified =
      copy.ok !== false &&
      !copy.error &&
      isSameAccount(account, await loadAccount()) &&
      copy.content === content &&
      textOf(copy.path ?? relativePath).replace(/^\//, '') === relativePath
    return {
      ok: verified,
      verified,
      ...(!verified && { error: 'The business file did not match the local result.' }),
    }
  }

  const tasks = createLocalFleetTasks({
    loadAccount,
    loadProject: loadLocalFleetProject,
    request: ({ account, pathname, method, body, headers }) =>
      apiJson(account.backendUrl, pathname, { token: account.authToken, method, body, headers }),
    store,
    homeAvailable: async () => (await getHomePlayer().status()).state === 'ready',
    runHomeDraft: request => runLocalFleetHomeDraft(getHomePlayer(), request),
    writeLocal: writeLocalArtifact,
    readLocal: readLocalArtifact,
    publishArtifact: businesses.publish,
    verifyArtifact,
    clock,
    heartbeatMs: needs.heartbeatMs,
    draftLimitMs: needs.draftLimitMs,
  })

  /** Whether this computer is a device for any project of the signed-in account. */
  async function isMember(): Promise<boolean> {
    const account = await loadAccount()
    for (const project of await readProjectsAsync()) {
      const identity = identityOf(account, project)
      if (identity && (await isDevice(identity))) return true
    }
    return false
  }

  /** An unreadable record counts as no device, and other projects are still checked. */
  const isDevice = ({ key, scope }: NonNullable<ReturnType<typeof identityOf>>): Promise<boolean> =>
    store.load(key).then(
      record => Boolean(checkedRecord(record, scope).device),
      () => false,
    )

  return { tasks, isMember }
}

const isSameAccount = (a: FleetAccount, b: FleetAccount) =>
  a.userId === b.userId && a.backendUrl === b.backendUrl
