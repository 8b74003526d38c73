import { expect, test } from 'vitest'
import { plainStartFailure, startFailureCode, startFailureReason } from './startFailure'

const crash = `node:internal/modules/cjs/loader:1228
  throw err;
  ^

Error [ERR_MODULE_NOT_FOUND]: Cannot find module '/Applications/Nuvro/scripts/run.js' imported from /a/b/c.js
    at Module._load (node:internal/modules/cjs/loader:1104:12) {
  code: 'MODULE_NOT_FOUND',
  requireStack: []
}

Node.js v20.20.2`
const crashLine = "Cannot find module 'run.js' imported from c.js"

test.each([
  ['the reason amid a stack', crash, crashLine, 'Update Nuvro to the latest version.'],
  ['a tick that only named its engine', 'Engine for ada: codex (from pin).', '', ''],
  [
    'line by line',
    ['warming up\r\nstill there', '\x1b[31mspawn /opt/tools/node ENOENT\x1b[0m'],
    'spawn node ENOENT',
    'Install Node.js.',
  ],
  [
    'the last line, when none looks like a reason',
    ['one', 'two https://host/a/b ./c/d'],
    'two https://host/a/b ./c/d',
    '',
  ],
  ['nothing but noise', 'Node.js v20.1.0\n    at main (x.js:1)\n}\n', '', ''],
  ['nothing', undefined, '', ''],
  ['a very long line', `cannot ${'x'.repeat(300)}`, `cannot ${'x'.repeat(193)}`, ''],
])("a dying program's reason: %s", (_, output, line, fix) => {
  expect(startFailureReason(output)).toEqual({ line, fix })
})

const unknown = { what: 'the work did not launch', fix: '', generic: true }

test.each([
  [
    'member-operate script not found',
    'app_part_missing',
    { what: 'part of Nuvro is missing', fix: 'Update Nuvro to the latest version.', generic: false },
  ],
  [
    'spawn /usr/bin/node ENOENT',
    'node_missing',
    { what: 'Node.js is missing', fix: 'Install Node.js.', generic: false },
  ],
  ['Could not start', 'did_not_launch', unknown],
  ['Rate limited by provider!', 'other', { what: 'rate limited by provider', fix: '', generic: false }],
  ['exit code 1', 'other', unknown],
  ['Task TRQ-12 failed', 'other', unknown],
  ['see /tmp/x/log', 'other', unknown],
  ['x '.repeat(46), 'other', unknown],
  ['', 'other', unknown],
])('what the owner reads of "%s" is coded %s', (raw, code, plain) => {
  expect(plainStartFailure(raw)).toEqual(plain)
  expect(startFailureCode(raw)).toBe(code)
})
