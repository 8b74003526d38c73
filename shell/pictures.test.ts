/** What the browser makes for the application: scaled pictures and printed pages. */
import { once } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { app, BrowserWindow, nativeImage, printHtmlToPDF } from '.'
import { runningEngine, startEngine } from './startEngine'

const folder = mkdtempSync(join(tmpdir(), 'nuvro-unit-'))
const preload = join(folder, 'empty.js')
let window: BrowserWindow

beforeAll(async () => {
  vi.stubEnv('TARQUEN_BACKGROUND_WINDOW', '1')
  app.setPath('userData', folder)
  app.on('window-all-closed', () => {})
  writeFileSync(preload, '')
  await startEngine()
  window = new BrowserWindow({ show: false, webPreferences: { preload } })
})

afterAll(async () => {
  await (await runningEngine()).quit()
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
})

test('a picture is measured, scaled in proportion and encoded; other bytes are none', async () => {
  const address: string = await window.webContents.executeJavaScript(
    `Object.assign(document.createElement('canvas'), { width: 3200, height: 200 }).toDataURL('image/webp')`,
  )
  const picture = nativeImage.createFromBuffer(Buffer.from(address.split(',')[1]!, 'base64'))
  expect(await picture.getSize()).toEqual({ width: 3200, height: 200 })
  const smaller = picture.resize({ width: 1600, quality: 'good' })
  const png = await smaller.toPNG()
  expect([png.toString('latin1', 1, 4), png.readUInt32BE(16), png.readUInt32BE(20)]).toEqual([
    'PNG',
    1600,
    100,
  ])
  expect((await smaller.toJPEG(85)).toString('latin1', 6, 10)).toBe('JFIF')

  const text = nativeImage.createFromBuffer(Buffer.from('no picture'))
  expect(await text.getSize()).toEqual({ width: 0, height: 0 })
  await expect(text.toPNG()).rejects.toThrow('no picture')
})

test.each([
  ['the size asked for', '', [596, 843]],
  ['its own size', '@page { size: 5in 4in }', [360, 288]],
])('a page is printed with its style for print, in %s', async (_, rule, size) => {
  const file = join(folder, 'report.html')
  writeFileSync(
    file,
    `<style>${rule} @media print { p { break-before: page } }</style><h1>Harvest</h1><p>Grapes`,
  )
  await window.loadFile(file)
  const pdf = await window.webContents.printToPDF({ pageSize: 'A4', preferCSSPageSize: true })
  const pages = [...pdf.toString('latin1').matchAll(/MediaBox \[0 0 (\S+) (\S+)\]/g)]
  expect(pages.map(([, width, height]) => [Math.round(+width!), Math.round(+height!)])).toEqual([size, size])
})

test('a printed text shows the pictures that it holds, and fetches none from the web or the disk', async () => {
  const asked: string[] = []
  const site = createServer(({ url }, response) => {
    asked.push(url!)
    response.end()
  })
  await once(site.listen(0, '127.0.0.1'), 'listening')
  const draw = `Object.assign(document.createElement('canvas'), { width: 30, height: 20 }).toDataURL()`
  const picture: string = await window.webContents.executeJavaScript(draw)
  writeFileSync(join(folder, 'private.png'), Buffer.from(picture.split(',')[1]!, 'base64'))
  const pictures = [
    picture,
    join(folder, 'private.png'),
    `http://127.0.0.1:${(site.address() as AddressInfo).port}/`,
  ]
  // The other pictures are replaced by the browser's icon for a missing picture.
  const isPrinted = async (address: string) =>
    (await printHtmlToPDF(`<img src="${address}">`, {})).includes('/Width 30')
  expect(await Promise.all(pictures.map(isPrinted))).toEqual([true, false, false])
  expect(asked).toEqual([])
  site.close()
})
