import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, test } from 'vitest'
import { processesOf } from '../support/launch'
import { expectReplyCutOff, sendInWindow } from '../support/quitDuringReply'
import { openChat } from './openChat'
import { claudeCode, codex, warmClaudeCode } from './realEngines'

describe.each([
  ['Claude Code', claudeCode],
  ['Claude Code that stays warm', warmClaudeCode],
  ['Codex', codex],
])('%s', (_, engine) => {
  test('has not failed when the application quits during its reply', async () => {
    const { app, models, restart } = await openChat(engine, {
      'Tell me a story': [{ says: 'Once upon a time, ' }, 'goes silent'],
    })
    await sendInWindow(app(), engine.backend, 'Tell me a story')
    await expect.poll(() => models.asked.length).toBeGreaterThan(0)
    await restart()
    await expectReplyCutOff(app())
  })

  test('goes on in a new session when it has lost the old one', async () => {
    const { home, models, talk, restart } = await openChat(engine, { Hello: [{ says: 'Hello there.' }] })
    await talk('Hello')
    await restart()
    for (const sessions of ['.claude/projects', '.codex/sessions'])
      rmSync(join(home, sessions), { recursive: true, force: true })
    expect(await talk('Hello again')).toMatchObject({ says: 'Hello there.' })
    await talk('Hello once more')
    expect(models.asked.at(-1)?.messages).toEqual(['Hello again', 'Hello once more'])
  })

  test.each(['the application', 'the engine'])(
    'leaves no command running when %s is killed',
    async killed => {
      const { app, home, talk } = await openChat(engine, {
        Wait: [engine.run("trap '' HUP TERM; sleep 987"), 'goes silent'],
      })
      const running = (program: RegExp) => processesOf(home).filter(({ command }) => program.test(command))
      const engines = () => running(/(claude|codex)\S* (-p|app-server) /)
      // Without the application the turn never ends.
      talk('Wait').catch(() => {})
      await expect.poll(() => running(/^sleep 987/)).toHaveLength(1)
      expect(engines()).not.toEqual([])

      for (const { pid } of killed === 'the engine' ? engines() : [app().process])
        process.kill(pid!, 'SIGKILL')
      await expect.poll(() => [...engines(), ...running(/sleep 987/)], { timeout: 15_000 }).toEqual([])
    },
  )
})
