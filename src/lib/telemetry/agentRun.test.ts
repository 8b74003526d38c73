import { expect, test } from 'vitest'
import { detectAgentRun } from './agentRun'

const OWN = '/opt/nuvro/dist'
const WORKTREE = '/home/ada/site/.agent-worktrees/fix/dist'

test.each([
  ["a person's launch", OWN, {}, false, ''],
  ['said', OWN, { TARQUEN_AGENT_RUN: 'off' }, true, 'explicit'],
  [
    'denied, whatever else holds',
    WORKTREE,
    { TARQUEN_AGENT_RUN: '0', CODEX_SANDBOX: '1' },
    false,
    'explicit',
  ],
  ['a worktree', WORKTREE, {}, true, 'worktree'],
  ['a worktree on Windows', 'C:\\site\\.claude\\worktrees\\fix', {}, true, 'worktree'],
  ['a folder with a similar name', '/home/ada/my-agent-trees/dist', {}, false, ''],
  ['a sandbox', OWN, { CODEX_SANDBOX: 'seatbelt' }, true, 'sandbox'],
  ['a setting of a self-test', OWN, { TARQUEN_VOICE_SMOKE_AUDIO_FILE: '/a.wav' }, true, 'smoke'],
  ['a self-test that is off', OWN, { TARQUEN_VOICE_SMOKE: ' No ' }, false, ''],
])('whose copy this is: %s', (_, appPath, env, agentRun, reason) => {
  expect(detectAgentRun({ appPath, env })).toEqual({ agentRun, reason })
})
