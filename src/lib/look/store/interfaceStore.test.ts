import { mkdir, mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { InterfacePayload } from '../../../types'
import { createInterfaceStore, type InterfaceStore } from './interfaceStore'
import { callInterfaceTool } from './interfaceTools'

let home: string
let file: string
let store: InterfaceStore
let pushed: InterfacePayload[]
const saved = async () => JSON.parse(await readFile(file, 'utf8'))
const lastPushed = () => pushed.at(-1)

beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), 'look-'))
  file = join(home, '.tarquen', 'interface.json')
  pushed = []
  store = createInterfaceStore({ file, broadcast: payload => pushed.push(payload), telemetry: () => {} })
})
afterEach(async () => {
  store.stop()
  await rm(home, { recursive: true })
})

test('windows follow a person who edits the file, from the day its folder exists', async () => {
  await store.start()
  await mkdir(dirname(file))
  await writeFile(file, '{"base":"coffee","colors":{"accent":"#000000"}}')
  await vi.waitFor(() => expect(lastPushed()?.base.theme).toBe('coffee'), 2000)
  const { rejected } = await store.get()
  expect(rejected).toEqual([
    { path: 'colors.accent', reason: 'Contrast 1.12:1; accent on background needs 3:1' },
  ])

  await writeFile(file, '{"base":')
  await vi.waitFor(() => expect(lastPushed()?.rejected).toEqual([{ path: '', reason: 'Invalid JSON' }]), 2000)
  expect(lastPushed()?.spec).toEqual({ version: 1, base: 'coffee' })

  await rm(file)
  await vi.waitFor(
    () => expect(lastPushed()).toMatchObject({ spec: {}, canReset: false, canUndo: true }),
    2000,
  )
  expect(await store.reset({ to: 'previous' })).toMatchObject({ ok: true, spec: { base: 'coffee' } })
  expect(await saved()).toEqual({ version: 1, base: 'coffee' })
})

test('a change is saved for its owner alone and told once, not again as an edit', async () => {
  await store.start()
  await store.set({ font: 'serif' })
  expect((await stat(file)).mode & 0o777).toBe(0o600)
  await new Promise(resolve => setTimeout(resolve, 400))
  expect(pushed).toHaveLength(1)
})

test('an edit by hand that nobody has noticed yet survives the next change', async () => {
  await store.set({ font: 'serif' })
  await writeFile(file, '{"version":1,"font":"mono"}')
  await store.set({ corner: 'round' })
  expect(await saved()).toEqual({ version: 1, font: 'mono', corner: 'round' })
})

test('an edit by hand with a slip in it can still be mended after the next change', async () => {
  const slip = '{"font":"serif","name":"Mine",}'
  await mkdir(dirname(file))
  await writeFile(file, slip)
  await store.set({ corner: 'round' })
  await store.set({ corner: 'soft' })
  const asides = (await readdir(dirname(file))).filter(name => name.includes('.unreadable-'))
  expect(await Promise.all(asides.map(name => readFile(join(dirname(file), name), 'utf8')))).toEqual([slip])
})

test('ten changes can be undone, also after a restart', async () => {
  for (let at = 0; at <= 10; at++) await store.set({ name: `Look ${at}` })
  const next = createInterfaceStore({ file, broadcast: () => {}, telemetry: () => {} })
  for (let at = 9; at >= 0; at--)
    expect(await next.reset({ to: 'previous' })).toMatchObject({ spec: { name: `Look ${at}` } })
  expect(await next.reset({ to: 'previous' })).toEqual({ ok: false, error: 'Nothing to undo' })
})

test('who changes the look learns what holds, what was refused and what had to go', async () => {
  await store.set({ colors: { ink: '#ffffff', accent: '#ffaa00' } })
  const answer = await store.set({ name: 'Day', base: 'paper', colors: { gold: 'yellow', accent: null } })
  expect(answer).toMatchObject({
    applied: ['name', 'base', 'colors.accent'],
    removed: [
      { path: 'colors.ink', reason: expect.stringMatching(/^Contrast .* ink on background needs 4.5:1$/) },
    ],
  })
  expect(answer.rejected.map(({ path }) => path)).toEqual(['colors.gold', 'colors.ink'])
})

test.each<[string, string, unknown, string, unknown]>([
  ['an unknown tool', 'interface_paint', {}, 'codex', { ok: false, error: 'Unknown interface tool' }],
  ['no arguments', 'interface_get', null, 'codex', { ok: false, error: 'Expected an object' }],
  [
    'a change of its own look, with a key too many',
    'interface_set',
    { engine: 'this', font: 'mono', version: 1 },
    'codex',
    {
      ok: true,
      applied: ['engines.codex.font'],
      removed: [],
      rejected: [{ path: 'version', reason: 'Unknown key' }],
    },
  ],
  [
    'an engine without a look of its own',
    'interface_set',
    { engine: 'this', font: 'mono' },
    'abacus',
    { ok: false, error: 'Unknown calling engine family' },
  ],
  [
    'somebody who isn’t there',
    'interface_reset',
    { engine: 'abacus' },
    'codex',
    { ok: false, rejected: [{ path: 'engine', reason: 'Unknown engine family' }] },
  ],
  [
    'an undo for one engine',
    'interface_reset',
    { engine: 'this', to: 'previous' },
    'codex',
    { ok: false, error: 'Undo restores the last change of any scope. Omit engine.' },
  ],
  ['a reset', 'interface_reset', {}, 'codex', { ok: true }],
])('an engine’s call: %s', async (_, tool, args, caller, answer) => {
  expect(await callInterfaceTool(store, tool, args, caller)).toEqual(answer)
})
