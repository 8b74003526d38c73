import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { failures, refuse } from '../../../test/fakes/backend/answers'
import { publishingAtWork } from '../../../test/support/publishingAtWork'
import { createGoogleDocExport } from '../../lib/docs/export/googleDocExport'
import { createVisualSummaries } from '../../lib/docs/export/visualSummary'
import { exportsFeature } from './exports'

const FILES = '/api/integrations/google-drive/files'
const DRAW = 'POST /api/agent/agent-1/image/generate'

async function start() {
  const { needs, ...at } = await publishingAtWork()
  const askWhereToSave = vi.fn(async (): Promise<string | undefined> => undefined)
  const approveReadPath = vi.fn()
  const imagesFolder = join(at.folder, 'images')
  exportsFeature({
    bridge: needs.bridge,
    askWhereToSave,
    printHtml: async html => Buffer.from(html),
    google: {
      googleContextForSender: async (_, projectId) => ({ ok: true, businessId: projectId && 'acme' }),
      googleSessionGuard: { run: (_, work) => work() },
    },
    exportGoogleDoc: createGoogleDocExport(needs),
    generateVisualSummary: createVisualSummaries({
      ...needs,
      imagesFolder,
      approveReadPath,
      getDefaultAgentId: async () => '',
      logTelemetry() {},
    }),
  })
  const toDrive = (more = {}) =>
    at.tarquen.exportDocGdoc({ html: '<p>Plan', sourcePath: '/plan.md', ...more })
  return { ...at, askWhereToSave, approveReadPath, imagesFolder, toDrive }
}

test('a PDF that was called off or could not be written is not told as saved', async () => {
  const { tarquen, askWhereToSave, folder } = await start()
  expect(await tarquen.exportDocPdf({ html: '<p>' })).toEqual({ ok: false, status: 'canceled' })
  askWhereToSave.mockResolvedValue(join(folder, 'gone/plan.pdf'))
  expect((await tarquen.exportDocPdf({ html: '<p>' })).error).toContain('ENOENT')
})

test('a document has one Google Doc for each account, made anew when it was deleted', async () => {
  const { backend, toDrive, storedLinks } = await start()
  const first = await toDrive()
  expect(first.mode).toBe('created')
  expect(await toDrive({ asksFirst: true })).toMatchObject({ status: 'replaces_doc', link: first.link })
  expect(await toDrive()).toEqual({ ...first, mode: 'updated' })
  backend.next(`PUT ${FILES}/${first.id}`, failures.broken, refuse(400, 'The file is trashed'))
  expect((await toDrive()).error).toBe('Could not make the Google Doc. Try again.')
  const again = await toDrive()
  expect([again.mode, storedLinks()['/plan.md'].id]).toEqual(['recreated', again.id])

  expect((await toDrive({ accountId: 'work', projectId: 'p', businessId: 'other' })).mode).toBe('created')
  expect(backend.requests.at(-1)).toMatchObject({
    headers: { 'x-business-id': 'acme' },
    body: { account_id: 'work' },
  })
  await toDrive({ sourcePath: '' })
  expect(Object.keys(storedLinks())).toEqual(['/plan.md', '["/plan.md","acme","work"]'])
})

test.each([
  [refuse(400, 'Please reconnect Drive'), { status: 'drive_not_connected' }],
  [failures.expired, { status: 'signed_out' }],
  [{}, { error: 'Drive did not return a document id.' }],
])('Drive refuses in our own words (%#)', async (answer, refusal) => {
  const { backend, toDrive } = await start()
  backend.next(`POST ${FILES}`, answer)
  expect(await toDrive()).toMatchObject({ ok: false, ...refusal })
})

test('a visual summary is drawn from the last messages and kept, or says why not', async () => {
  const { tarquen, backend, approveReadPath } = await start()
  const drawn = { images: [`data:image/png;base64,${btoa('board')}`] }
  backend.next(DRAW, drawn, { images: [''] })
  const context = [1, 2, 3, 4, 5].map(number => ({ role: 'user' as const, text: `Line\n ${number}` }))
  const { path, prompt, dataUrl } = await tarquen.generateVisualSummary({ message: 'x'.repeat(999), context })
  expect(prompt).toMatch(/context:\nUser: Line 2\n.*visualize:\nx{900}$/s)
  expect([readFileSync(path!, 'utf8'), dataUrl]).toEqual(['board', `data:image/jpeg;base64,${btoa('board')}`])
  expect(approveReadPath).toHaveBeenCalledWith(path)
  expect((await tarquen.generateVisualSummary({ message: 'x' })).error).toBe('Image response was empty.')

  const blocked = await start()
  writeFileSync(blocked.imagesFolder, '')
  blocked.backend.next(DRAW, drawn)
  expect((await blocked.tarquen.generateVisualSummary({ message: 'x' })).error).toContain('EEXIST')
})
