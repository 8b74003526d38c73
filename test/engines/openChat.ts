/** A chat with a real engine, led through the page of the running application. */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, vi } from 'vitest'
import { mergeStreamWithResult } from '../../src/renderer/chat/model/assembly/reconcile'
import type { ChatEventEnvelope } from '../../src/types'
import type { Move } from '../fakes/models/moves'
import { openModels } from '../fakes/models/server'
import { sharedApplication, sharedHome } from '../support/application'
import { answerQuestion } from '../support/person'
import { claudeAdapter, codexAdapter, openCode } from './acpAgents'
import type { ChatEngine } from './realEngines'

/** A turn as its window has it in the end. */
export interface Reply {
  requestId: string
  says: string
  thinks: string
  /** The tools that it has used. */
  tools: string[]
  /** What the person had to decide. */
  asks: string[]
  error?: string
}

interface TurnOptions {
  /** The person's answer to whatever the engine asks. */
  decision?: 'accept' | 'decline'
  readOnly?: boolean
}

type LayProject = (home: string) => string

/**
 * Opens a new chat. `turns` tells what the models do, by the beginning of the person's message. `layProject` answers its
 * folder. Engines that need the same settings share an application, with all chats of the file.
 */
export async function openChat(
  { backend, start: startsWith, settings = {} }: ChatEngine,
  turns: Record<string, Move[]>,
  layProject: LayProject = layVineyard,
) {
  const key = JSON.stringify(settings)
  if (!places.has(key)) places.set(key, await openPlace(settings, layProject))
  const { home, project, models, env } = places.get(key)!
  models.serve(turns)
  let app = await sharedApplication({ home, env })
  await app.inPage(tarquen => tarquen.addProject())
  const chat = ++chats
  let turn = 0
  let session: string | undefined

  return {
    models,
    project,
    home,
    /** The application as it runs now. */
    app: () => app,

    /** Settles when the turn has ended. */
    async talk(message: string, { decision = 'accept', readOnly }: TurnOptions = {}): Promise<Reply> {
      const requestId = `r${chat}.${++turn}`
      const start = {
        engineId: backend,
        requestId,
        threadId: `t${chat}`,
        cwd: project,
        message,
        userMessage: message,
        resume: session,
        readOnly,
      }
      const heard = await app.inPage(
        (tarquen, { name, start, decision }) =>
          new Promise<ChatEventEnvelope[]>(resolve => {
            const heard: ChatEventEnvelope[] = []
            tarquen.onChatEvent(event => {
              if (event.requestId !== start.requestId) return
              heard.push(event)
              if (event.type === 'codex-approval' && !event.data.resolved)
                tarquen.respondCodexApproval({ approvalId: event.data.id, decision })
              if (event.type === 'end' || event.type === 'error') resolve(heard)
            })
            tarquen[name](start)
          }),
        { name: startsWith, start, decision },
      )
      session = sessionOf(heard) ?? session
      return replyOf(requestId, heard)
    },

    /** Adds words to the running turn. */
    steer: (text: string) =>
      app.inPage((tarquen, words) => tarquen.steerChat(words), {
        requestId: `r${chat}.${turn}`,
        threadId: `t${chat}`,
        text,
      }),

    /** Answers a question that stands in a window of its own. */
    async decide(title: string, answer: string) {
      await answerQuestion(await app.otherWindow(title), answer)
    },

    /** Stops the running turn, as the person does. */
    stop: () => app.inPage((tarquen, requestId) => tarquen.abortChat(requestId, 'user'), `r${chat}.${turn}`),

    async restart() {
      await app.quit()
      app = await sharedApplication({ home, env })
    },

    /** What the log says of the end of a turn. */
    endOf: ({ requestId }: Reply) =>
      vi.waitFor(() => {
        const end = app.telemetry('turn_end').find(end => end.requestId === requestId)
        if (!end) throw new Error(`The log doesn't tell of the end of ${requestId}.`)
        return end
      }, 10_000),
  }
}

let chats = 0
const places = new Map<string, Awaited<ReturnType<typeof openPlace>>>()
afterAll(() => {
  for (const { models } of places.values()) models.close()
})

async function openPlace(settings: Record<string, string>, layProject: LayProject) {
  const home = sharedHome()
  const models = await openModels()
  const project = layProject(home)
  const engines = [openCode, claudeAdapter, codexAdapter].map(({ connect }) => connect(models.url, home))
  const env = Object.assign({ TARQUEN_FAKE_PICK_DIRECTORY: project, ...settings }, ...engines)
  return { home, project, models, env }
}

function layVineyard(home: string): string {
  const project = join(home, 'vineyard')
  mkdirSync(project)
  return project
}

const sessionOf = (heard: ChatEventEnvelope[]) =>
  heard
    .map(event => (event.type === 'data' && event.data.type === 'system_init' ? event.data.session_id : null))
    .find(Boolean)

function replyOf(requestId: string, heard: ChatEventEnvelope[]): Reply {
  const reply: Reply = { requestId, says: '', thinks: '', tools: [], asks: [] }
  for (const event of heard) {
    if (event.type === 'error') reply.error = event.error
    if (event.type === 'codex-approval' && !event.data.resolved) reply.asks.push(event.data.detail)
    if (event.type !== 'data') continue
    const { data } = event
    if (data.type === 'text_delta') reply.says += data.content
    if (data.type === 'thinking_delta') reply.thinks += data.content
    if (data.type === 'assistant_blocks') reply.tools.push(...data.blocks.map(({ tool }) => tool))
    if (data.type === 'result') reply.says = mergeStreamWithResult(reply.says, data.result ?? '')
  }
  return reply
}
