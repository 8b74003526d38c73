/** What an operation works with: its identity, the record of that, and requests to the backend. */
import type { Project } from '../../../types'
import { workspaceRoute } from '../../backend/workspaceRoute'
import { type Fields, recordOf, textOf } from '../../base/json/fields'
import { canonicalResultHash } from './canonicalHash'
import type { FleetAccount, FleetNeeds } from './needs'
import { checkedRecord, type RecoveryRecord, type SavedRun, type Scope } from './recoveryRecord'
import { FleetFailure, failureOf, refusalOf, viewOf } from './views'

export interface Identity {
  account: FleetAccount
  projectId: string
  projectPath: string
  scope: Scope
  /** Differs for each account, backend, folder, business and workspace, which so have separate records. */
  key: string
}

export type Operation = Awaited<ReturnType<typeof openOperation>>

export async function loadIdentity(needs: FleetNeeds, projectId: string): Promise<Identity> {
  const [account, project] = await Promise.all([needs.loadAccount(), needs.loadProject(projectId)])
  if (!account.authToken || !account.userId || !account.backendUrl) throw new FleetFailure('signed_out')
  const identity = project.id === projectId && identityOf(account, project)
  if (!identity) throw new FleetFailure('binding_unavailable')
  return identity
}

/** Undefined unless the project is a folder that this account has connected to a business. */
export function identityOf(account: FleetAccount, project: Project): Identity | undefined {
  const { id, kind, path, cloudBusinessBinding } = project
  const { accountId, businessId, workspaceId } = cloudBusinessBinding ?? {}
  if (!path || kind === 'cloud') return undefined
  if (!accountId || !businessId || !workspaceId || accountId !== account.userId) return undefined
  const key = canonicalResultHash([accountId, account.backendUrl, id, path, businessId, workspaceId])
  return { account, projectId: id, projectPath: path, scope: { accountId, businessId, workspaceId }, key }
}

export async function openOperation(needs: FleetNeeds, { projectId, projectPath, scope, key }: Identity) {
  let record = checkedRecord(await needs.store.load(key), scope)

  /** `record` changes only once the change is on the disk. */
  async function save(changes: Partial<RecoveryRecord>): Promise<void> {
    const changed = { ...record, ...changes }
    await needs.store.save(key, changed)
    record = changed
  }

  /** Fails if the account or the project's owner has changed meanwhile. */
  async function fresh(): Promise<FleetAccount> {
    const now = await loadIdentity(needs, projectId)
    if (now.key !== key) throw new FleetFailure('account_changed')
    return now.account
  }

  /** With a body it is a POST. */
  async function call(route: string, body?: object, leaseToken?: string): Promise<Fields> {
    const { device } = record
    const answer = recordOf(
      await needs.request({
        account: await fresh(),
        pathname: `${workspaceRoute(scope)}/local-fleet${route}`,
        method: body ? 'POST' : 'GET',
        body,
        headers: {
          ...(device && { 'X-Local-Fleet-Device-Id': device.id, 'X-Local-Fleet-Device-Key': device.key }),
          ...(leaseToken && { 'X-Local-Fleet-Lease-Token': leaseToken }),
        },
      }),
    )
    if (answer.ok === false) throw new FleetFailure(textOf(answer.code) || 'server_refused')
    return answer
  }

  return {
    needs,
    projectId,
    projectPath,
    scope,
    get record() {
      return record
    },
    /** Only for steps after a run was saved. */
    get run() {
      return record.current!
    },
    save,
    saveRun: (changes: Partial<SavedRun>) => save({ current: { ...record.current!, ...changes } }),
    fresh,
    call,
    callAboutRun: (action: string, body?: object) =>
      call(`/tasks/${record.current!.taskId}/${action}`, body, record.current!.token),
    view: (status: string = record.current?.phase ?? 'ready') => viewOf(record, status),
    refuse: (status: string, error: string, code?: string) => refusalOf(record, status, error, code),
    failed: (failure: unknown, status?: string) => failureOf(record, failure, status),
  }
}

/** With these codes the backend has certainly done nothing. After any other failure that is unknown. */
export const isDefiniteRefusal = (failure: unknown): boolean =>
  [400, 401, 403, 404, 422].includes(recordOf(failure).statusCode as number)

/** The request was refused before the backend looked at its content. */
export const wasTurnedAway = (failure: unknown): boolean =>
  [401, 403, 404].includes(recordOf(failure).statusCode as number)
