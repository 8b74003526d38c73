import { expect, test } from 'vitest'
import { sleep } from '../../src/lib/base/async/sleep'
import { processesOf } from '../support/launch'
import { openChat } from './openChat'
import { codex, codexTool, type RealEngine } from './realEngines'

const impatient: RealEngine = { ...codex, settings: { TARQUEN_CODEX_IDLE_TTL_MS: '1000' } }

test('Codex pursues a goal after its reply until it is stopped, and not again after the next one', async () => {
  const { models, talk, stop } = await openChat(impatient, {
    'Ship it': [codexTool('goals__create_goal', { objective: 'Ship it' }), { says: 'On it.' }],
    // What Codex tells its model by itself.
    '<codex_internal_context source="goal">': ['goes silent'],
    'How far is it?': [{ says: 'Halfway.' }],
  })
  const latest = () => models.asked.at(-1)
  expect(await talk('Ship it')).toMatchObject({ says: 'On it.' })
  await expect.poll(() => latest()?.answer).toBe('on its way')
  await sleep(3000)
  expect(latest()?.answer).toBe('on its way')

  await stop()
  await expect.poll(() => latest()?.answer).toBe('given up')
  expect(await talk('How far is it?')).toMatchObject({ says: 'Halfway.' })
  const { length } = models.asked
  await sleep(1000)
  expect(models.asked).toHaveLength(length)
})

test('when Codex hangs, a stop ends it, and the chat goes on', async () => {
  const { home, models, talk, stop } = await openChat(impatient, {
    Hello: [{ says: 'Hello there.' }],
    'Tell me a story': [{ says: 'Once upon a time, ' }, 'goes silent'],
  })
  await talk('Hello')
  const story = talk('Tell me a story')
  await expect.poll(() => models.asked.at(-1)?.messages.at(-1)).toBe('Tell me a story')
  for (const { pid, command } of processesOf(home))
    if (/codex\S* app-server /.test(command)) process.kill(pid, 'SIGSTOP')
  await stop()
  expect(await story).toMatchObject({ says: expect.stringContaining('[stopped by user]') })
  expect(await talk('Hello again')).toMatchObject({ says: 'Hello there.' })
  expect(models.asked.at(-1)?.messages).toContain('Hello')
})
