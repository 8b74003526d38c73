import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { type Application, startApplication } from '../../support/application'

test.each<[string, (app: Application) => unknown, number | string]>([
  ['quits', app => app.quit(), 0],
  ['is killed', app => app.process.kill('SIGKILL') && app.exited, 'SIGKILL'],
])(
  "an agent's copy shows and asks nothing, marks its log, and takes its folder along when it %s",
  async (_how, end, code) => {
    const app = await startApplication({ env: { TARQUEN_AGENT_RUN: '1', TARQUEN_TEST_VISIBLE: '' } })
    const ownFolders = () =>
      readdirSync(join(app.home, 'tmp')).filter(name => name.startsWith('tarquen-test-run-'))
    expect(ownFolders()).toHaveLength(1)
    expect(existsSync(join(app.home, '.config/Nuvro/Browser/application.lock'))).toBe(false)
    expect(app.windows()).toEqual([])
    await expect.poll(() => app.telemetry('boot_complete')).toHaveLength(1)
    expect(app.telemetry().filter(({ agentRun }) => agentRun !== true)).toEqual([])
    const answer = await app.inPage(tarquen => tarquen.runMissionBlock({ prompt: 'tidy up' }))
    expect(answer).toMatchObject({ code: 'human_intent_required' })

    expect(await end(app)).toBe(code)
    await expect.poll(ownFolders).toEqual([])
  },
)

test('a copy that can make no temporary folder runs hidden all the same', async () => {
  const env = { TARQUEN_AGENT_RUN: '1', TARQUEN_TEST_VISIBLE: '', TMPDIR: '/no/such/folder' }
  const app = await startApplication({ env })
  await expect.poll(() => app.telemetry('boot_complete')).toHaveLength(1)
  expect(app.windows()).toEqual([])
})
