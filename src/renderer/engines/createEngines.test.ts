import { beforeEach, expect, test, vi } from 'vitest'
import type { Bridge } from '../../../bridge/page'
import { fakeBridge } from '../../../test/support/fakeIpc'
import type { CliReadiness, ModelCatalog } from '../../types'
import { createEngines } from './createEngines'

const stored = new Map<string, string>()
vi.stubGlobal('localStorage', {
  getItem: (key: string) => stored.get(key) ?? null,
  setItem: (key: string, value: string) => stored.set(key, value),
})
beforeEach(() => stored.clear())

const catalogWith = (recommended: string) => {
  const models = ['gpt-7-astra', 'gpt-6-astra'].map(id => ({ id, label: id, speedModes: [] }))
  return { engines: { codex: { recommended, models } } } as unknown as ModelCatalog
}

async function openWindow(members: Partial<Bridge>) {
  const bridge = { ...fakeBridge().tarquen, ...members }
  const engines = createEngines({ bridge, page: new EventTarget() as Window, now: () => 1e12 })
  await vi.waitFor(() => expect(engines.state.getState().catalog ?? !members.getModelCatalog).toBeTruthy())
  return engines
}

test('whoever never chose a Codex model follows the recommendation once', async () => {
  const getModelCatalog = async () => catalogWith('gpt-7-astra')
  const first = await openWindow({ getModelCatalog })
  expect(first.state.getState().defaults.codexModel).toBe('gpt-7-astra')
  first.setDefaults({ codexModel: 'gpt-6-astra', codexSpeedMode: 'fast' })
  const later = await openWindow({ getModelCatalog })
  expect(later.state.getState().defaults).toMatchObject({
    codexModel: 'gpt-6-astra',
    // The catalog says that the model has no other.
    codexSpeedMode: 'standard',
  })
})

test('engines that nobody has asked are asked when someone wants to know, and only then', async () => {
  const entry = (status: string) => ({ ok: status === 'ok', status, auth: null, detail: '' })
  const readiness = (status: string) =>
    ({ claude: entry(status), codex: entry(status), muse: entry('missing') }) as unknown as CliReadiness
  const refreshLocalCli = vi.fn(async () => ({ ok: true, cli: readiness('ok') }))
  const getConfig = async () => ({ cli: readiness('unknown') }) as Awaited<ReturnType<Bridge['getConfig']>>
  const { state, checkReadiness, refreshReadiness } = await openWindow({ refreshLocalCli, getConfig })
  expect(refreshLocalCli).not.toHaveBeenCalled()
  await Promise.all([checkReadiness(), checkReadiness()])
  await checkReadiness()
  expect(refreshLocalCli).toHaveBeenCalledTimes(1)
  expect(state.getState()).toMatchObject({ isChecking: false, readiness: readiness('ok') })
  // Between the two, somebody may have signed in.
  await Promise.all([refreshReadiness(), refreshReadiness()])
  expect(refreshLocalCli).toHaveBeenCalledTimes(3)
})
