/** The cloud computers that can hold a folder: the person's own, and those of teams in which they can work. */
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { CloudComputerChoice, CloudFolderSyncResult, Project, Result } from '../../types'
import { accountOwner } from '../backend/accountOwner'
import { statusOfError } from '../backend/apiCallTelemetry'
import type { BackendClient } from '../backend/backendClient'
import { businessRows } from '../backend/businessRows'
import { workspaceRoute } from '../backend/workspaceRoute'
import { type Refusal, refuse } from '../base/answers'
import type { QueueFileOperation } from '../base/files/fileQueue'
import { createJsonFile } from '../base/files/jsonFile'
import { type Fields, numberOf, recordOf, textOf, trimmedTextOf } from '../base/json/fields'
import { isRecord } from '../base/json/json'
import { count } from '../base/lists'
import type { CloudFolderAccount } from './auto/targets'
import type { Binding } from './engine/folderState'
import type { WorkspaceApi } from './engine/remote/workspace'
import type { CloudFoldersNeighbours } from './neighbours'

export const SIGN_IN_FIRST = 'Sign in to Nuvro first.'
export const COMPUTERS_NOT_LOADED = 'Could not load your computers. Try again.'

const CLOUD_FOLDER_SPACE_FILE = 'cloud-folder-computers.json'
const PERSONAL = '/api/ai-computer'
const PERSONAL_NAME = 'Your computer'
/** The disk size of a new personal computer. */
const PERSONAL_DISK_BYTES = 20 * 2 ** 30
const WAKE_LIMIT_MS = 300_000
const WAKE_POLL_MS = 3000

/** A computer as the sync engine needs it. */
export interface ComputerTarget {
  ok: true
  name: string
  binding: Binding
  api: WorkspaceApi
  wake(): Promise<boolean>
}

export interface ComputersNeeds {
  dataFolder: string
  queueFileOperation: QueueFileOperation
  backend: Pick<BackendClient, 'apiJson' | 'workspacePickerJson'>
  /** Rejects when nobody is signed in. */
  mainAccountForRequest(): Promise<CloudFolderAccount['account']>
  readProjectsAsync(): Promise<Project[]>
  neighbours: CloudFoldersNeighbours
}

export type Computers = ReturnType<typeof createComputers>

export function createComputers(needs: ComputersNeeds) {
  const { backend, neighbours } = needs
  const spaceFile = createJsonFile<Fields>({
    file: join(needs.dataFolder, CLOUD_FOLDER_SPACE_FILE),
    empty: {},
    valueIn: json => (isRecord(json) ? json : undefined),
    queueFileOperation: needs.queueFileOperation,
  })
  // Only shown beside a computer's name, so a failure to read it is ignored.
  const readCloudFolderSpace = () => spaceFile.read().catch((): Fields => ({}))
  const recordSpace = (
    computerId: string,
    space: NonNullable<CloudFolderSyncResult['space']>,
    owner: string,
  ) =>
    spaceFile
      .change(all => ({ ...all, [computerId]: { ...space, measuredAt: Date.now(), owner } }))
      .catch(() => {})

  async function cloudFolderAccount(): Promise<CloudFolderAccount | null> {
    const account = await needs.mainAccountForRequest().catch(() => null)
    if (!account) return null
    const { backendUrl, authToken: token } = account
    return { account, call: (path, options) => backend.apiJson(backendUrl, path, { ...options, token }) }
  }

  async function cloudFolderTarget(
    signedIn: CloudFolderAccount,
    computerId: string,
  ): Promise<ComputerTarget | (Refusal & { needsComputer?: true })> {
    if (computerId === 'personal') return personalTarget(signedIn)
    // Never cached, so that an ended membership is refused at once.
    const rows = await signedIn.call('/api/business/workspace-picker').then(teamRows, () => null)
    if (!rows) return refuse('Could not reach your team computers. Try again.')
    const team = rows.find(({ id }) => id === computerId)
    if (!team)
      return { ...refuse('That team computer is not available to this account.'), needsComputer: true }
    const { name, binding } = team
    const wake = async () => (await neighbours.wakeComputer(binding)).ok
    return { ok: true, name, binding, api: apiBelow(workspaceRoute(binding), signedIn), wake }
  }

  async function cloudFolderComputers(): Promise<Result<{ computers: CloudComputerChoice[] }>> {
    const signedIn = await cloudFolderAccount()
    if (!signedIn) return { ...refuse(SIGN_IN_FIRST), computers: [] }
    const { backendUrl, authToken } = signedIn.account
    const [personal, teams, space, projects] = await Promise.all([
      signedIn.call(`${PERSONAL}/user/status`).then(
        status => ({ setup: recordOf(status).enabled !== true }),
        error => ([403, 404].includes(statusOfError(error)) ? { setup: true } : null),
      ),
      backend.workspacePickerJson(backendUrl, authToken!, { timeoutMs: 15_000 }).then(teamRows, () => null),
      readCloudFolderSpace(),
      needs.readProjectsAsync(),
    ])
    if (!personal && !teams) return { ...refuse(COMPUTERS_NOT_LOADED), computers: [] }

    const owner = accountOwner(signedIn.account)
    // A link from an earlier version has no owner, and counts for every account.
    const isOwn = ({ cloudFolder: link }: Project) => (link?.owner ?? owner) === owner
    function choice(id: string, name: string, setup = false): CloudComputerChoice {
      const measured = recordOf(space[id])
      const { usedBytes, totalBytes } = measured.owner === owner ? measured : {}
      return {
        id,
        kind: id === 'personal' ? 'personal' : 'team',
        name,
        folders: count(projects, project => project.cloudFolder?.computerId === id && isOwn(project)),
        usedBytes: numberOf(usedBytes),
        totalBytes: numberOf(totalBytes) ?? (id === 'personal' ? PERSONAL_DISK_BYTES : null),
        setup,
      }
    }
    const own = personal ? [choice('personal', PERSONAL_NAME, personal.setup)] : []
    return { ok: true, computers: [...own, ...(teams ?? []).map(({ id, name }) => choice(id, name))] }
  }

  return { cloudFolderAccount, cloudFolderTarget, cloudFolderComputers, recordSpace }
}

/** `personal`, or `team:` and a business's id; empty if the value names no computer. */
export const cloudComputerId = (value: unknown): string =>
  /^(personal|team:[\w.:-]{1,128})$/.exec(trimmedTextOf(value))?.[0] ?? ''

function teamRows(picker: unknown) {
  return (businessRows(picker) ?? [])
    .filter(row => row.id && row.workspace_id && ['operator', 'admin', 'owner'].includes(textOf(row.role)))
    .filter(row => !['', 'not_provisioned', 'terminated'].includes(textOf(row.computer_status)))
    .map(row => ({
      id: `team:${row.id}`,
      name: textOf(row.name) || 'Team computer',
      binding: { businessId: String(row.id), workspaceId: String(row.workspace_id) },
    }))
}

function personalTarget(signedIn: CloudFolderAccount): ComputerTarget {
  const api = apiBelow(PERSONAL, signedIn)
  return {
    ok: true,
    name: PERSONAL_NAME,
    binding: { businessId: 'personal', workspaceId: signedIn.account.userId || 'me' },
    // This computer commits every file that is written to it, and ours are only temporary.
    api: (method, suffix, { body, timeoutMs } = {}) =>
      api(method, suffix, { timeoutMs, body: method === 'PUT' ? { ...body, auto_commit: false } : body }),
    wake: () => wakePersonal(api),
  }
}

const apiBelow =
  (base: string, { call }: CloudFolderAccount): WorkspaceApi =>
  (method, suffix, { body, timeoutMs = 60_000 } = {}) =>
    call(base + suffix, { method, body, timeoutMs, maxBytes: Number.POSITIVE_INFINITY })

/** Creates the computer if the person has none yet. */
async function wakePersonal(api: WorkspaceApi): Promise<boolean> {
  const deadline = Date.now() + WAKE_LIMIT_MS
  const create = () =>
    api('POST', '/user/enable', { body: {}, timeoutMs: 120_000 }).then(
      () => true,
      () => false,
    )
  for (let isCreated = false; ; await pause(WAKE_POLL_MS)) {
    try {
      if (recordOf(await api('POST', '/user/wake', { timeoutMs: 70_000 })).status === 'running') return true
    } catch (error) {
      const status = statusOfError(error)
      if (status === 404 && !isCreated && (await create())) isCreated = true
      // After any other failure, it is still starting.
      else if ([401, 403, 404].includes(status)) return false
    }
    if (Date.now() > deadline) return false
  }
}
