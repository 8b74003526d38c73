import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { readLaunchAgent } from '../../../src/lib/base/process/launchAgent'
import { asCloud } from '../../fakes/backend/routes/cloudEngine'
import { startFakeBackend } from '../../fakes/backend/server'
import { fakeCodex } from '../../fakes/codex/fakeCodex'
import { layDemoHome } from '../../fakes/demo/home'
import { fakeMac } from '../../fakes/mac/fakeMac'
import { fakeNuvro } from '../../fakes/nuvro/fakeNuvro'
import { launchForTest, startApplication } from '../../support/application'
import { answerQuestion, person } from '../../support/person'
import { takeScreenshots } from '../../support/screenshots'
import { temporaryFolder } from '../../support/temporaryFolder'

test('a teammate dreams, keeps working within its limit, and is taken over by its agent after a quit', async () => {
  const backend = await startFakeBackend()
  onTestFinished(backend.close)
  const home = temporaryFolder()
  layDemoHome(home)
  const ada = { projectPath: join(home, 'garden'), slug: 'ada' }
  const env = {
    ...fakeNuvro().env,
    ...fakeCodex().env,
    MEMBER_LAUNCHCTL_BIN: fakeMac().machine.program('launchctl'),
    TARQUEN_BACKEND_URL: asCloud(backend.url),
  }
  const app = await startApplication({ home, env })
  const { list, press, reads } = person(app.page)
  async function script(name: string, ...args: string[]) {
    const run = launchForTest({ home, env, script: `scripts/${name}.js`, args, cwd: ada.projectPath })
    await run.exited
    return JSON.parse(run.printed.out)
  }
  const runner = () => script('member-always-on-runner', '--member', 'ada')

  const reviews = await app.inPage(async (tarquen, ada) => {
    const { preview } = await tarquen.prepareMemberDream(ada)
    const approval = { ...ada, previewId: preview!.id, selectedSources: ['MEMBER.md'], approved: true }
    return [await tarquen.reviewMemberDream(approval), await tarquen.reviewMemberDream(approval)]
  }, ada)
  expect(reviews).toMatchObject([
    { review: { proposal: expect.stringContaining('Keep:') } },
    { error: 'This preview has already been sent' },
  ])

  expect(await runner()).toMatchObject({ ok: true, skipped: 'switch_off' })
  const switchedOn = app.inPage(async (tarquen, ada) => {
    await tarquen.setMemberSpendLimit({ ...ada, dailyCapUsd: 0 })
    const scope = 'member-loop-run'
    const { ticket, issuedAt } = await tarquen.createActionIntentTicket({ kind: 'autonomy-policy', scope })
    const source = 'renderer-autonomy-policy'
    const confirmAutonomyPolicy = Object({ confirmed: true, source, scope, issuedAt, ticket })
    return tarquen.setMemberLoopAlwaysOn({ ...ada, on: true, intervalMinutes: 90, confirmAutonomyPolicy })
  }, ada)
  await answerQuestion(await app.otherWindow('Allow Nuvro action?'), 'Allow once')
  const { state, agent } = Object(await switchedOn)
  expect(state).toMatchObject({ on: true, agentInstalled: true, desktopSchedulerPid: app.process.pid })
  const installed = await readLaunchAgent(agent.plistPath)
  expect(installed).toMatchObject({ intervalMinutes: 90, runAtLoad: true })
  expect(existsSync(installed!.strings[2]!)).toBe(true)
  expect(await runner()).toMatchObject({ skipped: 'desktop_tick_recent' })

  await press('Expand Team')
  await list.getByText(/^ada$/i).click()
  await reads('I am holding for now: Spending is off for this teammate. Raise it in Manage teammate.')

  const firstEvent = await app.inPage(async (tarquen, ada) => {
    const heard = new Promise(resolve => tarquen.onMemberOperateEvent(resolve))
    await tarquen.setMemberSpendLimit({ ...ada, dailyCapUsd: 5 })
    await tarquen.writeMemberFeedbackInbox({ ...ada, text: 'Look at the kale first' })
    return heard
  }, ada)
  expect(firstEvent).toMatchObject({ line: 'ada started working.', keepWorking: true })
  await reads(
    'Done. Changed ada.md in 1 saved change. It isn’t in the project yet: ask in a chat here to merge codex/member-operate/ada.',
  )
  await expect
    .poll(() => app.telemetry('member_always_on_run_ended').length, { timeout: 60_000 })
    .toBeGreaterThan(1)
  await takeScreenshots(app.page, 'member-keeps-working')

  await app.quit()
  const { operateStatus, receiptPath } = await runner()
  expect(operateStatus, readFileSync(receiptPath, 'utf8')).toBe('operated')
  expect(await script('member-launch-agent', '--member', 'ada', '--uninstall', '--unload')).toMatchObject({
    plistPath: agent.plistPath,
    installed: false,
  })
})
