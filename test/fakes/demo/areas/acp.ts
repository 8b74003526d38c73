import { join } from 'node:path'
import { registrySummary, workspaceReceipts } from '../../acp/workspaceReceipts'
import type { DemoArea } from '../area'

export const demo: DemoArea = {
  renew({ write }) {
    for (const [file, receipt] of Object.entries(workspaceReceipts)) write(`garden/${file}`, receipt)
    write('.fake-registry.json', registrySummary)
  },
  start({ fakes, home }) {
    const agent = join(fakes, 'acp/agent.js')
    return {
      TARQUEN_ACP_CLAUDE_ACP_CMD: agent,
      TARQUEN_ACP_CODEX_ACP_CMD: agent,
      TARQUEN_ANTIGRAVITY_BIN: agent,
      TARQUEN_DEVIN_BIN: agent,
      TARQUEN_GROK_BIN: join(fakes, 'grok/grok.js'),
      TARQUEN_ACP_REGISTRY_CACHE: join(home, '.fake-registry.json'),
      TARQUEN_ACP_REGISTRY_SPROUT_CMD: agent,
      FAKE_ACP: join(home, '.fake-acp'),
    }
  },
}
