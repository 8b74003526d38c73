/**
 * The computer of a project's desktop orb, and all that the orb does in the cloud. Every action belongs to one account
 * and one selection, and stops when either changes. An approval is saved before it is sent, and sent once.
 */
import type {
  OrbCloudAnswers,
  OrbCloudJob,
  OrbCloudWorkspace,
  OrbComputerSetting,
  OrbHandoff,
} from '../../../types'
import { createKeyedQueue } from '../../base/async/keyedQueue'
import { type Fields, hasText, recordOf, textOf, trimmedTextOf } from '../../base/json/fields'
import { isUuid } from '../../base/text/identifiers'
import { isFinished } from '../desktop/orbJobs'
import { missionBody, readMission, sendMission } from './cloudMission'
import { findRoutableMember, readCloudContext } from './cloudTeam'
import { thinkInCloud } from './cloudThinking'
import type { OrbAccount, OrbBackend } from './orbBackend'
import type { SettingFiles } from './settingFile'

export interface DesktopOrbCloudNeeds {
  cloud: OrbBackend
  files: SettingFiles
  projects(): Promise<{ id: string }[]>
}

interface Scope {
  account: OrbAccount
  key: string
  setting: OrbComputerSetting
  workspaces: OrbCloudWorkspace[]
}

/** One request of a window. */
interface Action {
  payload: Fields
  /** Reads the scope again, for the account that started the action. */
  rescope(fresh?: boolean): Promise<Scope>
  /** False after another selection, or once the orb was closed. */
  isNewest(): boolean
}

interface CloudAction extends Action {
  workspace: OrbCloudWorkspace
  /** The window is open, and its choices haven't changed. */
  isLive(): Promise<boolean>
}

const ACCOUNT_CHANGED = 'Your account changed. Reopen Orb.'

export type DesktopOrbCloud = ReturnType<typeof createDesktopOrbCloud>

export function createDesktopOrbCloud({ cloud, files, projects }: DesktopOrbCloudNeeds) {
  const epochs = new Map<unknown, number>()
  const queue = createKeyedQueue()
  const inWriteChain = <Value>(work: () => Promise<Value>) => queue('all projects', work)
  return { invoke }

  /** Rejects with a sentence for the person. */
  async function invoke(
    payload: Fields,
    isAlive: () => boolean,
  ): Promise<OrbCloudAnswers[keyof OrbCloudAnswers]> {
    const { action: name, projectId } = payload
    // Counted before any wait, as the order of arrival decides which selection is the newest.
    if (name === 'select' || name === 'invalidate') epochs.set(projectId, (epochs.get(projectId) ?? 0) + 1)
    if (name === 'invalidate') return {}
    const epoch = epochs.get(projectId)

    const first = await scope(projectId, payload.accountId, name === 'select' || name === 'approve')
    const { account } = first
    const action: Action = {
      payload,
      rescope: fresh => scope(projectId, account.userId, fresh),
      isNewest: () => epochs.get(projectId) === epoch,
    }
    if (name === 'load') return selectionOf(first)
    if (name === 'select') return inWriteChain(() => select(action))
    if (name === 'poll') return inWriteChain(() => poll(action))

    if (first.setting.target !== 'cloud') throw new Error('Cloud is not the selected computer.')
    const workspace = selected(first)
    if (!isSame(workspace, payload.workspace)) throw new Error('The selected workspace changed. Try again.')
    async function isLive(): Promise<boolean> {
      const now = await action.rescope()
      const isUnchanged = now.key === first.key && isSelected(now, workspace)
      return isUnchanged && isAlive() && action.isNewest()
    }
    async function assertLive(): Promise<void> {
      if (!(await isLive())) throw new Error('Computer or account changed.')
    }
    const request = cloud.requestAs(account)

    switch (name) {
      case 'context': {
        const context = await readCloudContext(request, workspace)
        await assertLive()
        return context
      }
      case 'think': {
        const turn = (body: Fields) => cloud.turn(account, body)
        return { text: await thinkInCloud(payload.message, { workspace, request, turn, assertLive }) }
      }
      case 'approve':
        return { job: await inWriteChain(() => approve({ ...action, workspace, isLive })) }
      default:
        throw new Error('Unknown Orb action.')
    }
  }

  async function scope(projectId: unknown, expectedUser: unknown, fresh = false): Promise<Scope> {
    const account = await cloud.account(fresh)
    if (!account.userId) throw new Error('Sign in to choose a cloud computer.')
    if (expectedUser && expectedUser !== account.userId) throw new Error(ACCOUNT_CHANGED)
    if (!(await projects()).some(({ id }) => id === projectId))
      throw new Error('Open a registered project first.')
    const workspaces = await cloud.workspaces(account, fresh)
    const key = JSON.stringify([account.backendUrl, account.userId, projectId])
    const setting = await files.read(key)
    await sameAccount(account)
    return { account, key, setting, workspaces }
  }

  async function sameAccount({ userId, backendUrl }: OrbAccount): Promise<void> {
    const now = await cloud.account()
    if (now.userId !== userId || now.backendUrl !== backendUrl) throw new Error(ACCOUNT_CHANGED)
  }

  async function select({ payload, rescope, isNewest }: Action) {
    const now = await rescope(true)
    async function assertNewest(): Promise<void> {
      await sameAccount(now.account)
      if (!isNewest()) throw new Error('A newer computer selection replaced this one.')
    }
    await assertNewest()
    const { target } = payload
    if (target !== 'this-mac' && target !== 'cloud') throw new Error('Choose This Mac or Cloud.')
    const workspace = target === 'cloud' ? selected(now, payload.workspace ?? {}) : now.setting.workspace
    const setting: OrbComputerSetting = { ...now.setting, target, workspace }
    await files.write(now.key, setting)
    await assertNewest()
    return selectionOf({ ...now, setting })
  }

  async function poll({ rescope }: Action) {
    const { account, key, setting, workspaces } = await rescope()
    for (const job of setting.jobs)
      if (!isFinished(job) && workspaces.some(workspace => isSame(workspace, job.workspace)))
        Object.assign(job, await readMission(cloud.requestAs(account), job))
    await sameAccount(account)
    await files.write(key, setting)
    await sameAccount(account)
    return { jobs: setting.jobs }
  }

  /** Once the job is saved, failures are reported in it, so the window always learns whether anything was sent. */
  async function approve({ payload, rescope, isLive, workspace: asked }: CloudAction): Promise<OrbCloudJob> {
    const now = await rescope(true)
    const { account, setting } = now
    const workspace = selected(now)
    if (!isSelected(now, asked)) throw new Error('Computer changed; nothing started.')
    const { result: expectedResult, ...handoff } = handoffOf(payload.handoff)
    const request = cloud.requestAs(account)
    const member = await findRoutableMember(request, workspace, handoff.member)
    await sameAccount(account)
    if (!member) throw new Error('That member is missing or ambiguous. Nothing started.')
    const proposalId = trimmedTextOf(payload.proposalId)
    if (!isUuid(proposalId)) throw new Error('Proposal identity missing.')

    const key = `orb:desktop:${proposalId}`
    const known = setting.jobs.find(job => job.key === key)
    if (known) return known
    const startedAt = Date.now()
    const job: OrbCloudJob = {
      ...handoff,
      id: key,
      key,
      projectPath: textOf(payload.projectPath),
      expectedResult,
      executor: 'cloud',
      cloudComputerName: workspace.name,
      workspace,
      accountId: account.userId,
      agentId: member.agentId,
      state: 'queued',
      evidence: ['Submission saved. Checking cloud acknowledgement.'],
      startedAt,
      updatedAt: startedAt,
    }
    async function save(change: Partial<OrbCloudJob> = {}): Promise<OrbCloudJob> {
      await files.write(now.key, { ...setting, jobs: [...setting.jobs, Object.assign(job, change)] })
      return job
    }
    const hasChanged = async () => !(await isLive().catch(() => false))
    const notSent = (why: string) => save({ state: 'failed', evidence: [why] })

    await save()
    if (await hasChanged())
      return notSent('Not sent: computer or account changed before approval was submitted.')
    const body = missionBody(job, member.slug)
    await save({ body })
    if (await hasChanged()) return notSent('Not sent: computer or account changed before submission.')
    await save(await sendMission(request, body))
    await sameAccount(account)
    return job
  }
}

const selectionOf = ({ account, setting, workspaces }: Scope) => ({
  ...setting,
  accountId: account.userId,
  workspaces,
})

/** The workspace as the person's membership currently describes it. */
function selected({ setting, workspaces }: Scope, asked: unknown = setting.workspace): OrbCloudWorkspace {
  const workspace = workspaces.find(authorized => isSame(authorized, asked))
  if (!workspace) throw new Error('Choose an authorized cloud workspace.')
  return workspace
}

const isSelected = ({ setting }: Scope, workspace: OrbCloudWorkspace) =>
  setting.target === 'cloud' && isSame(workspace, setting.workspace)

const isSame = ({ businessId, workspaceId }: OrbCloudWorkspace, other: unknown) =>
  recordOf(other).businessId === businessId && recordOf(other).workspaceId === workspaceId

function handoffOf(value: unknown): OrbHandoff {
  const { member, title, instruction, result } = recordOf(value)
  if (hasText(member) && hasText(title) && hasText(instruction) && hasText(result))
    return { member, title, instruction, result }
  throw new Error('The proposal is incomplete.')
}
