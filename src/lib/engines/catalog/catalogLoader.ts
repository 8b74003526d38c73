/**
 * Gathers the sources of the model catalog. A refresh runs the engines' programs and asks the backend, and saves what
 * they said; a window's read touches only files. A source that is missing, slow or broken leaves its list empty.
 */
import { join } from 'node:path'
import type { CatalogEngineId, CodexAccountProfile, ModelCatalog } from '../../../types'
import { tarquenDir } from '../../application/dataFolder'
import type { BackendClient } from '../../backend/backendClient'
import { createSingleFlights } from '../../base/async/singleFlight'
import { MINUTE_MS } from '../../base/durations'
import { readJsonFields } from '../../base/files/fileProbes'
import type { FileQueue } from '../../base/files/fileQueue'
import { numberOf, recordOf } from '../../base/json/fields'
import { firstExistingFileAsync } from '../../base/process/findExecutable'
import type { RunProcessCapture } from '../../base/process/runProcessCapture'
import { parseAntigravityAcpModels, parseAntigravityModelsList } from '../acp/antigravity/antigravityModels'
import type { EngineAccounts } from '../engineAccounts'
import type { EngineSearch } from '../findEngine'
import { buildModelCatalog, type CatalogSources, type LiveModelList, liveRowsOf } from './buildModelCatalog'
import { normalizeRemoteCatalog, type RemoteCatalog } from './catalogRows'
import { type CodexModelList, listCodexModels, loadCodexLive } from './codexModelLists'
import { catalogEngineIds } from './modelIds'
import { parseClaudeAcpModels, parseDevinModelsList, parseGrokModelsList } from './modelListings'
import { CLI_MODELS_TIMEOUT_MS, queryCodexModels } from './queryCodexModels'
import { createSessionModels } from './sessionModels'

const REMOTE_CATALOG_PATH = '/api/desktop/models'
const REMOTE_CATALOG_TIMEOUT_MS = 8000
const REMOTE_CATALOG_KEPT_MS = 10 * MINUTE_MS
const LISTING = { timeoutMs: CLI_MODELS_TIMEOUT_MS, forceKillAfterMs: 1, maxOutput: 1_000_000 }

export interface CatalogLoaderNeeds {
  home: string
  env: NodeJS.ProcessEnv
  files: FileQueue
  runProcessCapture: RunProcessCapture
  search: Pick<
    EngineSearch,
    'findCodexBinaryAsync' | 'devinCandidates' | 'grokCandidates' | 'antigravityCandidates'
  >
  codexAccounts: Pick<EngineAccounts<CodexAccountProfile>, 'activeProfile' | 'accountEnv' | 'defaultFolder'>
  backendSignIn: () => Promise<BackendSignIn>
  apiJsonCached: BackendClient['apiJsonCached']
  /** The windows are to read the catalog again. */
  onChanged: () => void
}

interface BackendSignIn {
  backendUrl?: string
  authToken?: string
}

export type CatalogLoader = ReturnType<typeof createCatalogLoader>

export function createCatalogLoader(needs: CatalogLoaderNeeds) {
  const { home, env, files, search, codexAccounts, onChanged } = needs
  const fileOf = (name: string) => join(tarquenDir(home), name)
  const cacheFile = fileOf('models-cache.json')
  const claudeModels = createSessionModels(fileOf('claude-models.json'), files.queueFileOperation)
  const antigravityModels = createSessionModels(fileOf('antigravity-models.json'), files.queueFileOperation)
  const shareRefresh = createSingleFlights<ModelCatalog>()
  let lastCatalog: ModelCatalog | undefined

  function build(sources: CatalogSources): ModelCatalog {
    lastCatalog = buildModelCatalog(sources)
    return lastCatalog
  }

  async function getModelCatalog(): Promise<ModelCatalog> {
    const { codexHome } = await codexAccounts.activeProfile()
    const [saved, codex, claude, antigravity] = await Promise.all([
      readJsonFields(cacheFile),
      loadCodexLive(codexHome),
      claudeModels.load(),
      antigravityModels.load(),
    ])
    const live = recordOf(saved.live)
    const cliDefaults = recordOf(saved.cliDefaults)
    const isSameAccount = saved.codexHome === codexHome
    return build({
      live: {
        ...live,
        codex: firstWithRows(codex, isSameAccount && live.codex),
        claude: firstWithRows(claude, live.claude),
        antigravity: firstWithRows(live.antigravity, antigravity),
      },
      remote: saved.remote,
      cliDefaults: { ...cliDefaults, codex: codex.default ?? (isSameAccount && cliDefaults.codex) },
      now: numberOf(saved.updatedAt) ?? undefined,
    })
  }

  /** Calls during a refresh for the same account share its catalog, with or without discovery. */
  async function refreshModelCatalog({ discover = false } = {}): Promise<ModelCatalog> {
    const [profile, signIn] = await Promise.all([
      codexAccounts.activeProfile(),
      // The engines' own lists need no backend.
      needs.backendSignIn().catch((): BackendSignIn => ({})),
    ])
    const { codexHome } = profile
    return shareRefresh(JSON.stringify([codexHome, signIn.backendUrl]), async () => {
      const [live, remote] = await Promise.all([loadLiveModels(profile, discover), loadRemoteCatalog(signIn)])
      const cliDefaults = { codex: live.codex.default, grok: live.grok.default }
      const catalog = build({ live, remote, cliDefaults })
      const saved = { version: 1, updatedAt: catalog.updatedAt, live, remote, cliDefaults, codexHome }
      await files.queueFileWrite(cacheFile, JSON.stringify(saved, null, 2))
      return catalog
    })
  }

  async function loadLiveModels(profile: CodexAccountProfile, discover: boolean) {
    const [codex, claude, devin, antigravity, grok] = await Promise.all([
      loadCodexModels(profile, discover),
      claudeModels.load(),
      runModelsCli(search.devinCandidates(), ['models', 'list']).then(parseDevinModelsList),
      runModelsCli(search.antigravityCandidates(), ['models']).then(parseAntigravityModelsList),
      runModelsCli(search.grokCandidates(), ['models']).then(parseGrokModelsList),
    ])
    return {
      codex,
      claude: { models: claude },
      devin: { models: devin },
      antigravity: { models: antigravity.length > 0 ? antigravity : await antigravityModels.load() },
      grok,
    } satisfies Record<string, LiveModelList>
  }

  async function loadCodexModels(profile: CodexAccountProfile, discover: boolean): Promise<CodexModelList> {
    if (discover) {
      const binary = await search.findCodexBinaryAsync()
      const list = await queryCodexModels({ binary, env: codexAccounts.accountEnv(profile), cwd: home })
      if (list?.models.length) return list
    }
    return loadCodexLive(profile.codexHome)
  }

  /** What the first existing program prints; empty when it fails. */
  async function runModelsCli(candidates: string[], args: string[]): Promise<string> {
    const program = await firstExistingFileAsync(candidates)
    const run = program
      ? await needs.runProcessCapture(program, args, LISTING).catch(() => undefined)
      : undefined
    return run?.ok ? run.stdout : ''
  }

  async function loadRemoteCatalog({ backendUrl, authToken }: BackendSignIn): Promise<RemoteCatalog | null> {
    const address =
      env.TARQUEN_MODEL_CATALOG_URL?.trim() || `${backendUrl?.replace(/\/+$/, '')}${REMOTE_CATALOG_PATH}`
    if (!URL.canParse(address)) return null
    const { origin, pathname, search: query } = new URL(address)
    const options = { token: authToken, timeoutMs: REMOTE_CATALOG_TIMEOUT_MS }
    const asking = needs.apiJsonCached(origin, pathname + query, options, { ttlMs: REMOTE_CATALOG_KEPT_MS })
    const remote = normalizeRemoteCatalog(await asking.catch(() => null))
    return Object.keys(remote.engines).length > 0 ? remote : null
  }

  function tellIfChanged(hasChanged: boolean): boolean {
    if (hasChanged) onChanged()
    return hasChanged
  }

  return {
    getModelCatalog,
    refreshModelCatalog,
    listCodexModels: () => listCodexModels(codexAccounts.defaultFolder()),
    lastCatalogEngineIds: (engine: CatalogEngineId) => catalogEngineIds(lastCatalog, engine),

    recordClaudeLiveModels: (session: unknown, adapterVersion: string | null) =>
      claudeModels.record(parseClaudeAcpModels(session), { adapterVersion }).then(tellIfChanged),

    recordAntigravityLiveModels: (session: unknown) =>
      antigravityModels.record(parseAntigravityAcpModels(session)).then(tellIfChanged),
  }
}

const firstWithRows = (...lists: unknown[]) => lists.find(list => liveRowsOf(list).length > 0)
