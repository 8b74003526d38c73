/** How each engine is asked. A saved chat may name one that only another version has. */
import type { Attachment, Backend, CatalogEngineId, Message, Project } from '../../../../types'
import { CLOUD_LANES } from '../../../cloudEngine/cloudLanes'
import { cursorLane } from '../../../engines/cursorLane'
import { cloudEngineLabel, engineDisplayLabel } from '../../../engines/engineNames'
import { homeLane } from '../../../homePlayer/homeLane'
import type { EngineDefaults } from '../chatState'
import type { ChatStreams, StreamCallbacks } from './chatStreams'

export interface LaneTurn extends StreamCallbacks {
  projectId: string
  threadId: string
  /** The chat's engine and models, and how the person wants engines to work. */
  engine: EngineDefaults
  /** All that the engine reads; the request comes last. */
  message: string
  /** The request alone: the person's words, or what was made of them. */
  request: string
  /** The person's own words, by which their intent is judged. */
  userMessage: string
  cwd?: string
  openDocPath?: string
  /** The engine may read, and must change nothing. */
  planMode: boolean
  /** The engine's session that this turn goes on with. */
  resume?: string | null
  /** The prompt has only what that session lacks. */
  needsSession?: boolean
  memberSlug?: string
  draftTarget?: string
  project?: Project
  /** The chat before this turn. */
  history: readonly Message[]
  attachments: readonly Attachment[]
}

export type Lane = (streams: ChatStreams, turn: LaneTurn) => Promise<void>

const acp: Lane = (streams, { engine, ...turn }) => {
  const { backend, claudeModel, codexModel, antigravityModel, claudeEffortByModel = {} } = engine
  const models: Partial<Record<Backend, string>> = {
    'claude-acp': claudeModel,
    'codex-acp': codexModel,
    antigravity: antigravityModel,
  }
  const { kind, businessId, workspaceId } = turn.project ?? {}
  const isInCloud = backend === 'claude-acp' && kind === 'cloud' && businessId && workspaceId
  return streams.streamAcpChat({
    ...common(turn),
    cloud: isInCloud ? { businessId, workspaceId } : undefined,
    engineId: backend,
    resume: turn.resume,
    model: models[backend],
    effort: backend === 'claude-acp' && claudeModel ? claudeEffortByModel[claudeModel] : undefined,
  })
}

const LANES: { readonly [Engine in Backend]?: Lane } & Record<CatalogEngineId, Lane> = {
  claude: (streams, { engine, planMode, ...turn }) =>
    streams.streamLocalChat({
      ...common(turn),
      resume: turn.resume,
      model: engine.claudeModel,
      openDocPath: turn.openDocPath,
      ...(planMode && {
        readOnly: true,
        // Claude keeps nothing of such a turn. The chat goes on in the session that it had.
        onEvent: event => turn.onEvent('session_id' in event ? { ...event, session_id: undefined } : event),
      }),
    }),
  codex: (streams, { engine, ...turn }) =>
    streams.streamCodexChat({
      ...common(turn),
      projectId: turn.projectId,
      resume: turn.resume,
      model: engine.codexModel,
      reasoningEffort: engine.codexReasoningEffort,
      speedMode: engine.codexSpeedMode,
    }),
  ...CLOUD_LANES,
  'claude-acp': acp,
  'codex-acp': acp,
  antigravity: acp,
  cursor: cursorLane,
  home: homeLane,
  devin: (streams, { engine, ...turn }) =>
    streams.streamDevinChat({ ...common(turn), resume: turn.resume, model: engine.devinModel }),
  grok: (streams, turn) => streams.streamGrokChat({ ...common(turn), memberSlug: turn.memberSlug }),
  muse: (streams, turn) => streams.streamMuseChat({ ...common(turn), memberSlug: turn.memberSlug }),
  qv: (streams, { resume, planMode, ...turn }) =>
    streams.streamQvChat({ ...common(turn), resumeSessionId: resume ?? undefined, planMode }),
}

/** Only these can be held to reading. */
export const hasPlanMode = (backend: Backend) =>
  backend === 'claude' || backend === 'qv' || Boolean(cloudEngineLabel(backend))

export function startLane(streams: ChatStreams, turn: LaneTurn): Promise<void> {
  const { backend } = turn.engine
  const lane = backend.startsWith('acp-registry:') ? acp : LANES[backend]
  if (!lane) return Promise.reject(new Error("This engine isn't available in this version of Nuvro."))
  if (turn.planMode && !hasPlanMode(backend))
    return Promise.reject(
      new Error(
        `${engineDisplayLabel(backend)} has no plan mode. Pick Nuvro 2, or Claude under More engines, or turn plan mode off.`,
      ),
    )
  return lane(streams, turn)
}

const common = ({
  threadId,
  message,
  userMessage,
  cwd,
  needsSession,
  onEvent,
  onStart,
}: Omit<LaneTurn, 'engine' | 'planMode'>) => ({
  threadId,
  message,
  userMessage,
  cwd,
  ...(needsSession && { needsSession }),
  onEvent,
  onStart,
})
