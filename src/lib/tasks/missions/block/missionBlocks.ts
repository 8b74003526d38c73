/**
 * A mission block is a short run, started from a document, that reads the project and answers a plan. A project has one
 * at a time. The document has to ask for its receipt.
 */
import { resolve } from 'node:path'
import type { MissionBlockResult, Project } from '../../../../types'
import { messageOf } from '../../../base/errors'
import { pathIsUnder } from '../../../base/files/pathIsUnder'
import { type Fields, recordOf, textOf, trimmedTextOf } from '../../../base/json/fields'
import type { Git } from '../../../base/process/git'
import { readJsonStrict, writeJsonAtomic } from '../../../projects/ownFiles'
import { newMissionRunId } from '../runId'
import { createPlanner, type PlannerNeeds } from './planner'
import {
  type MissionBlockReceipt,
  missionBlockReceiptPath,
  queuedReceipt,
  type ReceiptPatch,
  stopped,
} from './receipt'
import { runMissionBlockOnce } from './runBlock'

export interface MissionBlocksNeeds extends PlannerNeeds {
  runGit: Git['runGit']
  safeProjectPathAsync: (path: unknown) => Promise<string | null>
  readProjectsAsync: () => Promise<Project[]>
  now?: () => number
}

export type MissionBlocks = ReturnType<typeof createMissionBlocks>

export const blockRefusal = (error: string): MissionBlockResult => ({ ok: false, status: 'error', error })

export function createMissionBlocks(needs: MissionBlocksNeeds) {
  const { env, askClaude, runGit, safeProjectPathAsync, readProjectsAsync } = needs
  const { now = Date.now } = needs
  const planner = createPlanner({ env, askClaude })
  /** The current receipt of each project's run. */
  const running = new Map<string, MissionBlockReceipt>()
  const isoNow = () => new Date(now()).toISOString()

  async function start(asked: Fields): Promise<MissionBlockResult> {
    const prompt = textOf(asked.prompt).slice(0, 8000).trim()
    if (!prompt) return blockRefusal('Type a mission first.')
    const root = await resolveMissionBlockProjectRoot(asked)
    if (!root) return blockRefusal('Open this document inside a saved local project first.')
    const other = running.get(root)
    if (other) {
      const { status, runId, receiptPath } = other
      const busy = blockRefusal('A mission is already running for this project.')
      return { ...busy, status, code: 'already_running', runId, receiptPath }
    }

    const runId = newMissionRunId(now(), 8)
    const documentPath = textOf(asked.documentPath).slice(0, 4000) || null
    const receipt = queuedReceipt({ runId, projectPath: root, documentPath, prompt }, isoNow())
    const { receiptPath } = receipt
    running.set(root, receipt)
    try {
      await writeJsonAtomic(receiptPath, receipt)
    } catch (error) {
      running.delete(root)
      return blockRefusal(messageOf(error, 'Mission receipt could not be created.'))
    }
    void runToItsEnd(receipt, textOf(asked.context).slice(0, 12_000).trim())
    return { ok: true, status: 'queued', stage: 'Queued', runId, receiptPath }
  }

  async function runToItsEnd(receipt: MissionBlockReceipt, context: string): Promise<void> {
    const { projectPath: root, prompt, receiptPath } = receipt
    const report = (patch: ReceiptPatch) =>
      writeJsonAtomic(receiptPath, Object.assign(receipt, patch, { updatedAt: isoNow() }))
    await runMissionBlockOnce({ runGit, planner, now }, { root, prompt, context, report })
      .then(report)
      .catch(error => report({ ...stopped(messageOf(error)), finishedAt: isoNow() }))
      // If nothing can be written, the document gives up on the unchanged receipt.
      .catch(() => {})
    running.delete(root)
  }

  async function readStatus(asked: Fields): Promise<MissionBlockResult> {
    const root = await resolveMissionBlockProjectRoot(asked)
    if (!root) return blockRefusal('Mission project is unavailable.')
    const runId = trimmedTextOf(asked.runId)
    if (!/^[\w.-]{1,120}$/.test(runId)) return blockRefusal('Invalid mission run.')
    const read = await readJsonStrict(missionBlockReceiptPath(root, runId))
    const stored = recordOf(read.ok && read.json) as Partial<MissionBlockReceipt>
    if (stored.runId === runId && resolve(textOf(stored.projectPath)) === root)
      return stored as MissionBlockReceipt
    const active = running.get(root)
    return active?.runId === runId ? { ...active, ok: true } : blockRefusal('Mission receipt not found.')
  }

  async function resolveMissionBlockProjectRoot({ projectPath, documentPath }: Fields) {
    return (
      (await safeProjectPathAsync(projectPath)) ??
      (await innermostProjectOf(trimmedTextOf(documentPath))) ??
      (await safeProjectPathAsync(env.TARQUEN_CWD))
    )
  }

  async function innermostProjectOf(file: string): Promise<string | undefined> {
    if (!file) return
    return (await readProjectsAsync())
      .flatMap(({ kind, path }) => (kind !== 'cloud' && path ? resolve(path) : []))
      .filter(folder => pathIsUnder(resolve(file), folder))
      .sort((one, other) => other.length - one.length)[0]
  }

  return { start, readStatus }
}
