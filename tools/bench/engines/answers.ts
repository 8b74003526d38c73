import { fileURLToPath } from 'node:url'
import type { Measure, Measurement, Screen } from '../measurement'
import { processorMs } from '../processor'
import { startApplication, withHome } from '../running'

const standIn = (path: string) => fileURLToPath(new URL(`../../../test/fakes/${path}`, import.meta.url))

const engines = {
  TARQUEN_CLAUDE_BIN: standIn('claude/claude.js'),
  TARQUEN_CODEX_BIN: standIn('codex/codex.js'),
  TARQUEN_ANTIGRAVITY_BIN: standIn('acp/agent.js'),
}

const rounds = 5
const words = 8000

/** Measures what an answer of 2,000 words a second costs the main process, and how late its end reaches the page. */
export const measure: Measure = async screen => [
  ...(await streamed('Claude Code', 'startLocalChat', screen)),
  ...(await streamed('Codex', 'startCodexChat', screen)),
  ...(await streamed('ACP agent', 'startAcpChat', screen, 15)),
]

const streamed = (engine: string, start: string, screen: Screen, aim = 25): Promise<Measurement[]> =>
  withHome(async home => {
    const { page, pid, stop } = await startApplication(home, screen, { env: { ...engines, FAKE_ACP: home } })
    const processor: number[] = []
    const delays: number[] = []
    for (let round = 0; round < rounds; round++) {
      const [before, began] = [processorMs(pid), Date.now()]
      // The engine's last word is the time at which it was sent.
      const delay = await page.evaluate<number>(`new Promise((resolve, reject) => {
        const requestId = crypto.randomUUID()
        let delay
        const stop = tarquen.onChatEvent(({ type, data, error }) => {
          if (data?.type === 'text_delta') delay = Date.now() - /\\d*$/.exec(data.content)[0]
          if (type !== 'end' && type !== 'error') return
          stop()
          if (error) reject(Error(error))
          else resolve(delay)
        })
        tarquen.${start}({ requestId, threadId: 't1', engineId: 'antigravity', message: 'streams ${words}' })
      })`)
      processor.push(((processorMs(pid) - before) / (Date.now() - began)) * 100)
      delays.push(delay)
    }
    await stop()
    return [
      { name: `Share of a processor, ${engine}`, unit: '%', runs: processor, aim },
      { name: 'Its last word on the way to the page', unit: 'ms', runs: delays, aim: 30 },
    ]
  })
