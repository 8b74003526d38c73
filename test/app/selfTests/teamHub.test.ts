import { existsSync, readFileSync } from 'node:fs'
import { expect } from 'vitest'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { fakeCodex } from '../../fakes/codex/fakeCodex'
import { fakeNuvro } from '../../fakes/nuvro/fakeNuvro'
import { runSelfTests, type SelfTestPlace } from '../../support/selfTests'

function hire({ write }: SelfTestPlace, ...names: string[]): void {
  for (const name of names)
    write(
      `garden/nuvro/team/${name.toLowerCase().replace(' ', '-')}/MEMBER.md`,
      `---\nname: ${name}\n---\n# ${name}\n`,
    )
}

const gardeners = (count: number) => Array.from({ length: count }, (_, place) => `Gardener ${place}`)

function leavesItsReceipt(result: { receiptPath: string; screenshot: { path: string } }): void {
  expect(JSON.parse(readFileSync(result.receiptPath, 'utf8'))).toEqual(result)
  expect(existsSync(result.screenshot.path)).toBe(true)
}

const ALIEN_LINE =
  'Alien test. Run for 5 minutes and prove Commander is a live orchestrator. Show Intent, Action, State, Next, Proof now. Create/reuse one task only if needed. Launch one child only if needed. Keep this room updated while it runs. End with exact proof.'

const TASKS = [
  { title: 'Choose the seed shop', status: 'claimed', claimed_by: 'ana' },
  // The run knows this work by its title and its goal. The Commander takes it up, since it was filed for the same line.
  {
    title: 'Alien orchestrator proof',
    objective: 'test live orchestration',
    status: 'open',
    messages: [{ content: `Input: ${ALIEN_LINE} Operating source: command.` }],
  },
].map((task, place) => ({ id: `t${place}`, display_id: `TRQ-${place + 1}`, messages: [], ...task }))

runSelfTests({
  'a hub that is switched off fails, and leaves its receipt all the same': {
    name: 'TEAM_HUB_REAL_SURFACE',
    prepare({ env }) {
      env.TARQUEN_TEAM_HUB_REAL_SURFACE_SMOKE_TIMEOUT_MS = '5000'
      return leavesItsReceipt
    },
    result: { ok: false, error: 'Team surface did not open' },
  },
  'nine members are too few': {
    name: 'TEAM_HUB_REAL_SURFACE',
    allSurfaces: true,
    prepare(place) {
      // The hub must have opened by then, also on a busy machine.
      place.env.TARQUEN_TEAM_HUB_REAL_SURFACE_SMOKE_TIMEOUT_MS = '18000'
      hire(place, ...gardeners(9))
    },
    result: { ok: false, error: 'Team roster did not load 10+ rows' },
  },
  'the hub lists ten members and opens the one that is pressed': {
    name: 'TEAM_HUB_REAL_SURFACE',
    allSurfaces: true,
    prepare(place) {
      Object.assign(place.env, fakeNuvro().env, {
        TARQUEN_TEAM_HUB_REAL_SURFACE_SMOKE_EXPECT_MEMBER: 'gardener-1',
      })
      hire(place, ...gardeners(10))
      return leavesItsReceipt
    },
    result: {
      ok: true,
      rosterCount: 10,
      alwaysOnCount: 10,
      moreCollapsed: true,
      memberActivitySlug: 'gardener-0',
      memberClickWorkbenchOk: true,
      channelFeedCount: 8,
      // The channel is folded.
      expectedChannelMemberVisible: false,
      expectedChannelTextVisible: null,
    },
  },
  'a member is trained, the Commander hands over work, and a typed task is stopped': {
    name: 'TEAM_HUB_COMMAND',
    allSurfaces: true,
    prepare(place) {
      const codex = fakeCodex()
      codex.answer({
        'User input: Alien test': 'Exact proof: fake Codex worker completed Alien orchestrator proof',
        'User input: Needs input': 'I need your approval to go on.',
      })
      Object.assign(place.env, fakeNuvro().env, fakeClaude().env, codex.env, {
        TARQUEN_TEAM_HUB_COMMAND_SMOKE_PROJECT_PATH: place.project.path,
        TARQUEN_TEAM_HUB_COMMAND_SMOKE_TIMEOUT_MS: '150000',
        TARQUEN_TEAM_HUB_COMMAND_SMOKE_ROOM_TITLE: 'Choose the seed shop',
        TARQUEN_TEAM_HUB_COMMAND_SMOKE_APPROVAL_TITLE: 'Choose the seed shop',
      })
      hire(place, 'Ana', 'Authority Owner')
      place.write('garden/.nuvro/state/tasks.projection.json', {
        schema: 'nuvro.task_projection.v1',
        workspace_root: place.project.path,
        tasks: TASKS,
      })
    },
    result: {
      ok: true,
      claimedBy: 'authority-owner',
      taskStatus: 'failed',
      roomBriefingOk: true,
      approvalOk: true,
      commanderAlienQueueDecisionOk: true,
    },
  },
})
