/** Where the programs of the coding engines lie on this computer. Finding one starts nothing. */
import { statSync } from 'node:fs'
import { basename, isAbsolute, join } from 'node:path'
import { firstExistingFileAsync } from '../base/process/findExecutable'
import { ANTIGRAVITY_BIN_NAME, antigravityBinaryCandidates } from './acp/antigravity/antigravityProgram'
import { GROK_BIN_NAME, grokBinaryCandidates } from './grok/grokProgram'

export interface EngineSearchNeeds {
  home: string
  env: NodeJS.ProcessEnv
  /** The folder that holds the application's code. */
  appFolder: string
  findExecutableOnPathAsync: (name: string) => Promise<string>
}

export type EngineSearch = ReturnType<typeof createEngineSearch>

/** Each search answers the bare name when there is no program, and starting that fails. */
export function createEngineSearch({ home, env, appFolder, findExecutableOnPathAsync }: EngineSearchNeeds) {
  const installed = (name: string) => installedCandidates(home, name)

  const bundledClaudeCandidates = (): string[] => [
    ...given(env.TARQUEN_BUNDLED_CLAUDE_BIN),
    ...['bin/claude', 'bin/claude/claude', 'bin/claude/bin/claude', 'claude/claude', 'claude/bin/claude'].map(
      path => join(appFolder, 'resources', path),
    ),
  ]

  /** The maker's own people try out what they have installed themselves. */
  const claudeCandidates = (): string[] =>
    isInternalClaudeMode(env)
      ? [...installed('claude'), ...bundledClaudeCandidates()]
      : [...bundledClaudeCandidates(), ...installed('claude')]

  const codexBinaryCandidates = (): string[] => {
    const [local, ...system] = installed('codex')
    const own = given(env.TARQUEN_CODEX_BIN).filter(isAbsolute)
    return [...own, local!, join(home, '.bun/bin/codex'), ...system]
  }

  const findAmong = async (candidates: string[], name: string): Promise<string> =>
    (await firstExistingFileAsync(candidates)) || (await findExecutableOnPathAsync(name)) || name

  const devinCandidates = () => [...given(env.TARQUEN_DEVIN_BIN), ...installed('devin')]
  const grokCandidates = () => grokBinaryCandidates(env, home)
  const antigravityCandidates = () => antigravityBinaryCandidates(env, home)

  const findClaudeBinaryAsync = async (): Promise<string> =>
    (await firstExistingFileAsync([...given(env.TARQUEN_CLAUDE_BIN), ...claudeCandidates()])) || 'claude'

  const findCodexBinaryAsync = async (): Promise<string> =>
    (await firstExistingFileAsync(codexBinaryCandidates())) ||
    env.TARQUEN_CODEX_BIN ||
    (await findExecutableOnPathAsync('codex')) ||
    'codex'

  const isInstalled = async (program: string) =>
    isAbsolute(program) || Boolean(await findExecutableOnPathAsync(program))

  return {
    devinCandidates,
    grokCandidates,
    antigravityCandidates,
    claudeCandidates,
    codexBinaryCandidates,

    findClaudeBinaryAsync,
    findCodexBinaryAsync,

    /** For a teammate without a chosen engine: Codex, unless only Claude is installed. */
    async usualEngine(): Promise<'codex' | 'claude'> {
      const hasCodex = await isInstalled(await findCodexBinaryAsync())
      return hasCodex || !(await isInstalled(await findClaudeBinaryAsync())) ? 'codex' : 'claude'
    },

    findDevinBinaryAsync: async (): Promise<string> =>
      (await firstExistingFileAsync(devinCandidates())) || 'devin',

    findGrokBinaryAsync: () => findAmong(grokCandidates(), GROK_BIN_NAME),

    findAntigravityBinaryAsync: () => findAmong(antigravityCandidates(), ANTIGRAVITY_BIN_NAME),

    /** The script runtime. */
    async findNodeBinaryAsync(): Promise<string> {
      const isNode = /^node(?:\.exe)?$/i.test(basename(process.execPath))
      const candidates = [
        ...given(env.NUVRO_NODE_BIN),
        ...given(env.NODE),
        '/opt/homebrew/bin/node',
        '/usr/local/bin/node',
        join(home, '.local/bin/node'),
        '/usr/bin/node',
        ...(isNode ? [process.execPath] : []),
      ]
      const found = await firstExistingFileAsync(candidates.filter(isAbsolute))
      return found || candidates.find(candidate => !isAbsolute(candidate)) || 'node'
    },
  }
}

/** Where a person's own installation puts a program. */
export const installedCandidates = (home: string, name: string): string[] => [
  join(home, '.local/bin', name),
  join('/opt/homebrew/bin', name),
  join('/usr/local/bin', name),
]

export const isInternalClaudeMode = (env: NodeJS.ProcessEnv): boolean =>
  env.TARQUEN_INTERNAL === '1' || env.TARQUEN_MODE?.toLowerCase() === 'internal'

/** The first path that is a regular file; empty text when none is. For answers that can't wait. */
export const firstExistingFileSync = (candidates: string[]): string =>
  candidates.find(path => {
    try {
      return statSync(path, { throwIfNoEntry: false })?.isFile()
    } catch {
      return false
    }
  }) ?? ''

export function localEngineSetupMessage(engine: string): string {
  const labels: Record<string, string> = { codex: 'Local Codex', devin: 'Local Devin', grok: 'Local Grok' }
  const label = labels[engine] ?? 'Local Claude'
  return `${label} isn't set up on this Mac yet. Open Settings -> Local AI to install it and sign in, or use Nuvro 2.5 instead.`
}

const given = (path: string | undefined): string[] => (path ? [path] : [])
