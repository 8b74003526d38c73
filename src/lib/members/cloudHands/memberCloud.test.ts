import { chmodSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { writeTree } from '../../../../test/support/cloudFolders/trees'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { readJsonLinesFile } from '../../base/files/jsonLinesFile'
import { memberCloudLogPath, readMemberCloudLink } from './cloudLink'
import { runMemberCloud } from './memberCloud'

const TOOL = '#!/bin/sh\n[ "$3" = hang ] && exec sleep 60\nprintf "%s|" "$@"\necho careful >&2\nexit 3\n'

function linkedScout(profile = '---\ncloud: "acme"\ncloud_workspace: W-1\n---\n') {
  const root = temporaryFolder()
  writeTree(root, { 'nuvro/team/scout/MEMBER.md': profile, nuvro_tool: TOOL })
  const nuvroBin = join(root, 'nuvro_tool')
  chmodSync(nuvroBin, 0o755)
  async function call(words: string, timeoutMs?: number) {
    const printed = { out: '', err: '' }
    const code = await runMemberCloud(['--root', root, '--member', 'scout', ...words.split(' ')], {
      nuvroBin,
      write: text => (printed.out += text),
      fail: text => (printed.err += text),
      timeoutMs,
    })
    return { code, ...printed }
  }
  return { root, call, log: () => readJsonLinesFile(memberCloudLogPath(root, 'scout')) }
}

test('calls go to the linked business, come back as they are, and are logged', async () => {
  const { call, log } = linkedScout()
  const long = 'x'.repeat(400)
  expect(await call(`run echo ${long}`)).toEqual({
    code: 3,
    out: `computer|run|echo ${long}|--business|acme|--workspace|W-1|`,
    err: 'careful\n',
  })
  expect((await call('cat a b')).out).toContain('cat|a|b|--business')
  expect(await call('run hang', 50)).toEqual({
    code: 1,
    out: '',
    err: expect.stringMatching(/^The cloud computer could not be reached: /),
  })
  expect(await log()).toMatchObject([
    { business: 'acme', action: 'run', detail: `echo ${long}`.slice(0, 300), exitCode: 3 },
    { action: 'cat', detail: 'a b' },
    { exitCode: 1 },
  ])
})

test.each([
  ['--member ../scout ls', 'Say which member'],
  ['--business other ls', 'Use run, ls, cat or status.'],
  ['--member other ls', 'other is not linked to a cloud business.'],
  ['run ls --business other', 'scout is linked to acme only.'],
  ['ls --workspace=other', 'scout is linked to acme only.'],
  ['run', 'Give a command to run.'],
  ['cat ', 'Give a file path.'],
])('"%s" is refused and leaves no trace', async (words, refusal) => {
  const { call, log } = linkedScout()
  expect(await call(words)).toEqual({ code: 2, out: '', err: expect.stringContaining(refusal) })
  expect(await log()).toEqual([])
})

test.each([
  ['---\r\ncloud: acme\r\ncloud_workspace: a_b\r\n---\r\n', { business: 'acme', workspace: '' }],
  ['---\ncloud: Acme\n---\n', null],
  ['---\ncloud: acme # ours\n---\n', null],
  ['\n---\ncloud: acme\n---\n', null],
])('the profile %j links to %j', async (profile, link) => {
  expect(await readMemberCloudLink(linkedScout(profile).root, 'scout')).toEqual(link)
})
