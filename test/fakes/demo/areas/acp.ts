import { join } from 'node:path'
import type { DemoArea } from '../area'

export const demo: DemoArea = {
  start({ fakes, home }) {
    const agent = join(fakes, 'acp/agent.js')
    return {
      TARQUEN_ACP_CLAUDE_ACP_CMD: agent,
      TARQUEN_ACP_CODEX_ACP_CMD: agent,
      TARQUEN_ANTIGRAVITY_BIN: agent,
      TARQUEN_DEVIN_BIN: agent,
      TARQUEN_GROK_BIN: join(fakes, 'grok/grok.js'),
      FAKE_ACP: join(home, '.fake-acp'),
    }
  },
}
