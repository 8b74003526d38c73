import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { startFakeSite } from '../fakes/site'
import { openChat } from './openChat'
import { claudeCode, codex, warmClaudeCode } from './realEngines'

test.each([
  ['Claude Code', claudeCode],
  ['Claude Code that stays warm', warmClaudeCode],
  ['Codex', codex],
])('%s corrects a file, reads a page, and goes on after a stop and after a restart', async (_, engine) => {
  const site = await startFakeSite()
  onTestFinished(site.close)
  const { project, models, talk, stop, restart } = await openChat(engine, {
    Hello: [{ thinks: 'A greeting.' }, { says: 'Hello there.' }],
    'Correct it': [
      { says: 'One letter is missing.' },
      ...engine.replaceLine('greeting.txt', 'Helo', 'Hello'),
      { says: 'Corrected.' },
    ],
    'Look it up': [
      engine.browse('browser_open', { url: `${site.url}/kale` }),
      engine.browse('browser_read', {}),
      { says: 'Frost.' },
    ],
    'Tell me a story': [{ says: 'Once upon a time, ' }, 'goes silent'],
  })
  const latest = () => models.asked.at(-1)

  expect(await talk('Hello')).toMatchObject({ thinks: 'A greeting.', says: 'Hello there.' })

  const greeting = join(project, 'greeting.txt')
  writeFileSync(greeting, 'Helo\n')
  const correction = await talk('Correct it')
  expect(correction).toMatchObject({
    tools: expect.arrayContaining(['Edit']),
    says: 'One letter is missing.\n\nCorrected.',
  })
  expect(readFileSync(greeting, 'utf8')).toBe('Hello\n')

  expect(await talk('Look it up')).toMatchObject({ says: 'Frost.' })
  expect(latest()?.results).toEqual([
    expect.stringContaining('Page: Kale'),
    expect.stringContaining('Frost makes it sweeter.'),
  ])

  const story = talk('Tell me a story')
  await expect.poll(() => latest()?.messages.at(-1)).toBe('Tell me a story')
  await stop()
  expect(await story).toMatchObject({ says: expect.stringContaining('[stopped by user]') })
  await expect.poll(() => latest()?.answer).toBe('given up')
  expect(await talk('Hello?')).toMatchObject({ says: 'Hello there.' })

  await restart()
  expect(await talk('Hello again')).toMatchObject({ says: 'Hello there.' })
  expect(latest()?.messages).toEqual([
    'Hello',
    'Correct it',
    'Look it up',
    'Tell me a story',
    'Hello?',
    'Hello again',
  ])
})

test.each([
  ['Claude Code that stays warm', warmClaudeCode],
  ['Codex', codex],
])('%s answers in the same turn what it is told during its last answer', async (_, engine) => {
  const { talk, steer } = await openChat(engine, {
    'Tell me a story': [{ says: 'Once upon a time.' }, { meanwhile: () => steer('In French') }],
    'In French': [{ says: 'Il était une fois.' }],
  })
  expect(await talk('Tell me a story')).toMatchObject({
    says: expect.stringMatching(/(^|\n\n)Il était une fois\.$/),
  })
})
