import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, test } from 'vitest'
import { processesOf } from '../support/launch'
import { person } from '../support/person'
import { expectReplyCutOff, sendInWindow } from '../support/quitDuringReply'
import { openChat } from './openChat'
import { claudeCode, codex, warmClaudeCode } from './realEngines'

describe.each([
  ['Claude Code', claudeCode],
  ['Claude Code that stays warm', warmClaudeCode],
  ['Codex', codex],
])('%s', (_, engine) => {
  const running = (home: string, program: RegExp) =>
    processesOf(home).filter(({ command }) => program.test(command))
  const engines = (home: string) => running(home, /(claude|codex)\S* (-p|app-server) /)

  test('has not failed when the application quits during its reply', async () => {
    const { app, models, restart } = await openChat(engine, {
      'Tell me a story': [{ says: 'Once upon a time, ' }, 'goes silent'],
    })
    await sendInWindow(app(), [engine.backend], 'Tell me a story')
    await expect.poll(() => models.asked.length).toBeGreaterThan(0)
    await restart()
    await expectReplyCutOff(app(), engine.backend)
  })

  test('reads the whole chat again when it has lost its session', async () => {
    const { app, home, models } = await openChat(engine, {
      Hello: [{ says: 'The wall is red.' }],
      'What colour?': [{ says: 'Red.' }],
    })
    await sendInWindow(app(), [engine.backend], 'Hello')
    const { reads, say } = person(app().page)
    await reads('The wall is red.')
    const latest = (step: string) => app().telemetry(`turn_${step}`).at(-1)?.requestId
    await expect.poll(() => latest('end')).toBe(latest('start'))
    for (const { pid } of engines(home)) process.kill(pid)
    await expect.poll(() => engines(home)).toEqual([])
    for (const sessions of ['.claude/projects', '.codex/sessions'])
      rmSync(join(home, sessions), { recursive: true, force: true })
    await say('What colour?')
    await reads('Red.')
    expect(models.asked.at(-1)?.messages).toEqual(['What colour?'])
    expect(models.asked.at(-1)?.reads).toContain('The wall is red.')
  })

  test.each(['the engine', 'the application'])(
    'leaves no command running when %s is killed',
    async killed => {
      const { app, home, talk } = await openChat(engine, {
        Wait: [engine.run("trap '' HUP TERM; sleep 987"), 'goes silent'],
      })
      // Without the application the turn never ends.
      talk('Wait').catch(() => {})
      await expect.poll(() => running(home, /^sleep 987/)).toHaveLength(1)
      expect(engines(home)).not.toEqual([])

      for (const { pid } of killed === 'the engine' ? engines(home) : [app().process])
        process.kill(pid!, 'SIGKILL')
      await expect
        .poll(() => [...engines(home), ...running(home, /sleep 987/)], { timeout: 15_000 })
        .toEqual([])
    },
  )
})
