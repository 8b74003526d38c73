import { mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { fakeClaude, fakeClaudeBin } from '../../../test/fakes/claude/fakeClaude'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import type { MainConfig } from '../account/configuration'
import { createProcessCapture } from '../base/process/runProcessCapture'
import { createAskClaude } from '../engines/claude/askClaude'
import { defaultPackRoot, loadAppCatalog, loadAppExperience } from './appCatalog'
import { createAppScreens } from './appScreens'
import { createGeneratedBlocks } from './generation/generatedBlocks'
import { createGenerationEngines, type GenerationTurn } from './generation/generationEngines'

function screensOver(manifests: Record<string, string>, turn: GenerationTurn = { ok: true, text: '' }) {
  const packRoot = temporaryFolder()
  for (const [slug, text] of Object.entries(manifests)) {
    mkdirSync(join(packRoot, 'apps', slug), { recursive: true })
    writeFileSync(join(packRoot, 'apps', slug, 'APP.md'), text)
  }
  const screens = createAppScreens({
    packRoot,
    logTelemetry() {},
    safeProjectPathAsync: async () => null,
    isPathReadableAsync: async path => path.startsWith(packRoot),
    runAppGenerationTurn: async () => turn,
    listLocalApps: () => Promise.reject(new Error('Only for a registered project.')),
    sourceOf: () => ({
      liveScreen: async () => ({ ok: false, experience: null }),
      appPromptContext: async () => '',
    }),
  })
  return { packRoot, ...screens }
}

test('the catalog lists the desktop apps that can be read, by name', async () => {
  const manifest = (lines: string) => `---\nsurfaces: [desktop]\n${lines}\n---\n Body \n`
  const { listApps } = screensOver({
    clock: manifest('name: Clock\nstage: Experimental\ncredit_cost: [1]\ninstructions: no'),
    calendar: manifest('slug: days\nmetered: "yes"'),
    local: manifest('render: local'),
    broken: manifest('name: [unclosed'),
    windows: manifest('').replaceAll('\n', '\r\n'),
    word: '---\nsurfaces: desktop\n---\n',
  })
  expect(await listApps('/not/registered')).toMatchObject([
    { slug: 'days', name: 'calendar', metered: true },
    { slug: 'clock', stage: 'stable', pricing: null, instructions: 'Body' },
  ])
})

test('every shipped manifest can be read, and a slug cannot leave the pack', async () => {
  const pack = defaultPackRoot(process.cwd(), {})
  expect(await loadAppCatalog(pack)).toHaveLength(readdirSync(join(pack, 'apps')).length)
  expect((await loadAppExperience(pack, '../../crm'))?.entry.at(-1)?.type).toBe('table')
})

test('a document is opened as an app only when it is allowed, a file, and small enough', async () => {
  const { packRoot, buildDocAppExperience } = screensOver({})
  writeFileSync(join(packRoot, 'long.md'), 'x'.repeat(2_000_001))
  await expect(buildDocAppExperience('/etc/hosts')).rejects.toThrow('path not allowed')
  await expect(buildDocAppExperience(packRoot)).rejects.toThrow('not a file')
  await expect(buildDocAppExperience(join(packRoot, 'long.md'))).rejects.toThrow('doc too large')
})

test.each<[GenerationTurn, object]>([
  [
    { ok: true, text: 'Sure: ```json\n{"entry":[{"type":"stat","value":3}]}\n```' },
    { experience: { entry: [{ value: '3' }] } },
  ],
  [{ ok: true, text: '{"entry":[{"type":"chart"}]}' }, { error: expect.stringContaining('Try rephrasing.') }],
  [{ ok: false, error: '', timedOut: true }, { error: expect.stringContaining('try a simpler request') }],
])('a chart asked for in words, answered by %j', async (turn, answer) => {
  expect(await screensOver({}, turn).generateAppExperience({ slug: 'crm', request: 'deals' })).toMatchObject(
    answer,
  )
})

test('a cloud stream that is cut off gives no text; Claude Code is asked instead, without tools', async () => {
  const claude = fakeClaude()
  const getConfigPayloadAsync = async () => ({ authToken: 'token' }) as MainConfig
  const { blockLlm } = createGeneratedBlocks({
    engines: createGenerationEngines({
      getConfigPayloadAsync,
      resolveNuvro2BackendUrl: async () => ({ url: 'http://127.0.0.1', source: 'configured' }),
      async streamSsePostWithRetry(_url, _route, options) {
        options?.onEvent?.({ type: 'text_delta', content: 'The first half of' })
        return { receipt: undefined }
      },
      askClaude: createAskClaude({
        find: async () => fakeClaudeBin,
        env: async () => ({ ...process.env, ...claude.env }),
        runProcessCapture: createProcessCapture({
          agentPathEnv: () => process.env,
          defaultSpawnCwdAsync: async cwd => cwd!,
        }),
      }),
    }),
    account: { getConfigPayloadAsync, getDefaultAgentId: async () => '' },
    apiJson: async () => null,
    logTelemetry() {},
  })
  expect(await blockLlm('--help me')).toEqual({ ok: true, text: 'You said: --help me' })
  expect(claude.calls()[0]?.args.join('|')).toMatch(
    /\|--tools\|\|.*--setting-sources\|user\|--strict-mcp-config/,
  )
  expect(await blockLlm('is signed out')).toEqual({
    ok: false,
    error: 'Claude Code could not answer. Check that it is signed in.',
  })
})
