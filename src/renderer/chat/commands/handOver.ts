/** Going on with a turn that didn't finish: in its own chat, or in a new one on another engine. */
import type { GoalProvider } from '../../../types'
import { engineDisplayLabel, isEngineReady } from '../../engines'
import type { Workbench } from '../../frame'
import { onThisComputer } from '../../ui/machine'
import type { RunReceiptAction } from '../model/neighbours'
import { isPlanMode, setPlanMode } from '../model/planMode'
import { sourceOfTurn } from '../model/receiptActions'
import { buildReceiptRecoveryPrompt } from '../prompts/recoveryPrompt'
import { tellInChat } from './tellInChat'

type About = Parameters<RunReceiptAction>[0]

export async function resumeTurn({ chats }: Workbench, about: About): Promise<void> {
  const recovery = recoveryOf('resume', about)
  if (recovery) await chats.send(recovery.request, [], about.projectId, about.threadId, recovery.options)
}

export async function handOverTurn(workbench: Workbench, about: About, backend: GoalProvider): Promise<void> {
  const { chats, engines } = workbench
  const { projectId, threadId } = about
  const recovery = recoveryOf('handoff', about)
  if (!recovery) return
  const label = engineDisplayLabel(backend)
  const lack = await whatEngineLacks(workbench, backend)
  if (lack)
    return tellInChat(chats, about, `${label} is not ready on this machine: ${lack.replace(/\.$/, '')}.`)

  // A room's key would name the room itself, not a new chat.
  const context = chats.state.getState().contextByThread[threadId]
  const engine = { ...engines.state.getState().defaults, backend }
  const newId = chats.newThread(projectId, context && { ...context, deskKey: undefined }, [], { engine })
  setPlanMode(newId, isPlanMode(threadId))
  await chats.send(recovery.request, recovery.attachments, projectId, newId, {
    ...recovery.options,
    threadTitle: `handoff -> ${label}`,
  })
}

function recoveryOf(mode: 'resume' | 'handoff', about: About) {
  const { prompt: request, source, target } = sourceOfTurn(about)
  if (!request) return undefined
  const modelText = buildReceiptRecoveryPrompt(mode, request, about.message.receipt, about.message.text)
  const displayText = `${mode === 'resume' ? 'Resume' : 'Pick up'}: ${source?.text || request}`
  return { request, options: { ...target, modelText, displayText }, attachments: source?.attachments ?? [] }
}

/** Empty when it is ready. */
async function whatEngineLacks({ engines }: Workbench, backend: GoalProvider): Promise<string> {
  const readiness = () => engines.state.getState().readiness?.[backend]
  const known = readiness()
  // A program that doesn't lie in a usual place may still be there.
  if (!known || known.status === 'unknown') {
    const check = engines.refreshReadiness()
    if (!known?.ok) await check
  }
  const entry = readiness()
  return entry && isEngineReady(entry) ? '' : onThisComputer(entry?.detail || 'missing local CLI')
}
