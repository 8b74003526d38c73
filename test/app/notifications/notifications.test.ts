import { appendFileSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { startApplication } from '../../support/application'
import { openVineyard, person } from '../../support/person'
import { takeScreenshots } from '../../support/screenshots'

test('a reply that ends out of sight waits behind the bell, also over a restart, until its chat is opened', async () => {
  const claude = fakeClaude()
  const first = await openVineyard(claude)
  const { say, reads, press } = person(first.page)
  await say('Plan')
  await reads('You said: Plan')
  await say('sleeps')
  await expect.poll(() => claude.calls().at(-1)?.message).toContain('sleeps')
  await press('New chat')
  process.kill(claude.calls().at(-1)!.pid, 'SIGKILL')
  await first.page.getByRole('button', { name: 'Notifications, 1 unread' }).waitFor()
  await say('In sight')
  await reads('You said: In sight')
  const [project] = await first.inPage(tarquen => tarquen.listProjects())
  await first.quit()

  mkdirSync(join(project!.path!, 'nuvro/runs'), { recursive: true })
  writeFileSync(join(project!.path!, 'nuvro/runs/health-tick-1.json'), '{"ok":false,"gate":"build"}')
  appendFileSync(join(first.home, '.tarquen/notifications.jsonl'), '{"t":"row","ro')
  const { page, home, inPage, telemetry } = await startApplication({ home: first.home, env: claude.env })
  // Its row may be gone already: whatever belongs to no chat is seen with the window's focus.
  await expect
    .poll(() => readFileSync(join(home, '.tarquen/notifications.jsonl'), 'utf8'))
    .toContain('Health check failed: build')
  await person(page).press('Notifications')
  const row = page
    .getByRole('dialog', { name: 'Notifications' })
    .getByRole('button', { name: /^Plan needs you/ })
  await row.waitFor()
  await takeScreenshots(page, 'notifications')
  await row.click()
  await person(page).reads('You said: Plan')
  const noTurnIsTold = () =>
    expect
      .poll(() => inPage(tarquen => tarquen.listNotifications()))
      .not.toContainEqual(expect.objectContaining({ source: 'turn-done' }))
  await noTurnIsTold()
  expect(telemetry('turn_done_notice')).toMatchObject([{ needsUser: true, unseen: 1 }])

  const told = await inPage(async (tarquen, projectId) => {
    const chats = await tarquen.listThreads(projectId)
    const threadId = chats.find(({ title }) => title === 'In sight')!.id
    const { shown } = await tarquen.notifyTurnDone({ projectId, threadId, status: 'done' })
    return { shown, isDeleted: await tarquen.deleteThread(projectId, threadId) }
  }, project!.id)
  expect(told).toEqual({ shown: true, isDeleted: true })
  await noTurnIsTold()

  await inPage(tarquen => tarquen.notifyTurnDone({ projectId: '', threadId: '', status: 'done' }))
  await inPage(tarquen => tarquen.newWindow())
  await page.getByRole('button', { name: 'Notifications', exact: true }).waitFor()

  const { shown } = await inPage(
    (tarquen, projectId) => tarquen.notifyTurnDone({ projectId, threadId: 't', status: 'done' }),
    project!.id,
  )
  expect(shown).toBe(true)
  await inPage((tarquen, projectId) => tarquen.removeProject(projectId), project!.id)
  await noTurnIsTold()
})
