import { expect, onTestFinished, test, vi } from 'vitest'
import { worldAtWork } from '../../../../test/support/worldAtWork'
import type { WorldCampaign } from '../../../types'
import { featureDraftKey } from './featurePlaces'
import { ready } from './freshness'
import { membersOf } from './team'
import { createVisit } from './visit'
import { claimedPlaces } from './workBoard'

async function visiting() {
  const world = worldAtWork()
  const writeTasks = (generated_at: string) =>
    world.project.write({
      '.nuvro/state/tasks.projection.json': JSON.stringify({
        ...{ schema: 'nuvro.task_projection.v1', workspace_root: world.root, generated_at },
        tasks: ['T-1', 'T-2', 'T-2'].map(id => ({
          id,
          title: 'Valve',
          status: 'claimed',
          claimed_by: 'ada',
          current_version: 1,
        })),
      }),
    })
  writeTasks('2026-03-01')
  const page = { isVisible: true }
  const onOpenChat = vi.fn(async () => ({ ok: true as const }))
  const visit = createVisit({
    bridge: world.tarquen,
    projectId: 'garden',
    draftCache: new Map(),
    onOpenChat,
    isVisible: () => page.isVisible,
  })
  onTestFinished(visit.around.enter())
  await visit.reload()
  return { ...world, ...visit, page, onOpenChat, writeTasks, ada: membersOf(visit.team.state.getState())[0]! }
}

test('an answer is dropped once the window is hidden or the member no longer selected', async () => {
  const { team, page, ada } = await visiting()
  team.select(ada)
  const hidden = team.readProfile(ada)
  page.isVisible = false
  await hidden
  expect(team.state.getState().profile).toEqual({ status: 'loading' })
  page.isVisible = true
  const left = team.readProfile(ada)
  team.select()
  await left
  expect(team.state.getState().profile).toBeUndefined()
})

test('a passage joins the request only while it fits and its file is unchanged', async () => {
  const { around, features, project, onOpenChat, ada } = await visiting()
  const frost = ready(features.state.getState().places)!.features[0]!
  features.open(frost)
  await features.readFeatureContext(frost)
  const idea = ready(features.state.getState().context)!.sections[0]!
  const add = (passage: string) =>
    features.addPassage(frost, idea, passage).then(() => features.state.getState().passageProblem)
  expect(await add('Warn')).toBe('')
  expect(await add(' ')).toBe('Select text from this file first.')
  expect(await add('x'.repeat(1750))).toBe('The passage is too long for this request. Select less text.')
  project.write({ 'nuvro/features/frost/idea.md': 'Never mind.' })
  expect(await add('evening')).toBe('The file changed or could not be read. Read the feature context again.')
  expect(around.draftOf(featureDraftKey(frost, 'text'))).toBe('From nuvro/features/frost/idea.md:\nWarn')

  project.write({ 'nuvro/features/frost/build.md': 'Begun.' })
  await features.sendFeatureRequest(frost, ada)
  expect(around.state.getState().chatError).toMatch(/^Feature or teammate could not be confirmed/)
  expect(onOpenChat).not.toHaveBeenCalled()
})

test('a task goes to its claimant only from the projection that the board shows', async () => {
  const { around, work, onOpenChat, writeTasks, ada } = await visiting()
  const [task, ...ambiguous] = claimedPlaces(work.state.getState())
  expect(ambiguous).toEqual([])
  work.select(task)
  await work.openTaskClaimant(task!, ada)
  writeTasks('2026-03-02')
  await work.openTaskClaimant(task!, ada)
  expect(onOpenChat.mock.calls).toEqual([
    [ada, expect.any(Function), { kind: 'task', id: 'T-1', title: 'Valve' }],
  ])
  expect(around.state.getState().chatError).toMatch(/^The recorded claim could not be confirmed/)
})

test('a live reading that fails binds the window anew only when the team can’t be read either', async () => {
  const { talk, tarquen, refresh, ada } = await visiting()
  const bind = vi.spyOn(tarquen, 'setActiveGoogleProject')
  const live = vi.spyOn(tarquen, 'worldLocalLive').mockResolvedValue({ ok: false, error: 'Unavailable' })
  vi.spyOn(tarquen, 'worldTalkStart').mockResolvedValue({ ok: true } as never)
  talk.turnTo(ada)
  talk.type('Hello')
  await talk.sendTalkMessage()
  const beat = async () => {
    const reads = live.mock.calls.length
    refresh()
    await vi.waitUntil(() => live.mock.calls.length > reads)
    await new Promise(resolve => setTimeout(resolve, 20))
  }
  for (let beats = 0; beats < 3; beats++) await beat()
  expect([bind.mock.calls.length, talk.state.getState().inFlight?.slug]).toEqual([0, ada.slug])

  vi.spyOn(tarquen, 'worldLocalRoster').mockResolvedValue({ ok: false, error: 'Select a project' } as never)
  for (let beats = 0; beats < 10; beats++) await beat()
  expect(bind).toHaveBeenCalledOnce()
})

test('halls that could not be read come with a later refresh, and outlast a failed one', async () => {
  const { team, tarquen, refresh } = await visiting()
  const hall = { id: 'wilt' } as WorldCampaign
  const read = vi.spyOn(tarquen, 'worldLocalCampaigns').mockResolvedValue({ ok: true, campaigns: [hall] })
  refresh()
  await vi.waitUntil(() => team.state.getState().campaigns.includes(hall))
  read.mockResolvedValue({ ok: false, error: 'Campaigns unavailable' })
  await team.loadCampaigns()
  expect(team.state.getState().campaigns).toEqual([hall])
})
