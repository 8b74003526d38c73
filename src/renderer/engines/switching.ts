/** Changes the engine of a chat, and the engine or the model of a teammate. */
import type { Bridge } from '../../../bridge/page'
import type { EngineModels } from '../../lib/chat/engineModels'
import { memberDeskThreadId } from '../../lib/members/deskKey'
import type { Backend, Message, Project } from '../../types'
import type { Composing } from '../chat/composer'
import type { Chats } from '../chat/model'
import { newMessageId } from '../chat/model/turns/turn'
import { perWindow } from '../frame'
import { onThisComputer } from '../ui/machine'
import type { OfferedModels } from './catalog/offeredModels'
import type { Engines } from './createEngines'
import { engineDisplayLabel } from './engineNames'
import { isEngineReady } from './enginePickerGroups'
import { readinessEntryOf } from './offeredEngines'

/** The engines on which a teammate's model can be chosen, and whose models those are. */
export const MEMBER_MODELS: { readonly [Engine in Backend]?: keyof OfferedModels } = {
  codex: 'codex',
  'claude-acp': 'claude',
  devin: 'devin',
  antigravity: 'antigravity',
  cursor: 'cursor',
}

export interface EngineSwitchingNeeds {
  bridge: Pick<Bridge, 'prewarmLocalClaude' | 'listCursorNuvroSkills' | 'getHomePlayerStatus'>
  chats: Pick<Chats, 'state' | 'loadThreadIntoWindow' | 'readThread' | 'saveEngineChoice'>
  engines: Pick<Engines, 'state' | 'setDefaults' | 'refreshReadiness'>
  picks: Composing['picks']
  /** Where the person is. */
  active: () => { project: Project | undefined; threadId: string }
  alert: (message: string) => void
}

export const engineSwitchingOf = perWindow(({ bridge, chats, engines, composing, navigation, projects }) =>
  createEngineSwitching({
    bridge,
    chats,
    engines,
    picks: composing.picks,
    active() {
      const { projectId, threadId } = navigation.state.getState().place
      return { project: projects.find(projectId), threadId }
    },
    alert: message => window.alert(message),
  }),
)

export function createEngineSwitching({
  bridge,
  chats,
  engines,
  picks,
  active,
  alert,
}: EngineSwitchingNeeds) {
  const readinessOf = (engine: Backend) => readinessEntryOf(engine, engines.state.getState().readiness)

  /** False when the engine is known not to run here; the chat then says why. */
  function selectThreadEngine(
    engine: Backend,
    { updateDefault = true, threadId = active().threadId } = {},
  ): boolean {
    const { project } = active()
    const present = picks.getState()[threadId]?.backend ?? chats.state.getState().backendByThread[threadId]
    if (engine === (present ?? engines.state.getState().defaults.backend)) return true

    const entry = readinessOf(engine)
    if (entry && 'status' in entry && entry.status === 'unknown') void engines.refreshReadiness()
    else if (entry && !isEngineReady(entry)) {
      const message = notReadyMessage(engine, entry.detail)
      if (project && threadId) void tellInChat(project.id, threadId, message)
      else alert(message)
      return false
    }

    if (updateDefault) engines.setDefaults({ backend: engine })
    if (threadId) void moveThread(project?.id, threadId, engine)
    prepareEngine(engine, threadId, project?.path)
    return true
  }

  /** It only saves time: the first message starts Claude otherwise, or gathers the skills that Cursor is told of. */
  function prepareEngine(engine: Backend, threadId: string, cwd: string | undefined): void {
    if (engine === 'claude')
      bridge.prewarmLocalClaude({ threadId: threadId || undefined, cwd }).catch(() => {})
    if (engine === 'cursor') bridge.listCursorNuvroSkills(cwd).catch(() => {})
  }

  /** The choice holds at once. Where it can't be saved now, as during a reply, the next message takes it along. */
  async function moveThread(
    projectId: string | undefined,
    threadId: string,
    backend: Backend,
  ): Promise<void> {
    picks.setState(known => ({ [threadId]: { ...known[threadId], backend } }))
    const isSaved = projectId && (await chats.saveEngineChoice(projectId, threadId, { backend }))
    if (isSaved && picks.getState()[threadId]?.backend === backend) dropPick(threadId, 'backend')
  }

  function dropPick(threadId: string, field: 'backend' | keyof EngineModels): void {
    const { [field]: _, ...others } = picks.getState()[threadId] ?? {}
    picks.setState({ [threadId]: others })
  }

  async function tellInChat(projectId: string, threadId: string, text: string): Promise<void> {
    if (!(await chats.loadThreadIntoWindow(projectId, threadId))) return alert(text)
    const message: Message = { id: newMessageId(), role: 'assistant', text, createdAt: Date.now() }
    chats.state.setState(({ messagesByThread }) => ({
      messagesByThread: { ...messagesByThread, [threadId]: [...(messagesByThread[threadId] ?? []), message] },
    }))
  }

  /** Settles when it is saved, and rejects with a sentence for the person. */
  async function setMemberEngine(teamMember: string, backend: Backend): Promise<void> {
    const { projectId, threadId, deskKey } = deskOf(teamMember)
    if (backend === 'home' && (await bridge.getHomePlayerStatus().catch(() => undefined))?.state !== 'ready')
      throw new Error('Set up the Olni model on this Mac first.')
    const entry = readinessOf(backend)
    if (entry && !isEngineReady(entry))
      throw new Error('That engine needs setup. Choose another engine or finish setup in Settings.')
    refuseWhileAnswering(threadId, 'engines')

    if (!(await chats.saveEngineChoice(projectId, threadId, { backend }, { teamMember, deskKey })))
      throw new Error('The engine choice could not be saved. Try again.')
    dropPick(threadId, 'backend')
  }

  /** Settles when it is saved, and rejects with a sentence for the person. */
  async function setMemberModel(teamMember: string, modelId: string): Promise<void> {
    const { projectId, threadId, row } = deskOf(teamMember)
    const notSaved = new Error('The model choice could not be saved. Try again.')
    refuseWhileAnswering(threadId, 'models')

    const backendOf = () => chats.state.getState().backendByThread[threadId]
    const shown = backendOf() ?? row?.backend
    const isThere = await chats.readThread(projectId, threadId).catch(() => Promise.reject(notSaved))
    const engine = shown ?? backendOf()
    const provider = engine && MEMBER_MODELS[engine]
    if (!provider || !engines.state.getState().models[provider].some(({ id }) => id === modelId))
      throw new Error('Choose a supported model for this provider.')
    if (!isThere || backendOf() !== engine)
      throw new Error('The engine changed while loading. Choose the model again.')

    const field = `${provider}Model` as const
    if (!(await chats.saveEngineChoice(projectId, threadId, { [field]: modelId }))) throw notSaved
    dropPick(threadId, field)
  }

  function deskOf(teamMember: string) {
    const projectId = active().project?.id
    if (!projectId) throw new Error('Choose a project first.')
    const deskKey = memberDeskThreadId(projectId, teamMember)
    const rows = chats.state.getState().threadsByProject[projectId]
    const row = rows?.find(({ id, nuvroContext }) => id === deskKey || nuvroContext?.deskKey === deskKey)
    return { projectId, deskKey, row, threadId: row?.id ?? deskKey }
  }

  function refuseWhileAnswering(threadId: string, what: 'engines' | 'models'): void {
    if (chats.state.getState().runningThreads.has(threadId))
      throw new Error(`Wait for the current reply to finish before changing ${what}.`)
  }

  return { selectThreadEngine, setMemberEngine, setMemberModel }
}

function notReadyMessage(engine: Backend, detail: string): string {
  const reason = onThisComputer(detail).replace(/\.$/, '') || 'missing local CLI'
  return `${engineDisplayLabel(engine)} is not ready on this machine: ${reason}. Use Nuvro 2 Pro or finish local setup in Settings.`
}
