/** Real agents that speak the Agent Client Protocol, each started in place of a row of the engine table. */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { programPath } from '../../tools/installedEngines.mjs'
import { type ChatEngine, claudeCode, codex } from './realEngines'

export const claudeAdapter: ChatEngine = {
  backend: 'claude-acp',
  start: 'startAcpChat',
  connect: (...where) => ({
    ...claudeCode.connect(...where),
    // It wants a newer Node.js than the application does.
    TARQUEN_ACP_CLAUDE_ACP_CMD: programPath('node'),
    TARQUEN_ACP_CLAUDE_ACP_ARGS: JSON.stringify([programPath('claude-agent-acp')]),
  }),
}

export const codexAdapter: ChatEngine = {
  backend: 'codex-acp',
  start: 'startAcpChat',
  connect: (...where) => ({
    ...codex.connect(...where),
    TARQUEN_ACP_CODEX_ACP_CMD: programPath('codex-acp'),
  }),
}

export const openCode: ChatEngine = {
  backend: 'gemini-acp',
  start: 'startAcpChat',
  connect(modelsUrl, home) {
    const here = {
      npm: '@ai-sdk/anthropic',
      options: { baseURL: `${modelsUrl}/v1`, apiKey: 'any' },
      models: { one: {} },
    }
    const settings = { provider: { here }, model: 'here/one', agent: { title: { disable: true } } }
    const file = join(home, 'opencode.json')
    writeFileSync(file, JSON.stringify(settings))
    return {
      OPENCODE_CONFIG: file,
      OPENCODE_DISABLE_MODELS_FETCH: '1',
      OPENCODE_DISABLE_DEFAULT_PLUGINS: '1',
      TARQUEN_ACP_GEMINI_ACP_CMD: programPath('opencode'),
      TARQUEN_ACP_GEMINI_ACP_ARGS: 'acp',
    }
  },
}
