/** What this client promises to agents and to the workspace's tools that check it. */
export const ACP_STANDARD_VERSION = '2026-06-02.acp-v1'

export const ACP_CLIENT_STANDARD = {
  protocolVersion: 1,
  transport: {
    kind: 'stdio',
    framing: 'newline-delimited-json-rpc',
    stdout: 'ACP messages only',
    stderr: 'logs only',
  },
  initialize: {
    clientInfo: { name: 'nuvro-desktop' },
    clientCapabilities: { fs: { readTextFile: false, writeTextFile: false }, terminal: false },
  },
  requiredAgentMethods: ['initialize', 'session/new', 'session/prompt', 'session/cancel', 'session/update'],
  capabilityGates: {
    loadSession: 'call session/load only after agentCapabilities.loadSession is true',
    resume: 'call session/resume only after agentCapabilities.sessionCapabilities.resume exists',
    additionalDirectories:
      'send only after agentCapabilities.sessionCapabilities.additionalDirectories exists',
    close: 'call session/close only after agentCapabilities.sessionCapabilities.close exists',
    fs: 'keep disabled until selected-root enforcement and receipts exist',
    terminal: 'keep disabled until explicit approval UI and receipts exist',
  },
  permissionPolicy: {
    defaultOutcome: 'cancelled',
    reason: 'ACP permission requests stay fail-closed until Nuvro has a real approval UI.',
  },
  eventContract: [
    'system_init',
    'text_delta',
    'thinking_delta',
    'assistant_blocks',
    'tool_results',
    'result',
    'end',
  ],
}
