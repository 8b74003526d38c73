import { mkdirSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { expect, test } from 'vitest'
import { fakeMac } from '../../../../test/fakes/mac/fakeMac'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { createFileQueue } from '../../base/files/fileQueue'
import { createAttachments } from './attachments'

function setUp() {
  const folder = temporaryFolder()
  const mac = fakeMac()
  const [imagesFolder, sharedImagesFile] = [join(folder, 'images'), join(folder, 'shared-images.json')]
  const approved = new Set<string>()
  const start = () =>
    createAttachments({
      imagesFolder,
      sharedImagesFile,
      machine: mac.machine,
      queueFileWrite: createFileQueue().queueFileWrite,
      isPathReadable: async path => approved.has(path),
      approveReadPath: async path => void approved.add(path),
    })
  function picked(name: string, content: string | Buffer = 'bytes') {
    const path = join(folder, name)
    writeFileSync(path, content)
    approved.add(path)
    return { path }
  }
  return { mac, imagesFolder, sharedImagesFile, approved, start, picked }
}

test('files bring as much of their text as a prompt takes; those that may not be read are left out', async () => {
  const { mac, start, picked } = setUp()
  mac.answer('osascript', { when: 'long.pdf 12000', stdout: 'p'.repeat(12_001) }, { stdout: '\n' })
  const gone = picked('gone.txt')
  rmSync(gone.path)
  const prepared = await start().prepareAttachments([
    picked('big.txt', '€'.repeat(2_000_000)),
    picked('exact.MD', 'x'.repeat(12_000)),
    picked('from-windows.csv', Buffer.from('Zoë O\x92Hara', 'latin1')),
    { path: '/etc/passwd' },
    null,
    picked('long.pdf'),
    picked('scan.pdf'),
    picked('all.zip'),
    gone,
  ])
  expect(prepared).toMatchObject([
    { name: 'big.txt', text: '€'.repeat(12_000), truncated: true, sizeBytes: 6_000_000 },
    { mimeType: 'text/markdown', kind: 'text', truncated: false },
    { text: 'Zoë O’Hara' },
    { text: 'p'.repeat(12_000), truncated: true, extraction: 'spotlight' },
    { text: '', extraction: 'path-only' },
    { mimeType: 'application/octet-stream', kind: 'file' },
    { error: expect.stringContaining('ENOENT') },
  ])
})

test('a photo is converted once, and a conversion that broke off is not taken for its copy', async () => {
  const { mac, imagesFolder, approved, start, picked } = setUp()
  const attachments = start()
  const photo = picked('IMG 0042 (1).HEIC')
  mac.answer('sips', { status: 1 })
  expect(await attachments.prepareAttachments([photo])).toMatchObject([{ ...photo, mimeType: 'image/heic' }])
  expect(readdirSync(imagesFolder)).toEqual([])

  mac.answer('sips')
  const [copy] = await attachments.prepareAttachments([photo])
  expect(copy).toMatchObject({ mimeType: 'image/jpeg', convertedFrom: photo.path })
  expect(basename(copy!.path)).toMatch(/^IMG-0042-1--[\da-f]{16}\.jpg$/)
  expect(approved).toContain(copy!.path)
  expect(await attachments.readImagePreview(photo.path)).toBe(`data:image/jpeg;base64,${btoa('bytes')}`)
  expect(mac.calls('sips')).toHaveLength(2)
})

test('a pasted picture is answered only once it is on the disk', async () => {
  const { imagesFolder, start } = setUp()
  const paste = (bytes: number, more = {}) =>
    start().savePastedImage({
      name: '../Screen Shot.png',
      mimeType: 'image/jpeg',
      dataUrl: `data:image/png;base64,${Buffer.alloc(bytes).toString('base64')}`,
      ...more,
    })
  const most = 15 * 2 ** 20
  const saved = await paste(most)
  expect(saved).toMatchObject({ name: '..-Screen-Shot.png', sizeBytes: most, source: 'clipboard' })
  expect(readdirSync(imagesFolder)).toEqual([expect.stringMatching(/-Screen-Shot\.jpg$/)])
  for (const refused of [paste(most + 1), paste(0), paste(3, { mimeType: 'text/html' })])
    expect(await refused).toBeNull()
  rmSync(imagesFolder, { recursive: true })
  writeFileSync(imagesFolder, 'in the way')
  expect(await paste(3)).toBeNull()
})

test('an attached picture keeps its thumbnail after a restart, as long as it is a picture', async () => {
  const { imagesFolder, sharedImagesFile, approved, start, picked } = setUp()
  mkdirSync(imagesFolder)
  writeFileSync(sharedImagesFile, JSON.stringify(Array.from({ length: 1000 }, (_, n) => `/${n}.png`)))
  const [sent, unsent, diary] = [picked('sent.png'), picked('unsent.png'), picked('diary.txt')]
  await start().prepareAttachments([sent, diary])
  const remembered = JSON.parse(readFileSync(sharedImagesFile, 'utf8'))
  expect([remembered.length, remembered[0], remembered.at(-1)]).toEqual([1000, '/1.png', sent.path])

  approved.clear()
  const { readImagePreview } = start()
  expect(await readImagePreview(sent.path)).toMatch(/^data:image\/png;base64,/)
  expect(await readImagePreview(unsent.path)).toBeNull()
  rmSync(sent.path)
  symlinkSync(diary.path, sent.path)
  expect(await readImagePreview(sent.path)).toBeNull()
})
