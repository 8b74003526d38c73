/** A mission's run. While it goes the fence names it, so a document that is opened again takes it up. */
import { messageOf } from '../../../../../lib/base/errors'
import { trimmedTextOf } from '../../../../../lib/base/json/fields'
import { followRun, isGoing } from '../../../../../lib/docs/blocks/missionRun'
import type { Surface } from '../../surface'
import { blockConfig } from '../blockConfig'
import { isBusy, rewriteBlock, showBusy, showInBlock } from '../blockDisplay'
import { documentContextAround } from '../generate'

/** Runs that a surface has seen end. Undo brings their running fence back, which mustn't be followed again. */
const endedRuns = new WeakMap<Surface, Set<string>>()

export async function runMission(block: HTMLElement, surface: Surface): Promise<void> {
  if (isBusy(block)) return
  const { bridge, projectPath, documentPath } = surface.host
  const prompt = trimmedTextOf(blockConfig(block).prompt)
  showInBlock(block, surface, 'error', '')
  showBusy(block, true)
  try {
    if (!prompt) throw new Error('Type a mission first.')
    const context = documentContextAround(surface.root, block)
    const {
      ok,
      error,
      runId,
      receiptPath = '',
    } = await bridge.runMissionBlock({ prompt, context, projectPath, documentPath })
    if (!ok || !runId) throw new Error(error || 'The mission did not start.')
    if (!block.isConnected) return
    const { output, error: _earlier, verifier, budget, durationMs, ...lasting } = blockConfig(block)
    rewriteBlock(block, surface, { ...lasting, status: 'queued', runId, receiptPath })
    await follow(block, surface, runId)
  } catch (error) {
    showInBlock(block, surface, 'error', messageOf(error))
  } finally {
    showBusy(block, false)
  }
}

export function resumeMissionBlock(block: HTMLElement, surface: Surface): void {
  const config = blockConfig(block)
  const runId = trimmedTextOf(config.runId)
  if (!isGoing(config.status) || isBusy(block) || block.dataset.mdMissionResumed) return
  if (endedRuns.get(surface)?.has(runKey(block))) return
  block.dataset.mdMissionResumed = '1'
  void follow(block, surface, runId)
}

async function follow(block: HTMLElement, surface: Surface, runId: string): Promise<void> {
  const { bridge, projectPath, documentPath } = surface.host
  showBusy(block, true)
  const ending = await followRun(runId, {
    readStatus: () => bridge.getMissionBlockStatus({ runId, projectPath, documentPath }),
    isWanted: () => block.isConnected,
    showStage: stage => showInBlock(block, surface, 'status', stage),
  })
  showBusy(block, false)
  if (!ending || !block.isConnected) return
  endedRuns.set(surface, (endedRuns.get(surface) ?? new Set<string>()).add(runKey(block)))
  rewriteBlock(block, surface, { ...blockConfig(block), runId, ...ending })
}

const runKey = (block: HTMLElement) => trimmedTextOf(blockConfig(block).runId) || block.dataset.mdBlockRaw!
