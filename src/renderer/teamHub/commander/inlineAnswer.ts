/** The Commander's answer to talk: one short turn that belongs to no chat. If it fails, the triage's words stay. */
import type { Bridge } from '../../../../bridge/page'
import { STOPPED_BY_USER } from '../../../lib/chat/sharedTexts'
import {
  buildTeamCommanderInlinePrompt,
  buildTeamCommandSnapshot,
  isOrderAfterAll,
} from '../../../lib/teamHub/commander/context/inlinePrompt'
import { formatTeamCommanderTranscriptForPrompt } from '../../../lib/teamHub/commander/context/transcript'
import type { OperatingCommandTriage } from '../../../lib/teamHub/commander/operating/triage'
import { withoutRawIds } from '../../../lib/teamHub/commander/text'
import { createChatStreams } from '../../chat/model/turns/chatStreams'
import { hasPlanMode, startLane } from '../../chat/model/turns/lanes'
import type { Engines } from '../../engines'
import type { CommanderLog, CommanderProject } from './commanderLog'
import { engineForWork } from './workEngine'

/** Nobody can stop this turn, so it must end by itself. */
const PATIENCE_MS = 90_000
/** Each page has its own chat: windows can't share one, and old turns may still run. */
const THIS_PAGE = crypto.randomUUID()
const NO_ENGINE = 'To talk it through I need an engine. Add one in Settings, under Computer.'

export interface InlineAnswerNeeds {
  bridge: Bridge
  engines: Pick<Engines, 'state' | 'checkReadiness'>
  log: CommanderLog
}

/** Undefined for a line that orders work. */
export async function askCommanderInline(
  { bridge, engines, log }: InlineAnswerNeeds,
  text: string,
  triage: Pick<OperatingCommandTriage, 'reason' | 'assistant'>,
  { id, name, path = '' }: CommanderProject,
): Promise<string | undefined> {
  const { targetBackend: backend } = await engineForWork(engines)
  const { readiness, defaults } = engines.state.getState()
  if (backend === 'codex' && readiness?.codex?.status === 'missing')
    return `${triage.assistant}\n${NO_ENGINE}`

  const streams = createChatStreams(bridge)
  let answer = ''
  let failure: string | undefined
  let limit: ReturnType<typeof setTimeout> | undefined
  try {
    const said = log.messagesOf(id)
    const line = said.findLast(({ role, text: words }) => role === 'user' && words === text)
    const message = buildTeamCommanderInlinePrompt({
      projectName: name,
      triageReason: triage.reason,
      transcript: formatTeamCommanderTranscriptForPrompt(
        id,
        said.filter(message => message !== line),
      ),
      commandSnapshot: buildTeamCommandSnapshot({
        ...(await readProject(bridge, path)),
        supervisor: log.supervisorOf(id),
      }),
      text,
    })
    await startLane(streams, {
      projectId: id,
      threadId: `team_commander_${id}_${THIS_PAGE}`,
      engine: { ...defaults, backend, codexReasoningEffort: 'low', codexSpeedMode: 'fast' },
      message,
      request: text,
      userMessage: text,
      cwd: path,
      planMode: hasPlanMode(backend),
      history: [],
      attachments: [],
      onStart(requestId) {
        limit = setTimeout(() => {
          bridge.abortChat(requestId, 'system')
          streams.endStreamIfStuck(requestId)
        }, PATIENCE_MS)
      },
      onEvent(event) {
        if (event.type === 'text_delta') answer += event.content
        else if (event.type === undefined && 'chunk' in event) answer += event.chunk
        else if (event.type !== 'result') return
        else if (event.is_error || event.result?.endsWith(STOPPED_BY_USER)) failure = event.result ?? ''
        else answer ||= event.result ?? ''
      },
    })
    if (failure !== undefined) throw new Error(failure)
    return isOrderAfterAll(answer) ? undefined : withoutRawIds(answer.trim()) || triage.assistant
  } catch (error) {
    console.warn('[tarquen team commander inline chat]', error)
    return triage.assistant
  } finally {
    clearTimeout(limit)
  }
}

/** Leaves out what can't be read. */
async function readProject(bridge: Bridge, path: string) {
  const [read, inbox, companyShape] = await Promise.all([
    bridge.readTaskProjection(path).catch(() => undefined),
    bridge.listReviewInboxItems(path, 'needs-human').catch(() => undefined),
    bridge.getCompanyShapeStatus(path).catch(() => undefined),
  ])
  return { tasks: read && !read.error ? (read.projection?.tasks ?? []) : undefined, inbox, companyShape }
}
