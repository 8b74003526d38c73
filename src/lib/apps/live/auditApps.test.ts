import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import type { AppExperience } from '../../../types'
import { createAuditApps } from './auditApps'
import { note } from './blocks'

const seed: AppExperience = { entry: [note('A sample.')], details: {} }

async function opened(connector: string, files: Record<string, unknown>) {
  const folder = temporaryFolder()
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true })
    writeFileSync(join(folder, name), typeof content === 'string' ? content : JSON.stringify(content))
  }
  const app = createAuditApps(folder, folder).get(connector)!
  const answer = await app.liveScreen(connector, seed)
  const { entry, details } = answer.experience!
  const items = entry.find(block => block.type === 'list')?.items
  return {
    answer,
    items,
    details,
    text: JSON.stringify(entry),
    context: await app.appPromptContext(connector),
  }
}

test.each([
  ['aeo-audit', 'aeo-seed', { 'aeo/a.json': '{' }],
  ['security-audit', 'security-seed', { 'nuvro/runs/security-readiness-1.json': { checks: [] } }],
])('%s shows its seed as a sample until there is an audit', async (connector, source, files) => {
  expect((await opened(connector, files)).answer).toMatchObject({
    experience: seed,
    connected: false,
    source,
  })
})

test('each domain shows its newest audit, its history and its lift', async () => {
  const signals = [{ label: 'Schema markup', points: 2, max: 9 }, null]
  const { items, details, text, context } = await opened('aeo-audit', {
    'aeo/a.com-1.json': { target: 'a.com', score: 10 },
    'aeo/a.com-2.json': { target: 'a.com', score: 70, signals },
    'aeo/b.com-1.json': { target: 'b.com', score: 'none' },
    'aeo/history.json': [10, 70].map(score => ({ target: 'a.com', at: '2026-03-04', score })),
    'aeo/improvements.json': [
      { target: 'a.com', before: 1, after: 2 },
      { target: 'a.com', before: 62, after: 58 },
      { target: 'b.com', before: null, after: 40 },
    ],
  })
  expect(items).toMatchObject([
    { id: 'aeo-a-com', meta: '70/100', accent: '#34d399' },
    { subtitle: 'https://b.com', meta: '0/100', accent: '#fb7185' },
  ])
  expect(text).toContain('— a.com: 62→58 (-4). Ship')
  expect(details['aeo-a-com']?.map(({ type }) => type)).toEqual([
    'gauge',
    'chart',
    'chart',
    'list',
    'actions',
  ])
  expect(details['aeo-b-com']?.map(({ type }) => type)).toEqual(['gauge', 'actions'])
  expect(context).toContain('Domain a.com: AEO score 70/100; signals: Schema markup=2/9')
})

test('the newest security packet counts, and one with a blocker is not green', async () => {
  const { items, details, text, context } = await opened('security-audit', {
    'nuvro/runs/security-readiness-1.json': { checks: [{ ok: true }] },
    'nuvro/runs/security-readiness-2.json': {
      checks: [{ ok: true }, { name: 'Keys', ok: false }, { ok: true }],
      warnings: [{ detail: 'Old' }],
    },
    'nuvro/runs/tick-3.json': {},
  })
  expect(text).toContain('"value":67')
  expect(text).toContain('1 blocker(s) must clear')
  expect(items).toMatchObject([
    { id: 'sec-0', meta: 'Blocker' },
    { id: 'sec-1', meta: 'Warning' },
  ])
  expect(details['sec-1']).toMatchObject([{ title: 'Check 2', note: 'Old' }])
  expect(context).toBe(
    'Security posture: 2/3 checks passing, 1 blocker(s), 1 warning(s). Failing checks: Keys.',
  )
})
