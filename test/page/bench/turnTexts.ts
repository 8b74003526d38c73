/** Runs in a page: how much an engine reads for each kind of turn, in a project and a teammate's room that are well used. */
import {
  buildTeamCommanderInlinePrompt,
  buildTeamCommandSnapshot,
} from '../../../src/lib/teamHub/commander/context/inlinePrompt'
import type { CommanderMessage } from '../../../src/lib/teamHub/commander/context/transcript'
import { formatTeamCommanderTranscriptForPrompt } from '../../../src/lib/teamHub/commander/context/transcript'
import { buildOperatingCommand } from '../../../src/lib/teamHub/commander/operating/buildCommand'
import { toldBy } from '../../../src/renderer/chat/prompts/sessionMemory'
import { buildTurnPrompt, type PromptFacts } from '../../../src/renderer/chat/prompts/turnPrompt'
import { storyBridge } from '../../../src/renderer/gallery/storyBridge'
import { buildTaskChatPrompt, getItDoneMessage } from '../../../src/renderer/tasks/model/prompts'
import { roomPrompt } from '../../../src/renderer/teamHub/memberRoom/roomPrompt'
import type { Backend } from '../../../src/types'

const text = (length: number) => 'Beans need water. '.repeat(length / 18)
const history = Array.from(
  { length: 100 },
  (_, place): CommanderMessage => ({
    id: `m${place}`,
    role: place % 2 ? 'assistant' : 'user',
    text: text(1800),
    createdAt: place,
  }),
)
const project = { id: 'p', name: 'Garden', path: '/p', kind: 'local', addedAt: 1 } as const
const bridge = storyBridge({
  readCwdNuvro: async () => ({ content: text(8000) }),
  readProjectMemberDesk: async () => ({ content: text(12_000), files: [], logs: [] }),
})
const request = 'Thanks!'
const context = { teamMember: 'ana', compressedBrief: text(3000) }
const taskContext = { taskId: 'a1', projectPath: '/p' }
const policy = {
  driver: 'Codex',
  reviewer: 'Council',
  timebox: '1 hour',
  automation: 'auto',
  autoApprove: false,
} as const

async function turn(backend: Backend, facts: Partial<PromptFacts> = {}) {
  const asked = { request, history: [], project, backend, ...facts }
  const room =
    asked.context &&
    (await roomPrompt(
      { bridge, projects: { find: () => project } },
      { projectId: 'p', threadId: 't', userText: request, ...asked },
      asked,
    ))
  return buildTurnPrompt(bridge, { ...asked, ...room })
}

/** The first message of a session, and the one after it. */
async function firstAndLater(backend: Backend, facts: Partial<PromptFacts> = {}) {
  const first = await turn(backend, facts)
  const session = { id: 's', told: toldBy(first.blocks) }
  return [first.text.length, (await turn(backend, { ...facts, session })).text.length] as const
}

async function measureTurnTexts(): Promise<Record<string, number>> {
  const [claude, claudeLater] = await firstAndLater('claude')
  const [codex, codexLater] = await firstAndLater('codex')
  const [room, roomLater] = await firstAndLater('claude', { context, history })
  const lengthOf = async (backend: Backend, facts?: Partial<PromptFacts>) =>
    (await turn(backend, facts)).text.length
  const command = buildOperatingCommand('Water the beans', { projectId: 'p' })
  const task = {
    id: 'a1',
    title: 'Water the beans',
    status: 'open',
    messages: [],
    events: [],
    current_version: 1,
  }
  const item = { key: '', lane: 'capture', project, task } as const
  const order = buildTaskChatPrompt(item, getItDoneMessage('ana'), policy, { isToBeDone: true })
  const talk = buildTeamCommanderInlinePrompt({
    projectName: 'Garden',
    triageReason: 'flow_talk',
    transcript: formatTeamCommanderTranscriptForPrompt('p', history),
    commandSnapshot: buildTeamCommandSnapshot({ tasks: [] }),
    text: request,
  })
  return {
    'Claude: the first message': claude,
    'Claude: a later message': claudeLater,
    'Codex: the first message': codex,
    'Codex: a later message': codexLater,
    'After a switch': await lengthOf('claude', { history }),
    'Cursor: every message': await lengthOf('cursor', { history }),
    'Nuvro 2: every message': await lengthOf('nuvro2-pro', { history }),
    'A teammate: the first message': room,
    'A teammate: a later message': roomLater,
    'A teammate on Cursor: every message': await lengthOf('cursor', { context, history }),
    'Talk with the Commander': talk.length,
    'A worker of the Commander': await lengthOf('codex', { request: command.prompt, taskContext }),
    '"Get it done"': await lengthOf('codex', { request: order, taskContext }),
  }
}

Object.assign(window, { measureTurnTexts })
