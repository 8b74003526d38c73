/**
 * Syncs folders of this computer with their copies on one cloud computer. It never overwrites an edit that it hasn't
 * seen, and keeps everything that it replaces or removes.
 */
import { randomBytes } from 'node:crypto'
import { realpath } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { CloudFolderSyncResult } from '../../../types'
import { isRetryableSseTransportError } from '../../backend/transportError'
import { refuse } from '../../base/answers'
import { createKeyedQueue } from '../../base/async/keyedQueue'
import { codeOf, messageOf } from '../../base/errors'
import { pathIsUnder } from '../../base/files/pathIsUnder'
import type { AgentPathEnv } from '../../base/process/agentPathEnv'
import { createGit } from '../../base/process/git'
import type { RunProcessCapture } from '../../base/process/runProcessCapture'
import { type Binding, type FolderPair, stateFor } from './folderState'
import { cleanRemoteDir, isTeamRecord } from './names'
import { comparable, planSync } from './plan'
import { reconcile } from './reconcile'
import { CloudCommandError, createWorkspace, type WorkspaceApi } from './remote/workspace'
import { claimsOn, ownRemoteDir } from './remoteDirs'
import { type CommandOptions, runHere, runThere } from './runCommand'
import { scanLocal } from './scanLocal'
import type { Progress } from './syncRun'

/** What the engine needs of this computer. */
export interface LocalNeeds {
  home: string
  agentPathEnv: AgentPathEnv
  runProcessCapture: RunProcessCapture
}

export interface CloudFolderNeeds {
  local: LocalNeeds
  api: WorkspaceApi
  /** Returns false if the cloud computer can't be started. */
  wake?: () => Promise<boolean>
  stateRoot?: string
  /** The most space for replaced files on each side. */
  historyLimitBytes?: number
  onProgress?: (progress: Progress) => void
}

export interface SyncTarget {
  root: string
  binding: Binding
  /** By default `projects/` and the folder's name. */
  remoteDir?: string
  allowManyDeletes?: boolean
}

const HOME_FOLDERS = ['Documents', 'Desktop', 'Downloads', 'Library']

export function createCloudFolder({
  local: { home, agentPathEnv, runProcessCapture },
  api,
  wake = async () => true,
  stateRoot = join(home, '.nuvro/cloud-folders'),
  historyLimitBytes = 512 * 2 ** 20,
  onProgress,
}: CloudFolderNeeds) {
  const workspace = createWorkspace(api)
  const git = createGit(agentPathEnv)
  const inTurn = createKeyedQueue()
  const readied = new Set<string>()

  /** Throws only if the folder doesn't exist. */
  async function sync(target: SyncTarget): Promise<CloudFolderSyncResult> {
    const pair = await pairOf(target)
    if (!pair.remoteDir) return refuse('That cloud folder name will not work.')
    if (await isWholeHome(pair.root))
      return refuse('Pick a project folder, not a whole home or system folder.')
    return inTurn(pair.root, () => syncOnce(pair, target.allowManyDeletes).catch(failed))
  }

  async function syncOnce(pair: FolderPair, allowManyDeletes?: boolean) {
    await ensureHelper(pair.binding)
    const { root, remoteDir } = pair
    const transferId = randomBytes(16).toString('hex')
    const state = stateFor(stateRoot, pair)
    try {
      const run = { root, remoteDir, transferId, historyLimitBytes, state, workspace, git, tar, report }
      return await reconcile(run, allowManyDeletes)
    } finally {
      // If this fails, the temporary files only take space.
      await workspace.helper('finish', [transferId]).catch(() => {})
    }
  }

  async function ensureHelper({ businessId, workspaceId }: Binding) {
    const key = `${businessId}|${workspaceId}`
    if (readied.has(key)) return
    report({ step: 'waking' })
    if (!(await wake())) throw new Error('The cloud computer did not start. Try again.')
    report({ step: 'awake' })
    await workspace.installHelper()
    readied.add(key)
  }

  /** Whether there are local edits that the cloud hasn't got, without asking it. True in doubt. */
  async function hasLocalChanges(target: SyncTarget): Promise<boolean> {
    try {
      const pair = await pairOf(target)
      const state = stateFor(stateRoot, pair)
      const base = await state.readBase()
      if (!base) return true
      const here = await scanLocal(pair.root, await state.readCache(), git)
      const { push, deleteRemote } = planSync(comparable(base, here, { files: base, leftOut: [] }))
      return [...push, ...deleteRemote].some(path => !isTeamRecord(path))
    } catch {
      return true
    }
  }

  /** Chooses the folder's name on the cloud computer, and reserves it. Only one call at a time may do so. */
  async function claimRemoteDir({ root, binding, remoteDir }: SyncTarget, otherRoots: readonly string[]) {
    const real = await realpath(root)
    const claims = await claimsOn(stateRoot, binding, otherRoots)
    const own = ownRemoteDir(real, claims, remoteDir)
    if (own) await stateFor(stateRoot, { root: real, binding, remoteDir: own }).claim()
    return own
  }

  /** The result of the folder's last sync; null if there was none. */
  const status = (target: SyncTarget) =>
    pairOf(target).then(
      pair => stateFor(stateRoot, pair).readStatus(),
      () => null,
    )

  /** Runs a command in the folder on either side, never during a sync. */
  async function runCommand(request: SyncTarget & CommandOptions & { where?: 'cloud' | 'local' }) {
    const { where = 'cloud' } = request
    const before = await sync(request)
    if (!before.ok)
      return {
        ...refuse(before.error ?? 'The two sides do not match yet, so nothing was run.'),
        sync: before,
      }
    const pair = await pairOf(request)
    const outcome =
      where === 'local'
        ? await runHere(pair.root, agentPathEnv(), request)
        : await runThere(workspace, stateFor(stateRoot, pair).folderId, pair.remoteDir, request)
    if (typeof outcome !== 'number') return { ...outcome, sync: before }
    const after = await sync(request)
    return { ok: outcome === 0 && after.ok, exitCode: outcome, where, sync: after }
  }

  return { sync, hasLocalChanges, claimRemoteDir, status, runCommand }

  async function isWholeHome(root: string): Promise<boolean> {
    const realHome = await realpath(home).catch(() => home)
    return pathIsUnder(realHome, root) || HOME_FOLDERS.some(name => root === join(realHome, name))
  }

  async function tar(args: string[]) {
    // Otherwise, a Mac adds a metadata entry for every file.
    const env = { ...agentPathEnv(), COPYFILE_DISABLE: '1' }
    const { ok, stderr, error } = await runProcessCapture('tar', args, { env, timeoutMs: 600_000 })
    if (!ok) throw new Error(`tar failed: ${(stderr || error).slice(0, 300)}`)
  }

  function report(progress: Progress) {
    try {
      onProgress?.(progress)
    } catch {
      // A failing listener must not stop the sync.
    }
  }
}

async function pairOf({ root, binding, remoteDir }: SyncTarget): Promise<FolderPair> {
  const real = await realpath(root)
  return { root: real, binding, remoteDir: cleanRemoteDir(remoteDir || `projects/${basename(real)}`) }
}

const failed = (error: unknown): CloudFolderSyncResult => ({
  ...refuse(reasonOf(error)),
  ...(error instanceof CloudCommandError && error.needsConfirm && { needsConfirm: error.needsConfirm }),
})

function reasonOf(error: unknown): string {
  if (codeOf(error) === 'ENOSPC')
    return 'The disk of this computer is full. Free some space, then sync again.'
  const isCutOff = codeOf(error) === 'ECONNREFUSED' || isRetryableSseTransportError(error)
  return isCutOff
    ? 'The connection to the cloud computer was lost. The next sync does what is left.'
    : messageOf(error, 'The sync did not finish.').slice(0, 400)
}
