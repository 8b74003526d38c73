import { execFileSync } from 'node:child_process'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { fakeMac } from '../../../test/fakes/mac/fakeMac'
import { localNeeds } from '../../../test/support/cloudFolders/localNeeds'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { shellQuote } from '../base/text/shellQuote'
import { createMacLinks } from './macLinks'

test('a Mac gets an application that starts ours with the link, whatever that holds', async () => {
  const [mac, folder] = [fakeMac(), temporaryFolder()]
  const { runProcessCapture } = localNeeds(folder)
  const ours = join(folder, `Ann's "own" $HOME.mjs`)
  writeFileSync(ours, 'console.log(JSON.stringify(process.argv.slice(2)))')
  const receiveLinks = createMacLinks({
    machine: mac.machine,
    folder,
    command: [process.execPath, ours],
    runProcessCapture,
  })

  mac.answer('open', { status: 1 })
  expect(await receiveLinks()).toBe(false)
  mac.answer('open')
  expect(await Promise.all([receiveLinks(), receiveLinks()])).toEqual([true, true])
  expect(await receiveLinks()).toBe(true)
  const bundle = join(folder, 'Nuvro Links.app')
  expect(mac.calls('open')).toEqual(Array(2).fill({ program: 'open', args: ['-g', '-j', bundle] }))
  expect(mac.calls('plutil').map(({ args }) => args[1])).toContain('CFBundleURLTypes')

  // What AppleScript makes of the line: its text, and the link in quoted form.
  const script = readFileSync(join(bundle, 'Contents/Resources/links.applescript'), 'utf8')
  const [, text = '', rest = ''] =
    /do shell script "((?:\\.|[^"\\])*)" & quoted form of theLink & "(.*)"/.exec(script)!
  const link = `nuvro://auth?code=1'; touch ${join(folder, 'pwned')} #"$(touch ${join(folder, 'pwned')})`
  const command = text.replace(/\\(.)/g, '$1') + shellQuote(link)
  expect(JSON.parse(execFileSync('/bin/sh', ['-c', command], { encoding: 'utf8' }))).toEqual([link])
  expect([rest, existsSync(join(folder, 'pwned'))]).toEqual([' > /dev/null 2>&1 &', false])
})
