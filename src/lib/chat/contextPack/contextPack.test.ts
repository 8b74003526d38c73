import { mkdirSync, utimesSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { createGit } from '../../base/process/git'
import { buildLocalContextPack } from './contextPack'

const { runGit } = createGit(() => process.env)

/** `files` go from the oldest to the newest. */
function project(files: Record<string, string | object>) {
  const root = temporaryFolder()
  for (const [age, [file, content]] of Object.entries(files).entries()) {
    mkdirSync(dirname(join(root, file)), { recursive: true })
    writeFileSync(join(root, file), typeof content === 'string' ? content : JSON.stringify(content))
    utimesSync(join(root, file), age, age)
  }
  return {
    root,
    pack: (message: string, enabled = true) => buildLocalContextPack({ message, root, enabled, runGit }),
  }
}

test.each([
  ['Please FIX it', true, 'fix'],
  ['fix it', false, 'none'],
  ['the fixes removed all errors', true, 'none'],
  ['status', true, 'loop'],
  ['run it', true, 'none'],
  ['why is the loop broken', true, 'loop+fix'],
])('"%s", switched on: %s', async (message, enabled, route) => {
  expect(await project({}).pack(message, enabled)).toMatchObject({ enabled, route, items: [] })
})

test('a fix gets the task, map lines, lessons, changes and journal lines that are about it, and no secret', async () => {
  const { root, pack } = project({
    'nuvro/TODO.md':
      '- old login\n## In Progress\n- paint\n- mend login.ts\n  the password is 1\n  soon\n## Done\n- login.ts',
    'nuvro/MAP.md': 'valves.ts waters\nlogin.ts signs in',
    'nuvro/lessons.md': '- one\n- two\nprose\n- three',
    'nuvro/logs/2026/2026-01-02.md': 'calm\r\nthe build failed',
  })
  await runGit(root, ['init'])
  const { content, items } = await pack('fix src/login.ts')
  expect(items.map(({ file, line, text }) => `${file}:${line} ${text}`)).toEqual([
    'nuvro/TODO.md:4 - mend login.ts',
    'nuvro/TODO.md:6 soon',
    'nuvro/MAP.md:2 login.ts signs in',
    'nuvro/lessons.md:2 - two',
    'nuvro/lessons.md:4 - three',
    'git status --short:1 ?? nuvro/',
    'nuvro/logs/2026/2026-01-02.md:2 the build failed',
  ])
  expect(content).toMatch(
    /^# Nuvro Context Router\nroute: fix\nRules: .*\n\n- nuvro\/TODO.md:4\n {2}included because: active/,
  )
})

test('a question about loops gets their state and newest receipts in short', async () => {
  const { items } = await project({
    '.nuvro/state/team-hub-loop-control.json': {
      noise: 1,
      paused: true,
      ticks: [{}, { summary: { ok: false } }],
    },
    '.nuvro/state/team-hub-loop-duration.json': { goal: 'x'.repeat(64_000) },
    'nuvro/runs/night-run-3.json': { status: 'oldest' },
    'nuvro/runs/night-run-2.json': { status: 'older' },
    'nuvro/runs/member-wake-1.json': { actions: [{ type: 'plant', label: 'Kale' }] },
    'nuvro/runs/night-run-1.json': { status: 'newest' },
  }).pack('what happened in the loops')
  expect(items.map(({ text }) => JSON.parse(text))).toEqual([
    { paused: true, tickCount: 2, latestTick: '{"ok":false}' },
    { status: 'newest' },
    { actions: [{ kind: 'plant', title: 'Kale', state: null, executed: null, receiptPath: null }] },
    { status: 'older' },
  ])
})

test('a long pack is cut between two characters', async () => {
  const { content } = await project({ 'nuvro/MAP.md': `login ${'€'.repeat(600)}\n`.repeat(9) }).pack(
    'fix login',
  )
  const [kept, rest] = content.split('\n...[context router truncated]')
  expect([kept!.at(-1), rest]).toEqual(['€', ''])
  expect(Buffer.byteLength(kept!)).toBeLessThanOrEqual(8000)
})
