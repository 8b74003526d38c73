import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { scanApps } from './installedApps'
import { openReply, resolveOpenTarget } from './openTarget'

test.each([
  ['chrome', 'Opened Google Chrome.'],
  ['"the Notes app".', 'Opened Notes.'],
  ['note', 'Opened Notes.'],
  ['ot', "I couldn't find an app called ot on this Mac."],
  ['https://example.org/', 'Opened example.org in your browser.'],
  ['example.org/report.pdf', 'Opened example.org/report.pdf in your browser.'],
  ['Budget.XLSX', "I couldn't find an app called Budget.XLSX on this Mac."],
  ['notes.txt?', "I couldn't find an app called notes.txt? on this Mac."],
  ['maya@example.org', "I couldn't find an app called maya@example.org on this Mac."],
  ['file://example.org/etc', "I couldn't find an app called file://example.org/etc on this Mac."],
  ['10.0.0.1', "I couldn't find an app called 10.0.0.1 on this Mac."],
])('%s', async (target, reply) => {
  const root = temporaryFolder()
  for (const app of ['a/Notes Pro', 'a/Suite/Google Chrome', 'b/Notes', 'c/NOTES'])
    mkdirSync(join(root, `${app}.app`), { recursive: true })
  const apps = await scanApps(['a', 'missing', 'b', 'c'].map(folder => join(root, folder)))
  expect(openReply(resolveOpenTarget(target, apps), true)).toBe(reply)
})
