import { expect, test } from 'vitest'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { fakeCodex } from '../../fakes/codex/fakeCodex'
import { startApplication } from '../../support/application'
import { processesOf } from '../../support/launch'
import { expectReplyCutOff, sendInWindow } from '../../support/quitDuringReply'
import { temporaryFolder } from '../../support/temporaryFolder'

test.each([
  ['Claude', 'claude', {}],
  ['Claude that stays warm', 'claude', { TARQUEN_WARM_LOCAL: '1' }],
  ['Codex', 'codex', {}],
] as const)('a quit during a reply is no failure of %s', async (_, backend, settings) => {
  const [claude, codex] = [fakeClaude(), fakeCodex()]
  const env = { ...claude.env, ...codex.env, ...settings, TARQUEN_FAKE_PICK_DIRECTORY: temporaryFolder() }
  const app = await startApplication({ env })
  await app.inPage(tarquen => tarquen.addProject())
  await sendInWindow(app, backend, 'sleeps')
  const isAtWork = () =>
    claude.calls().some(({ message }) => message) || codex.methods().includes('turn/start')
  await expect.poll(isAtWork).toBe(true)
  await app.quit()
  await expectReplyCutOff(await startApplication({ home: app.home, env }))
})

test('no engine and no program of an engine works on after the application is killed', async () => {
  const claude = fakeClaude()
  const app = await startApplication({ env: claude.env })
  const helpers = () => processesOf(claude.folder).filter(({ command }) => command.includes('setInterval'))
  await app.inPage(tarquen =>
    tarquen.startLocalChat({ requestId: 'r1', threadId: 't1', message: 'starts helpers' }),
  )
  await expect.poll(helpers).toHaveLength(2)
  app.process.kill('SIGKILL')
  await expect.poll(() => processesOf(claude.folder)).toEqual([])
})
