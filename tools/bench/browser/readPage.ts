import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { connectToolServer, toolServerOf } from '../../../test/fakes/acp/toolClient.js'
import { startFakeSite } from '../../../test/fakes/site'
import { root } from '../../root.mjs'
import type { Measure } from '../measurement'
import { startApplication, withHome } from '../running'

/** Measures the time from an engine's call to its answer, through the tool server. */
export const measure: Measure = screen =>
  withHome(async home => {
    const env = { TARQUEN_CLAUDE_BIN: join(root, 'test/fakes/claude/claude.js'), FAKE_CLAUDE: home }
    const site = await startFakeSite()
    const { page, stop } = await startApplication(home, screen, { env })
    try {
      await page.evaluate(`(${firstTurn})()`)
      const lastStart = readFileSync(join(home, 'calls.jsonl'), 'utf8').trim().split('\n').at(-1)!
      const tools = await connectToolServer(toolServerOf(JSON.parse(lastStart).args))
      async function time(name: string, args = {}): Promise<number> {
        const start = performance.now()
        const { isError, content } = await tools.callTool({ name, arguments: args })
        if (isError) throw new Error(JSON.stringify(content))
        return performance.now() - start
      }
      await time('browser_open', { url: `${site.url}/index` })
      const runs: number[] = []
      while (runs.length < 15) runs.push(await time('browser_read'))
      await tools.close()
      return [{ name: 'An agent reading a page of 5,000 elements', unit: 'ms', runs, aim: 300 }]
    } finally {
      await stop()
      site.close()
    }
  })

// The code below runs in the page, and can't use anything else in this file.
declare const tarquen: import('../../../bridge/page').Bridge

/** Runs a turn, because its engine is told how to start the tool server. */
const firstTurn = () =>
  new Promise<void>(resolve => {
    tarquen.onChatEvent(({ type }) => (type === 'end' || type === 'error') && resolve())
    tarquen.startLocalChat({ requestId: 'r1', threadId: 't1', message: 'Hello' })
  })
