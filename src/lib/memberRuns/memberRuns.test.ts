import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import {
  latestMemberTickMtime,
  memberOperateProgressFromLine,
  runReceipt,
  safeMemberExperimentId,
} from './memberRuns'

test('the record of a run is the one it printed, else a file that is newer than the run', async () => {
  const project = temporaryFolder()
  const receipt = (output: string, tickBefore: number) => runReceipt(project, 'kim', output, tickBefore)
  expect(await latestMemberTickMtime(project, 'kim')).toBe(0)
  expect(await receipt('', 0)).toBeNull()

  mkdirSync(join(project, '.nuvro/state/member-loops'), { recursive: true })
  writeFileSync(join(project, '.nuvro/state/member-loops/kim.latest.json'), '{"from":"file"}')
  const tick = await latestMemberTickMtime(project, 'kim')
  const printed = { schema: 'nuvro.member_operate.v1', steps: [{ n: 1 }] }
  expect(await receipt(`{"early":1}\nworking\n${JSON.stringify(printed, null, 2)}\n`, 0)).toEqual(printed)
  expect(await receipt('{"schema":"other"}', 0)).toEqual({ from: 'file' })
  expect(await receipt('{"schema":"other"}', tick)).toBeNull()
})

test.each([
  ['  NUVRO_MEMBER_OPERATE_PROGRESS\t{"step":2}\n', { step: 2 }],
  ['NUVRO_MEMBER_OPERATE_PROGRESS\tnull', null],
  ['NUVRO_MEMBER_OPERATE_PROGRESS\t', null],
  ['NUVRO_MEMBER_OPERATE_PROGRESS\t{"step"', null],
  ['{"step":2}', null],
])('the output line %j tells the progress %j', (line, progress) => {
  expect(memberOperateProgressFromLine(line)).toEqual(progress)
})

test.each([
  [' exp-12ab ', { ok: true, id: 'exp-12ab' }],
  ['exp_1', { ok: false, error: 'invalid experiment id' }],
  [' ', { ok: false, error: 'experiment id required' }],
])('the experiment %j is %j', (value, checked) => {
  expect(safeMemberExperimentId(value)).toEqual(checked)
})
