import { expect, test } from 'vitest'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { fakeCodex } from '../../fakes/codex/fakeCodex'
import { startApplication } from '../../support/application'
import { processesOf } from '../../support/launch'
import { expectReplyCutOff, sendInWindow } from '../../support/quitDuringReply'
import { temporaryFolder } from '../../support/temporaryFolder'

test('a quit during a reply is no failure of the engine, and after a kill none works on', async () => {
  const [claude, codex] = [fakeClaude(), fakeCodex()]
  const env = { ...claude.env, ...codex.env, TARQUEN_FAKE_PICK_DIRECTORY: temporaryFolder() }
  const app = await startApplication({ env })
  await app.inPage(tarquen => tarquen.addProject())
  await sendInWindow(app, ['claude', 'codex'], 'sleeps')
  await expect.poll(() => claude.calls().some(({ message }) => message)).toBe(true)
  await expect.poll(codex.methods).toContain('turn/start')
  await app.quit()
  const next = await startApplication({ home: app.home, env })
  for (const backend of ['claude', 'codex'] as const) await expectReplyCutOff(next, backend)

  const helpers = () => processesOf(claude.folder).filter(({ command }) => command.includes('setInterval'))
  await next.inPage(tarquen =>
    tarquen.startLocalChat({ requestId: 'r1', threadId: 't1', message: 'starts helpers' }),
  )
  await expect.poll(helpers).toHaveLength(2)
  next.process.kill('SIGKILL')
  await expect.poll(() => processesOf(claude.folder)).toEqual([])
})
