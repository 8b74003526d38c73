import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { gitProject } from '../../../../test/support/gitProject'
import { OPERATE_SCHEMA, type OperatePayload } from './payload'
import { readLatest, writeOperatePayload } from './writePayload'

function receipts(feedTool?: string, env: NodeJS.ProcessEnv = {}) {
  const { root, git, home, project } = gitProject()
  const TUSKEL_BIN = join(home, 'feed')
  if (feedTool) writeFileSync(TUSKEL_BIN, `#!/bin/sh\n${feedTool}`, { mode: 0o755 })
  const write = (fields: Partial<OperatePayload> = {}) =>
    writeOperatePayload(
      { root, git, env: { PATH: process.env.PATH, TUSKEL_BIN, ...env } },
      {
        ...{
          schema: OPERATE_SCHEMA,
          member: 'ada',
          mode: 'execute',
          ok: true,
          status: 'needs_user',
          reason: 'why',
          ending: 'needs_person',
        },
        ...{ receipt_path: join(root, 'r.json'), started_at: '', finished_at: '2026-03-04T23:59:30.000Z' },
        ...fields,
      },
    )
  return { root, project, write }
}

test("the latest file carries the member's state on, but not why an older tick ended", async () => {
  const { root, project, write } = receipts()
  project.write({ 'nuvro/team/ada/MEMBER.md': '# Ada\n' })
  await write({ progress_head: 'abc', error: 'Old', budget_hold: {}, execution_worktree: { path: '/a' } })
  const { member_log_path } = await write({ status: 'skipped', execution_worktree: null })
  const latest = await readLatest(root, 'ada')
  expect(latest).toMatchObject({ status: 'skipped', progress_head: 'abc', execution_worktree: null })
  expect([latest.error, latest.budget_hold]).toEqual([undefined, undefined])
  expect(readFileSync(String(member_log_path), 'utf8')).toMatch(
    /^# ada — 2026-03-04\n\n- 23:59 operate needs_user - receipt: r.json - .*\n- 23:59 operate skipped .*\n$/,
  )
})

test('a member who was archived during the run gets no new folder', async () => {
  const { root, write } = receipts()
  expect(await write()).toMatchObject({ member_log_path: null })
  expect(existsSync(join(root, 'nuvro/team/ada'))).toBe(false)
})

test('a log that cannot be written costs nothing else; a receipt does', async () => {
  const { root, project, write } = receipts()
  project.write({ 'nuvro/team/ada/logs': '' })
  await expect(write({ receipt_path: join(root, 'README.md/r.json') })).rejects.toThrow()
  expect(await readLatest(root, 'ada')).toEqual({})
  expect(await write()).toMatchObject({ member_log_path: null })
})

test.each([
  [
    'echo "$@"',
    {},
    { ok: true, stdout: 'post team-loop ada needs user: why --kind ask --task-key member:ada\n' },
  ],
  ['echo connection refused; exit 1', {}, { ok: false, reason: 'server_unreachable' }],
  ['exit 4', {}, { reason: 'exit_4' }],
  ['exec sleep 60', { MEMBER_OPERATE_TUSKEL_POST_TIMEOUT_MS: '50' }, { reason: 'timeout', timed_out: true }],
  ['true', { MEMBER_OPERATE_TUSKEL_POST: '0' }, { attempted: false, reason: 'disabled' }],
])('the feed tool: %s', async (lines, env, post) => {
  expect((await receipts(lines, env).write()).external_tuskel_post).toMatchObject(post)
})
