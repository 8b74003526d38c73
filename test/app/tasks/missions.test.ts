import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { fakeNuvro } from '../../fakes/nuvro/fakeNuvro'
import { launchForTest, startApplication } from '../../support/application'
import { batchProject } from '../../support/companyShape'
import { gitProject } from '../../support/gitProject'
import { answerQuestion, person } from '../../support/person'
import { takeScreenshots } from '../../support/screenshots'

test('a room starts its task, a document gets its plan, and a mission tells how it has ended', async () => {
  const task = { id: 'a1', display_id: 'TRQ-1', title: 'Sow beans', status: 'open', messages: [], events: [] }
  const { root, project } = gitProject({
    'nuvro/team/scout/MEMBER.md': '# Scout\n',
    '.nuvro/state/tasks.projection.json': JSON.stringify({
      schema: 'nuvro.task_projection.v1',
      tasks: [task],
    }),
    '.nuvro/state/missions.jsonl': '{"schema":"nuvro.mission.v1","id":"frost","objective":"fails"}\n',
  })
  const tool = fakeNuvro()
  const standIns = { ...fakeClaude().env, ...tool.env }
  const app = await startApplication({
    env: { ...standIns, TARQUEN_FAKE_PICK_DIRECTORY: root, TARQUEN_FAKE_MISSION_BLOCK: '1' },
  })
  const { composer, list, press, reads, say } = person(app.page)
  async function allowed<Answer>(asked: Promise<Answer>) {
    await answerQuestion(await app.otherWindow('Allow Nuvro action?'), 'Allow once')
    return asked
  }

  await press('Add a folder')
  await composer.waitFor()
  await list.getByText('garden', { exact: true }).click()
  await press('Expand Team')
  await list.getByText(/^scout$/i).click()
  await app.page.getByRole('heading', { name: /^scout$/i }).waitFor()
  await say('I created TRQ-1')
  await reads('TRQ-1')
  await say('do it')
  await reads('Started "Sow beans" in a chat of its own.')
  await expect
    .poll(() => tool.calls().flatMap(({ args }) => (args[0] === 'task' ? args[1] : [])), { timeout: 30_000 })
    .toEqual(['claim', 'show', 'say'])
  await say('is it done yet?')
  await reads('"Sow beans": claimed.')
  await takeScreenshots(app.page, 'linked-task')

  const block = { prompt: 'Plan the beans', documentPath: join(root, 'plan.md') }
  const { runId = '' } = await allowed(app.inPage((tarquen, block) => tarquen.runMissionBlock(block), block))
  await expect
    .poll(() => app.inPage((tarquen, run) => tarquen.getMissionBlockStatus(run), { ...block, runId }), {
      timeout: 30_000,
    })
    .toMatchObject({ stage: 'Complete', model: 'fake-mission-agent' })
  expect(project.run('worktree', 'list').split('\n')).toHaveLength(1)

  const lastLine = app.inPage(async (tarquen, root) => {
    const scope = 'mission-run'
    const { ticket = '' } = await tarquen.createActionIntentTicket({ kind: 'autonomy-policy', scope })
    const source = 'renderer-autonomy-policy'
    const ended = new Promise(resolve =>
      tarquen.onMissionEvent(({ type, line }) => type === 'exit' && resolve(line)),
    )
    const { error } = await tarquen.runMission(root, 'frost', {
      confirmAutonomyPolicy: { confirmed: true, source, scope, issuedAt: Date.now(), ticket },
    })
    return error ?? ended
  }, root)
  expect(await allowed(lastLine)).toBe('Mission frost exited with code 2.')
  expect(await app.inPage((tarquen, root) => tarquen.listReviewInboxItems(root), root)).toMatchObject({
    projectRoot: root,
    items: [],
  })

  const statusOf = (path: string) => app.inPage((tarquen, path) => tarquen.getCompanyShapeStatus(path), path)
  expect(await statusOf(join(root, 'nuvro'))).toEqual({
    schema: 'nuvro.company_shape_status.v1',
    error: 'invalid project',
  })
  expect(await statusOf(root)).toMatchObject({ projectRoot: root, verdict: 'not-ready-for-release' })
  mkdirSync(join(root, 'nuvro/features/company-shape/strategy.md'), { recursive: true })
  expect(await statusOf(root)).toMatchObject({ error: expect.stringContaining('EISDIR'), verdict: 'unknown' })
})

test('the review inbox is printed from a shell', async () => {
  const { home, root } = gitProject({ 'nuvro/features/review-inbox/items/a.md': '> status: accepted_proof' })
  const args = ['--project', root, '--no-live-authority', '--status', 'approval-referenceable']
  const script = launchForTest({ home, script: 'scripts/review-inbox-items.js', args })
  expect(await script.exited).toBe(0)
  const listing = JSON.parse(script.printed.out)
  expect(listing).toMatchObject({ totalCount: 1, items: [{ status: 'accepted-proof' }] })
  expect(listing).not.toHaveProperty('liveAuthority')
})

test('from a shell, a decision of the batch comes with what is allowed right now', async () => {
  const { home, root } = gitProject({ 'nuvro/features/review-inbox/items/a.md': '> source_task: TRQ-309' })
  batchProject(root).lanePacket('lane-d-media')
  const script = launchForTest({ home, script: 'scripts/review-inbox-items.js', args: ['--project', root] })
  expect(await script.exited).toBe(0)
  expect(JSON.parse(script.printed.out)).toMatchObject({
    items: [
      {
        currentAuthority: expect.stringMatching(/^lane-d-media; 1\/5 lanes; .*askable=true; safeToAct=false/),
      },
    ],
    liveAuthority: { statusVerdict: 'not-ready-for-release', safeToAct: false },
  })
})
