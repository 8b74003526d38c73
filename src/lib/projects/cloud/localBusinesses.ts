/**
 * A project folder that works for a cloud business. The binding is a note on the project and grants nothing: at every use
 * the backend is asked anew which businesses the person belongs to.
 */
import { join } from 'node:path'
import type { CloudBinding, CloudBusinessBinding, LocalBusinessList, Project } from '../../../types'
import type { MainConfig } from '../../account/configuration'
import type { ApiJson } from '../../backend/apiJson'
import { businessRows } from '../../backend/businessRows'
import { workspaceRoute } from '../../backend/workspaceRoute'
import { createKeyedQueue } from '../../base/async/keyedQueue'
import { messageOf } from '../../base/errors'
import { type Fields, hasText, recordOf, trimmedTextOf } from '../../base/json/fields'
import type { SharedCopies } from '../../docs/sharedCopies'
import type { ProjectList } from '../projectList'
import { type ArtifactTransport, deliverArtifact, readCopy, validateArtifact } from './artifacts'
import { type BusinessFailure, failure } from './businessFailures'

const MAX_CLOUD_LOCAL_BINDINGS = 3

type Account = Pick<MainConfig, 'backendUrl' | 'authToken' | 'userId'>
type Business = LocalBusinessList['businesses'][number]
type Membership = { ok: true; account: Account; businesses: Business[] } | BusinessFailure

export interface LocalBusinessesNeeds {
  apiJson: ApiJson
  projects: Pick<ProjectList, 'readProjectsAsync' | 'writeProjects'>
  loadAccount: () => Promise<Account>
  sharedCopies: SharedCopies
  now?: () => string
}

export type LocalBusinesses = ReturnType<typeof createCloudLocalBusinessService>

/** Make only one: its queue keeps the limit of bindings. */
export function createCloudLocalBusinessService(needs: LocalBusinessesNeeds) {
  const { apiJson, projects, loadAccount, sharedCopies, now = () => new Date().toISOString() } = needs
  const inTurn = createKeyedQueue()
  const queued =
    <Answer>(work: (request: Fields) => Promise<Answer>) =>
    (request: unknown) =>
      inTurn('bindings', () => work(recordOf(request)))

  const localProjects = async () => (await projects.readProjectsAsync()).filter(isLocal)

  async function loadMembership(): Promise<Membership> {
    const account = await loadAccount()
    const { backendUrl, authToken: token, userId } = account
    if (!token) return failure('signed_out')
    if (!userId) return failure('identity_unknown')
    try {
      const answer = await apiJson(backendUrl, '/api/business/workspace-picker', { token, timeoutMs: 10_000 })
      return { ok: true, account, businesses: authorizedBusinesses(answer) }
    } catch (error) {
      return failure('membership_unavailable', messageOf(error))
    }
  }

  async function isStillSignedIn({ userId, backendUrl }: Account): Promise<boolean> {
    const current = await loadAccount()
    return Boolean(current.authToken) && current.userId === userId && current.backendUrl === backendUrl
  }

  /** Without a binding, the project loses the one it has. */
  async function save(projectId: string, binding: CloudBusinessBinding | undefined, whenFailing = '') {
    const changed = ({ cloudBusinessBinding: _, ...row }: Project): Project =>
      binding ? { ...row, cloudBusinessBinding: binding } : row
    try {
      const list = await projects.writeProjects(rows =>
        rows.map(row => (row.id === projectId ? changed(row) : row)),
      )
      const project = list.find(({ id }) => id === projectId)
      return project
        ? { ok: true as const, project, ...(binding && { binding }) }
        : failure('invalid_project')
    } catch (error) {
      return failure('save_failed', messageOf(error, whenFailing))
    }
  }

  async function list(): Promise<LocalBusinessList> {
    const membership = await loadMembership()
    const bindings = (await localProjects()).flatMap(({ id, name, cloudBusinessBinding: binding }) =>
      binding ? { projectId: id, projectName: name, binding, status: statusOf(binding, membership) } : [],
    )
    const known = membership.ok
      ? { ok: true, accountId: membership.account.userId, businesses: membership.businesses }
      : { ...membership, businesses: [] }
    return { ...known, bindings, maxBindings: MAX_CLOUD_LOCAL_BINDINGS }
  }

  async function link(request: Fields) {
    const [projectId, businessId] = [trimmedTextOf(request.projectId), trimmedTextOf(request.businessId)]
    if (!projectId || !businessId) return failure('invalid_selection')
    const membership = await loadMembership()
    if (!membership.ok) return membership
    const business = membership.businesses.find(known => known.businessId === businessId)
    if (!business) return failure('not_authorized')
    const { workspaceId } = business
    if (!workspaceId) return failure('workspace_missing')

    const local = await localProjects()
    const project = local.find(({ id }) => id === projectId)
    if (!project) return failure('invalid_project')
    const others = local.flatMap(other => (other !== project && other.cloudBusinessBinding) || [])
    if (others.some(other => other.businessId === businessId)) return failure('business_already_linked')
    const old = project.cloudBusinessBinding
    if (!old && others.length >= MAX_CLOUD_LOCAL_BINDINGS) return failure('binding_limit')
    if (!(await isStillSignedIn(membership.account))) return failure('account_changed')

    const accountId = membership.account.userId
    const verifiedAt = now()
    const linkedAt =
      old?.accountId === accountId && isSameWorkspace(old, business) ? old.linkedAt : verifiedAt
    const schema = 'nuvro.cloud_local_business.v1'
    return save(projectId, { schema, accountId, ...business, workspaceId, linkedAt, verifiedAt })
  }

  /** Needs no sign-in. */
  async function unlink({ projectId }: Fields) {
    const project = (await localProjects()).find(({ id }) => id === projectId)
    return project
      ? save(project.id, undefined, 'Could not remove the local binding.')
      : failure('invalid_project')
  }

  async function publish({ projectId, relativePath, content, replaces }: Fields) {
    const artifact = validateArtifact(relativePath, content)
    if (!artifact.ok) return artifact
    const membership = await loadMembership()
    if (!membership.ok) return membership
    const project = (await localProjects()).find(({ id }) => id === projectId)
    const binding = project?.cloudBusinessBinding
    if (!binding) return failure('binding_missing')
    const status = statusOf(binding, membership)
    if (status === 'different_account' || status === 'membership_changed') return failure(status)
    const { account } = membership
    if (!(await isStillSignedIn(account)))
      return failure('account_changed', 'The signed-in account changed. Reload before publishing.')

    const transport = transportTo(binding, account, apiJson)
    const copy = JSON.stringify([binding.businessId, binding.workspaceId, artifact.path])
    try {
      const theirs = await readCopy(transport, artifact.path)
      const unseen =
        theirs !== undefined &&
        (await sharedCopies.unseenText({
          copy,
          theirs,
          ours: artifact.content,
          agreedTo: replaces,
          path: join(project.path!, artifact.path),
        }))
      if (unseen) return { ...failure('changed_elsewhere'), unseen }
      const delivered = await deliverArtifact(artifact, transport)
      if (!delivered.ok) return delivered
      await sharedCopies.noteSeen(copy, artifact.content)
      if (!(await isStillSignedIn(account)))
        throw new Error('The account changed after sending. Check the cloud workspace before retrying.')
      const evidence = {
        type: 'server_acknowledgement',
        businessId: binding.businessId,
        workspaceId: binding.workspaceId,
        relativePath: artifact.path,
        acknowledgedAt: now(),
        ...delivered.proof,
        verified: true,
        taskCompletion: false,
        verification: 'exact_content_readback',
      }
      return { ok: true as const, evidence }
    } catch (error) {
      return failure('publish_uncertain', messageOf(error))
    }
  }

  return { list, link: queued(link), unlink: queued(unlink), publish: queued(publish) }
}

const isLocal = ({ kind, path }: Project) => hasText(path) && (kind === 'local' || kind === 'hybrid')

const isSameWorkspace = (a: CloudBinding, b: Business) =>
  a.businessId === b.businessId && a.workspaceId === b.workspaceId

function statusOf(
  binding: CloudBusinessBinding,
  membership: Membership,
): LocalBusinessList['bindings'][0]['status'] {
  if (!membership.ok) return 'membership_unknown'
  if (binding.accountId !== membership.account.userId) return 'different_account'
  return membership.businesses.some(business => isSameWorkspace(binding, business))
    ? 'authorized'
    : 'membership_changed'
}

export function authorizedBusinesses(answer: unknown): Business[] {
  const rows = businessRows(answer)
  if (!rows) throw new Error('Cloud business membership response is invalid.')
  return rows
    .filter(({ id }) => hasText(id))
    .map(({ id, workspace_id, name, role, auth_mode }) => ({
      businessId: trimmedTextOf(id),
      workspaceId: trimmedTextOf(workspace_id) || null,
      name: trimmedTextOf(name) || trimmedTextOf(id),
      role: trimmedTextOf(role) || null,
      authMode: trimmedTextOf(auth_mode) || null,
    }))
    .filter(
      (business, index, all) => all.findIndex(first => first.businessId === business.businessId) === index,
    )
}

function transportTo(
  binding: CloudBinding,
  { backendUrl, authToken: token }: Account,
  apiJson: ApiJson,
): ArtifactTransport {
  const base = workspaceRoute(binding)
  return {
    uploadArtifact: file =>
      apiJson(backendUrl, `${base}/sync`, {
        method: 'POST',
        token,
        body: { files: [file] },
        timeoutMs: 20_000,
      }),
    readArtifact: path => apiJson(backendUrl, `${base}/file?path=${encodeURIComponent(path)}`, { token }),
  }
}
