/** A chat with a real engine, led through the page of the running application. */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { vi } from 'vitest'
import type { ChatEventEnvelope } from '../../src/types'
import type { Move } from '../fakes/models/moves'
import { serveModels } from '../fakes/models/server'
import { startApplication } from '../support/application'
import { temporaryFolder } from '../support/temporaryFolder'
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

/** `turns` tells what the models do, by the beginning of the person's message. `layProject` answers its folder. */
export async function openChat(engine: ChatEngine, turns: Record<string, Move[]>, layProject = layVineyard) {
  const models = await serveModels(turns)
  const home = temporaryFolder()
  const project = layProject(home)
  const env = { ...engine.connect(models.url, home), TARQUEN_FAKE_PICK_DIRECTORY: project }
  let app = await startApplication({ home, env })
  await app.inPage(tarquen => tarquen.addProject())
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
      const requestId = `r${++turn}`
      const start = {
        engineId: engine.backend,
        requestId,
        threadId: 't1',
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
        { name: engine.start, start, decision },
      )
      session = sessionOf(heard) ?? session
      return replyOf(requestId, heard)
    },

    /** Adds words to the running turn. */
    steer: (text: string) =>
      app.inPage((tarquen, words) => tarquen.steerChat(words), {
        requestId: `r${turn}`,
        threadId: 't1',
        text,
      }),

    /** Stops the running turn, as the person does. */
    stop: () => app.inPage((tarquen, requestId) => tarquen.abortChat(requestId, 'user'), `r${turn}`),

    async restart() {
      await app.quit()
      app = await startApplication({ home, env })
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
    // Some engines repeat here what they have said, others leave it empty.
    if (data.type === 'result' && data.result) reply.says = data.result
  }
  return reply
}
