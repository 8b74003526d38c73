import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { room, said } from '../../../../../test/support/desksAtWork'
import { temporaryFolder } from '../../../../../test/support/temporaryFolder'
import type { ProcessCapture, RunProcessCapture } from '../../../base/process/runProcessCapture'
import { createBriefWriter } from './brief'

async function briefWith(installed: string[], run: Partial<ProcessCapture>, folder = '/garden') {
  const runProcessCapture = vi.fn<RunProcessCapture>(async () => ({ ok: true, ...run }) as ProcessCapture)
  const engine = (name: string) => ({ find: async () => name, env: async () => ({ ACCOUNT: name }) })
  const writeBrief = createBriefWriter({
    engines: { claude: engine('claude'), codex: engine('codex') },
    findExecutableOnPathAsync: async name => (installed.includes(name) ? `/bin/${name}` : ''),
    runProcessCapture,
    gitEnv: async folder => ({ QUIET_IN: folder }),
  })
  const thread = room([], { backend: 'codex', codexModel: 'gpt-1', nuvroContext: { compressedBrief: 'Old' } })
  const brief = await writeBrief(thread, [said('Hi')], folder)
  const [command, args = [], options] = runProcessCapture.mock.calls[0] ?? []
  return { brief, command: [command, ...args].join(' '), options }
}

test('the room’s own engine writes the brief where it is installed, else the other', async () => {
  const own = await briefWith(['codex', 'claude'], { stdout: 'word\n'.repeat(1000) })
  expect(own.command).toMatch(/^\/bin\/codex exec --sandbox read-only --ephemeral --model gpt-1 /)
  expect(own.options?.input).toMatch(/memory:\nOld\n\n.*\n\[{"role":"user","text":"Hi"}]$/)
  expect(own.brief).toBe('word '.repeat(800).trim())
  const other = await briefWith(['claude'], { stdout: '{"result":"B"}' })
  expect(other).toMatchObject({
    brief: 'B',
    command: expect.stringContaining('claude -p --output'),
    options: { cwd: '/garden', env: { ACCOUNT: 'claude', QUIET_IN: '/garden' } },
  })
})

test.each([
  ['no engine', [], { stdout: 'B' }],
  ['a failed run', ['codex'], { ok: false, stdout: 'B' }],
  ['an answer without a result', ['claude'], { stdout: '{"result":1}' }],
  ['a failure told as the result', ['claude'], { stdout: '{"is_error":true,"result":"Not logged in"}' }],
])('%s gives no brief', async (_, installed, run) => {
  expect((await briefWith(installed, run)).brief).toBe('')
})

test('Codex writes it without the settings that came with the project', async () => {
  const folder = temporaryFolder()
  mkdirSync(join(folder, '.codex/rules'), { recursive: true })
  const { command } = await briefWith(['codex'], { stdout: 'B' }, folder)
  expect(command).toContain(`"${folder}"={trust_level="untrusted"}`)
})
