/** The engines as a window knows them: whether they can run, their models, and what new chats begin with. */
import { createStore, type StoreApi } from 'zustand/vanilla'
import type { Bridge } from '../../../bridge/page'
import { singleFlight } from '../../lib/base/async/singleFlight'
import { jsonOf } from '../../lib/base/json/json'
import type { CliReadiness, ModelCatalog } from '../../types'
import type { EngineDefaults } from '../chat/model'
import { windowStorage } from '../windowStorage'
import { codexSpeedModeForModel, normalizeHiddenModels, normalizeSeenModels } from './catalog/modelCatalog'
import { type OfferedModels, offeredModels } from './catalog/offeredModels'
import {
  ENGINE_DEFAULTS_KEY,
  followRecommendedCodexModel,
  readEngineDefaults,
  writeEngineDefaults,
} from './engineDefaults'
import { type CloudReadiness, engineOptions, isUnchecked } from './offeredEngines'

const SEEN_KEY = 'tarquen:seen-models:v1'
const HIDDEN_KEY = 'tarquen:hidden-models:v1'

export interface EnginesState {
  defaults: EngineDefaults
  models: OfferedModels
  /** While it is missing, the built-in models are offered. */
  catalog?: ModelCatalog
  readiness?: CliReadiness
  cloud?: CloudReadiness
  /** The engines' programs are being asked. */
  isChecking: boolean
}

export interface Engines {
  state: StoreApi<EnginesState>
  /** The choice as its model can have it: a speed that the model lacks falls back. */
  fitToModel(choice: EngineDefaults): EngineDefaults
  /** New chats begin with it from now on, in every window. */
  setDefaults(changes: Partial<EngineDefaults>): void
  /** Runs the engines' programs if the readiness of any is still unknown. */
  checkReadiness(): Promise<void>
  /** Asks all engines again, also for models: something may have been installed, or signed in to. */
  refreshReadiness(): Promise<void>
  close(): void
}

export interface EnginesNeeds {
  bridge: Bridge
  page?: Pick<Window, 'addEventListener' | 'removeEventListener'>
  now?: () => number
}

export function createEngines({ bridge, page = window, now = Date.now }: EnginesNeeds): Engines {
  const state = createStore<EnginesState>(() => {
    const defaults = readEngineDefaults()
    return { defaults, models: modelsFor(defaults).models, isChecking: false }
  })

  function modelsFor(defaults: EngineDefaults, catalog?: ModelCatalog) {
    const hidden = normalizeHiddenModels(jsonOf(windowStorage.read(HIDDEN_KEY) ?? ''))
    const seen = normalizeSeenModels(jsonOf(windowStorage.read(SEEN_KEY) ?? ''))
    return offeredModels({ catalog, hidden, seen, defaults, now: now() })
  }

  function fitToModel(choice: EngineDefaults): EngineDefaults {
    const { codexModel, codexSpeedMode = 'standard' } = choice
    const { catalog } = state.getState()
    return { ...choice, codexSpeedMode: codexSpeedModeForModel(catalog, codexModel, codexSpeedMode) }
  }

  async function readCatalog(): Promise<void> {
    const catalog = await bridge.getModelCatalog()
    if (!catalog) return
    followRecommendedCodexModel(catalog)
    const defaults = readEngineDefaults()
    const { models, seen } = modelsFor(defaults, catalog)
    windowStorage.write(SEEN_KEY, JSON.stringify(seen))
    state.setState({ defaults, models, catalog })
  }

  async function readReadiness(): Promise<void> {
    const { cli, signedIn = false } = await bridge.getConfig()
    // Keeps the result of a check that was quicker.
    if (cli) state.setState(known => ({ readiness: known.readiness ?? cli }))
    state.setState(known => ({ cloud: known.cloud ?? { signedIn } }))
  }

  async function readCloudReadiness(): Promise<void> {
    const answer = await bridge.getNuvro2ModelAvailability().catch(() => undefined)
    // It fails without a reason only when the person is signed out.
    if (answer)
      state.setState({ cloud: { signedIn: answer.ok || !!answer.error, modelIds: answer.modelIds } })
  }

  const askPrograms = singleFlight(async () => {
    state.setState({ isChecking: true })
    const answer = await bridge.refreshLocalCli({ quick: true }).catch(() => undefined)
    state.setState({ isChecking: false, ...(answer?.cli && { readiness: answer.cli }) })
  })

  function followOtherWindows({ key }: StorageEvent): void {
    if (key === ENGINE_DEFAULTS_KEY) state.setState({ defaults: readEngineDefaults() })
  }

  // Without an answer the pickers go on with what is built in, and say of no engine that it is ready.
  const applyCatalog = () => void readCatalog().catch(() => {})
  applyCatalog()
  void readReadiness().catch(() => {})
  const unsubscribe = bridge.onModelCatalogChanged(applyCatalog)
  page.addEventListener('storage', followOtherWindows)

  return {
    state,
    fitToModel,
    setDefaults(changes) {
      const defaults = fitToModel({ ...state.getState().defaults, ...changes })
      writeEngineDefaults(defaults)
      state.setState({ defaults })
    },
    async checkReadiness() {
      void readCloudReadiness()
      if (isUnchecked(engineOptions(state.getState().readiness))) await askPrograms()
    },
    async refreshReadiness() {
      // The new catalog is announced to every window; without one the known models stay.
      bridge.refreshModelCatalog().catch(() => {})
      // A check under way may have missed what has just changed.
      if (state.getState().isChecking) await askPrograms()
      return askPrograms()
    },
    close() {
      unsubscribe()
      page.removeEventListener('storage', followOtherWindows)
    },
  }
}
