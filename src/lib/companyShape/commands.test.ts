import { execFileSync } from 'node:child_process'
import { expect, test } from 'vitest'
import { buildLaneHumanApprovalHandoff, buildLaneHumanHoldHandoff } from './handoffs/laneHandoffs'

/** The arguments that a real shell passes to the program. */
const wordsOf = (command: string) =>
  execFileSync('sh', ['-c', `printf '%s\\0' ${command}`], { encoding: 'utf8' }).split('\0')

test.each(['lane-a; echo owned', '$(echo owned) `echo owned` $HOME', "a\"b\\ 'c' !! *\nd"])(
  'the lane id %j of a receipt stays one word in a shell',
  laneId => {
    const approval = buildLaneHumanApprovalHandoff(laneId)!
    expect(wordsOf(approval.approvalNoteCommand).slice(4, -1)).toEqual([approval.approvalNoteText])
    expect(wordsOf(approval.nextCommandAfterTaskNote).slice(4, 8)).toEqual([
      '--lane',
      laneId,
      '--approval-text',
      approval.approvalText,
    ])
    expect(wordsOf(buildLaneHumanHoldHandoff(laneId).nextCommandAfterHold)[5]).toBe(laneId)
  },
)
