/** The agents that are known by name: how each is started, and how far it is trusted. */

export const SUPPORT_LEVELS = {
  integrated: 'integrated',
  priorityCandidate: 'priority_candidate',
  registryCandidate: 'registry_candidate',
  deferred: 'deferred',
} as const

export interface AcpCommand {
  cmd: string
  args: string[]
  env?: Record<string, string>
}

/** Where an agent comes from. What else is said depends on the type. */
export interface Distribution {
  type: string
  package?: string
  args?: string[]
  env?: Record<string, string>
  platforms?: string[]
  currentPlatform?: string
  archive?: string
  command?: AcpCommand & { registryCmd: string }
}

export interface AcpEngine {
  /** Agents of the public registry have `registry:` before their id there. */
  id: string
  registryId: string | null
  label: string
  provider: string
  /** One of `SUPPORT_LEVELS`, unless a file says otherwise. */
  supportLevel: string
  priority?: number
  command: AcpCommand | null
  distribution: Distribution
  /** The engine that runs its chats today, and the ways there. */
  currentBackend: string | null
  currentPath: string | null
  acpPath: string | null
  proof: string
  readiness: string[]
  standardAction: string
  notes: string[]
}

/** Defaults for an agent of which nothing more is known. */
export const UNPROVED = {
  supportLevel: SUPPORT_LEVELS.registryCandidate,
  currentBackend: null,
  currentPath: null,
  acpPath: null,
  proof: 'ACP fake smoke plus installed/authenticated live smoke',
  readiness: ['provider auth check'],
  standardAction:
    'Discoverable only; do not auto-install or expose until local readiness and safety proof exist.',
}

const ACP_PATH = 'main:tarquen:acp-chat-start'
const RUNNABLE = 'Runnable through the generic ACP bridge; UI exposure still needs live install/auth proof.'
const FUTURE_ENGINE = {
  ...UNPROVED,
  standardAction: 'Do not expose until generic adapter and install/readiness verifier exist.',
  notes: ['Registry-backed candidate for future optional engine support.'],
}
const UNREVIEWED = {
  ...UNPROVED,
  standardAction: 'Do not expose until generic adapter and install/readiness verifier exists.',
}

const fromPackage = (name: string, ...args: string[]) => ({
  command: { cmd: 'npx', args: ['-y', name, ...args] },
  distribution: { type: 'npx', package: name, ...(args.length > 0 && { args }) },
})

export const TARQUEN_ACP_ENGINES: readonly AcpEngine[] = [
  {
    id: 'devin',
    registryId: null,
    label: 'Local Devin',
    provider: 'Devin',
    supportLevel: SUPPORT_LEVELS.integrated,
    priority: 1,
    command: { cmd: 'devin', args: ['acp'] },
    distribution: { type: 'local-binary' },
    currentBackend: 'devin',
    currentPath: 'main:tarquen:devin-chat-start',
    acpPath: null,
    readiness: ['devin version', 'devin auth status'],
    proof: 'npm run test:devin-engine',
    standardAction: 'Keep Local Devin on the shared ACP stdio adapter and use it as the first parity proof.',
    notes: [
      'First-class even though it is not in the public ACP registry snapshot.',
      'Already maps agent_message_chunk to Tarquen text_delta.',
      'Permission requests stay cancelled until approval UI exists.',
    ],
  },
  {
    id: 'antigravity',
    registryId: 'antigravity',
    label: 'Antigravity',
    provider: 'Google Antigravity',
    supportLevel: SUPPORT_LEVELS.integrated,
    priority: 2,
    command: { cmd: 'agy', args: ['acp'] },
    distribution: { type: 'local-binary' },
    currentBackend: 'antigravity',
    currentPath: ACP_PATH,
    acpPath: ACP_PATH,
    readiness: ['agy --version', 'agy models'],
    proof: 'node scripts/test-antigravity-engine',
    standardAction:
      'Run Google Antigravity over the shared ACP stdio bridge in Auto mode with live model discovery.',
    notes: [
      'First-class local ACP binary (agy acp) with Auto mode and live model discovery.',
      'Reuses the shared tarquen:acp-chat-start bridge.',
    ],
  },
  {
    id: 'claude-acp',
    registryId: 'claude-acp',
    label: 'Claude Code',
    provider: 'Anthropic Claude',
    supportLevel: SUPPORT_LEVELS.priorityCandidate,
    priority: 2,
    // The oldest that is used: see `claude/adapterVersions.ts`.
    ...fromPackage('@agentclientprotocol/claude-agent-acp@0.89.1'),
    currentBackend: 'claude',
    currentPath: 'main:tarquen:local-chat-start',
    acpPath: ACP_PATH,
    readiness: ['claude auth status', 'live ACP runtime smoke'],
    proof: 'npm run local:gate',
    standardAction: RUNNABLE,
    notes: [
      'Chat runs this lane over ACP. It bundles its own Claude Code, so keep the pin at the version that matches the installed claude.',
      'Keep user-facing naming Nuvro-first unless the setup screen explicitly discusses provider plumbing.',
    ],
  },
  {
    id: 'codex-acp',
    registryId: 'codex-acp',
    label: 'Codex ACP',
    provider: 'OpenAI Codex',
    supportLevel: SUPPORT_LEVELS.priorityCandidate,
    priority: 3,
    ...fromPackage('@zed-industries/codex-acp@0.15.0'),
    currentBackend: 'codex',
    currentPath: 'main:tarquen:codex-chat-start',
    acpPath: ACP_PATH,
    readiness: ['codex login status'],
    proof: 'codex login status plus ACP fake/live smoke',
    standardAction: RUNNABLE,
    notes: [
      'Local Codex already exists in Tarquen, but the ACP wrapper gives a standard agent transport.',
      'Do not confuse Codex native goal features with ACP session lifecycle.',
    ],
  },
  {
    id: 'cursor-acp',
    registryId: 'cursor',
    label: 'Cursor ACP',
    provider: 'Cursor',
    supportLevel: SUPPORT_LEVELS.deferred,
    priority: 4,
    command: { cmd: 'cursor-agent', args: ['acp'] },
    distribution: { type: 'binary-registry' },
    currentBackend: 'cursor',
    currentPath: 'main:tarquen:cursor-chat-start',
    acpPath: null,
    readiness: ['backend-issued Cursor credential claim'],
    proof: 'npm run test:cursor-local-worker-queue',
    standardAction:
      'Keep current backend-authorized Cursor path until credential and billing semantics are revalidated for ACP.',
    notes: [
      'Cursor already has a billing-sensitive local SDK path.',
      'ACP must not bypass /api/cursor/local-runs/request -> claim -> complete.',
    ],
  },
  {
    id: 'gemini-acp',
    registryId: 'gemini',
    label: 'Gemini CLI ACP',
    provider: 'Google Gemini',
    priority: 5,
    ...fromPackage('@google/gemini-cli@0.44.1', '--acp'),
    ...FUTURE_ENGINE,
  },
  {
    id: 'qwen-code-acp',
    registryId: 'qwen-code',
    label: 'Qwen Code ACP',
    provider: 'Alibaba Qwen',
    priority: 6,
    ...fromPackage('@qwen-code/qwen-code@0.17.0', '--acp', '--experimental-skills'),
    ...FUTURE_ENGINE,
  },
  {
    id: 'cline-acp',
    registryId: 'cline',
    label: 'Cline ACP',
    provider: 'Cline',
    priority: 7,
    ...fromPackage('cline@3.0.15', '--acp'),
    ...UNREVIEWED,
    notes: ['Registry-backed candidate; browser/tool authority needs separate review.'],
  },
  {
    id: 'auggie-acp',
    registryId: 'auggie',
    label: 'Auggie ACP',
    provider: 'Augment Code',
    priority: 8,
    ...fromPackage('@augmentcode/auggie@0.28.0', '--acp'),
    ...UNREVIEWED,
    notes: ['Registry-backed candidate; proprietary auth/install behavior needs local smoke.'],
  },
]
