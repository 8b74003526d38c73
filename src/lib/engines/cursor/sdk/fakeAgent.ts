/** Takes the place of Cursor's library in self-tests. It needs no credential, and writes none down. */
import { appendFile, mkdir } from 'node:fs/promises'
import { dirname } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { isSwitchedOn } from '../../../application/settings'
import type { CursorAgentMaker, CursorAgentRun } from './cursorSdk'

const agentId = 'agent-fake-cursor'
const ANSWER = 'FAKE_CURSOR_OK'

export const fakeCursorSdkMode = (env: NodeJS.ProcessEnv): boolean =>
  isSwitchedOn(env.TARQUEN_FAKE_CURSOR_SDK)

export function fakeCursorAgent(env: NodeJS.ProcessEnv): CursorAgentMaker {
  const log = env.TARQUEN_FAKE_CURSOR_PROMPT_LOG
  const delayMs = Math.max(0, Number(env.TARQUEN_FAKE_CURSOR_STREAM_DELAY_MS) || 0)

  async function record(entry: object): Promise<void> {
    if (!log) return
    await mkdir(dirname(log), { recursive: true })
      .then(() => appendFile(log, `${JSON.stringify(entry)}\n`))
      // The log is only for looking at.
      .catch(() => {})
  }

  function startRun(): CursorAgentRun {
    const cancelled = new AbortController()
    const { signal } = cancelled
    return {
      agentId,
      async *stream() {
        await pause(delayMs, undefined, { signal }).catch(() => {})
        if (!signal.aborted)
          yield { type: 'assistant', message: { content: [{ type: 'text', text: ANSWER }] } }
      },
      wait: async () => ({
        id: 'fake-run',
        ...(signal.aborted ? { status: 'cancelled', result: '' } : { status: 'finished', result: ANSWER }),
        durationMs: 1,
      }),
      cancel() {
        cancelled.abort()
        return record({ type: 'cancel' })
      },
    }
  }

  return {
    async create({ apiKey: _secret, ...options }) {
      await record({ type: 'create', options })
      return {
        agentId,
        send: (prompt, options) => record({ type: 'send', prompt, options }).then(startRun),
        close() {},
      }
    },
  }
}
