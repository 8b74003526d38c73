import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import type { ChatEventEnvelope } from '../../../types'
import { createFileQueue } from '../../base/files/fileQueue'
import { createThreadStore } from '../../threads/threadStore'
import {
  createBackgroundResults,
  nuvro2BackgroundOutcome,
  nuvro2BackgroundResultText,
} from './backgroundResult'
import { createDispatchScout } from './dispatchScout'

const ECHO = 'console.log(process.argv.slice(1).join("|"))'
const scout = createDispatchScout({
  agentPathEnv: () => process.env,
  nuvroCli: {
    nuvroCliBin: () => 'nuvro',
    nuvroCliLaunchAsync: async (_, args) => ({
      command: process.execPath,
      args: ['-e', ECHO, ...args],
      env: {},
    }),
  },
})

test('a scout gets each question as one argument, and less time on the fast tier', async () => {
  const folder = temporaryFolder()
  expect(await scout(folder, { questions: ['where; is it?'] }, { model: 'nuvro:fast' })).toMatchObject({
    ok: true,
    exit_code: 0,
    stdout: `scout|--dir|${folder}|--engine|haiku|--timeout|30|where; is it?\n`,
  })
})

test.each([
  [{ questions: ['a', 'b', 'c', 'd', 'e'] }, '1-4 non-empty'],
  [{ questions: ['a', ' '] }, '1-4 non-empty'],
  [{ questions: ['--dir', '/etc'] }, 'must not begin with'],
  [{ questions: ['a'], engine: 'sonnet' }, 'haiku or fast'],
])('no scout runs for %j', async (args, error) => {
  expect(await scout(temporaryFolder(), args)).toEqual({ ok: false, error: expect.stringContaining(error) })
})

test('notes that were too thin to save still land in their chat', async () => {
  const threads = createThreadStore({ dataFolder: temporaryFolder(), ...createFileQueue() })
  const heard: ChatEventEnvelope[] = []
  const post = createBackgroundResults({
    ...threads,
    projectForMemberRoot: async folder => (folder === '/garden' ? { id: 'p1' } : null),
    broadcastChatEvent: event => heard.push(event),
  })
  const run = { stdout: 'Notes\n', stderr: 'thin: no numbers', exitCode: 2, outcome: 'error' }
  const result = {
    threadId: 't1',
    requestId: 'r1',
    text: nuvro2BackgroundResultText(run, { wantedSave: true }),
  }
  expect(nuvro2BackgroundOutcome(run)).toBe('declined')
  expect([
    await post({ ...result, workDir: '/other' }),
    await post({ ...result, workDir: '/garden' }),
  ]).toEqual([false, true])
  expect(heard).toMatchObject([
    { message: { text: expect.stringMatching(/\n\nNotes\n\nNot saved: .* too thin/) } },
  ])
  expect(await threads.listThreadsAsync('p1')).toMatchObject([{ id: 't1' }])
  await threads.deleteThreadFile('p1', 't1')
  expect(await post({ ...result, workDir: '/garden' }), 'a deleted chat stays away').toBe(false)
})
