import { expect, test } from 'vitest'
import { taskProofLooksMeaningful, taskProofState } from './taskProof'

test.each([
  [false, 'proof required', [undefined, ' \n ']],
  [false, 'proof must name what', ['LGTM', 'Looks   good', 'approved']],
  [true, 'proof names a command', ['npm run smoke', 'qv --fast', 'nuvro  task list', 'pytest passed']],
  [true, 'proof names human/customer approval', ['Approved by the owner', 'the customer replied']],
  [true, 'proof names a verifier result', ['test passed', 'typecheck exit0', `green${'.'.repeat(80)}build`]],
  [
    true,
    'proof names a receipt or artifact path',
    ['ran ./qv status', 'see "/tmp/a.png"', 'nuvro/runs/x.json'],
  ],
  [true, 'proof names a receipt or artifact', ['screenshot in src/view', 'bytes=12 package.json']],
  [
    false,
    'proof needs concrete evidence',
    ['done.', 'tests passed', 'nuvro/runs/', 'and/or', 'screenshot attached', 'changed scripts/deploy.sh'],
  ],
  [false, 'proof needs concrete evidence', [`build${'.'.repeat(81)}green`, 'curly leaves']],
])('%s: %s', (ok, reason, proofs) => {
  for (const proof of proofs) {
    expect(taskProofState(proof), proof).toEqual({
      ok,
      reason: ok ? reason : expect.stringContaining(reason),
    })
    expect(taskProofLooksMeaningful(proof)).toBe(ok)
  }
})
