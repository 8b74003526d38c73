import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { startApplication } from '../support/application'

test("an agent's copy shows nothing, marks its diary and takes its folder with it", async () => {
  const app = await startApplication({ env: { TARQUEN_AGENT_RUN: '1', TARQUEN_TEST_VISIBLE: '' } })
  const ownFolders = () =>
    readdirSync(join(app.home, 'tmp')).filter(name => name.startsWith('tarquen-test-run-'))
  expect(ownFolders()).toHaveLength(1)
  expect(existsSync(join(app.home, '.config/Nuvro'))).toBe(false)
  expect(app.windows()).toEqual([])
  await expect.poll(() => app.telemetry('boot_complete')).toHaveLength(1)
  expect(app.telemetry().filter(({ agentRun }) => agentRun !== true)).toEqual([])

  expect(await app.quit()).toBe(0)
  expect(ownFolders()).toEqual([])
})
