import { expect, onTestFinished, test } from 'vitest'
import { signInCode } from '../../fakes/backend/routes/account'
import { startFakeBackend } from '../../fakes/backend/server'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { fakeDesktop } from '../../fakes/desktop'
import { startApplication } from '../../support/application'
import { fakeMembers } from '../../support/fakeMembers'
import { person, vineyard } from '../../support/person'
import { takeScreenshots } from '../../support/screenshots'
import { writtenChat } from '../../support/writtenChat'

async function newcomer(firstWords: string) {
  const backend = await startFakeBackend()
  onTestFinished(backend.close)
  const desktop = fakeDesktop()
  const claude = fakeClaude()
  const app = await startApplication({
    env: {
      ...claude.env,
      ...desktop.env,
      TARQUEN_BACKEND_URL: backend.url,
      TARQUEN_APP_URL: backend.url,
      TARQUEN_FAKE_PICK_DIRECTORY: vineyard(),
    },
  })
  await app.page.getByRole('textbox', { name: 'Your answer' }).waitFor()
  await app.page.getByRole('textbox', { name: 'Your answer' }).fill(firstWords)
  await app.page.keyboard.press('Enter')
  return { inPage: app.inPage, claude, desktop, page: app.page, ...person(app.page) }
}

test('a newcomer meets Nuvro, gets a first pass and signs in', async () => {
  const { page, inPage, desktop, claude, chat, press, reads, say } = await newcomer("I'm Ann")
  await reads("Good to meet you, Ann. What's your world?")
  await page.reload()
  await page.getByRole('button', { name: 'I lead a team' }).dblclick()
  await reads('Step 3 of 3')
  await takeScreenshots(page, 'first-meeting')
  await say('Plan the harvest')
  await reads('You said: Plan the harvest')
  expect(claude.calls().find(({ message }) => message)?.message).toMatch(
    /meeting Ann .*I lead a team.*\n\nPlan the harvest/s,
  )
  await page.getByRole('button', { name: 'Stop' }).waitFor({ state: 'hidden' })
  await say('And the cellar?')
  await reads('You said: And the cellar?')

  // What is meant for the cloud waits for the sign-in.
  await inPage(async (tarquen, chat) => {
    const [project] = await tarquen.listProjects()
    await tarquen.saveThread({ ...chat, projectId: project!.id, backend: 'nuvro2-fast' })
  }, writtenChat)
  await page.reload()
  await press(writtenChat.title)
  await chat.getByRole('table').waitFor()
  await say('Will it rain?')
  const queued = chat.getByText('Got it. I queued that.')
  await queued.waitFor()
  await say('And tomorrow?')
  await reads('And tomorrow?')
  await queued.waitFor()
  const storage = await page.evaluate('({ ...localStorage })')
  await chat.getByRole('button', { name: 'Sign in' }).click()
  await takeScreenshots(page, 'sign-in')
  await press('Continue in your browser')
  const field = page.getByRole('textbox', { name: 'Sign-in code' })
  await field.fill('too short')
  await page.keyboard.press('Enter')
  await page.getByText('Paste the full code from your browser.').waitFor()
  await takeScreenshots(page, 'sign-in-code')
  const code = signInCode(new URL(desktop.opened()[0]!).searchParams.get('state')!)
  await field.fill(` ${code.slice(0, 9)} ${code.slice(9)} `)
  await page.keyboard.press('Enter')
  await queued.waitFor({ state: 'hidden' })
  await reads('Will it rain? And tomorrow?')
  // After a crash the browser may have its storage as it was some seconds before.
  await page.evaluate(`void Object.assign(localStorage, ${JSON.stringify(storage)})`)
  await page.reload()
  await expect.poll(() => page.evaluate(`localStorage['tarquen:talk-first-queue:v1']`)).toBeUndefined()

  await fakeMembers(page, async tarquen => {
    const stats = { reviewedTasks: 3, prooffulReviews: 2, commits: 1204 }
    const careerXp = {
      ok: true,
      totalXp: 12500,
      todayXp: 40,
      level: 7,
      nextLevelProgress: { currentXp: 500, requiredXp: 2000 },
    }
    const profile = {
      ...(await tarquen.getCurrentOperator()),
      careerXp,
      projectScore: { score: 85, label: '', stats },
    }
    return { getCurrentOperator: async () => profile }
  })
  await press('Open profile menu')
  await page.screenshot({ path: 'test/output/profile-menu.png' })
  await page.locator('[data-profile-menu-item="Profile"]').click()
  const profile = page.getByRole('dialog', { name: 'Profile' })
  await profile.getByRole('heading', { name: 'Ann' }).waitFor()
  expect(await profile.innerText()).toMatch(
    /Level 7 · 500\/2,000 toward Level 8 · No accepted proof yet.*Good progress today/s,
  )
  await takeScreenshots(page, 'profile')
  expect(await page.getByText('Will it rain? And tomorrow?', { exact: true }).count()).toBe(1)
})

test('whoever goes straight to work gets their first turn at once', async () => {
  const { chat } = await newcomer('Plan the harvest for me')
  await chat.getByText('You said').waitFor()
  expect(await chat.innerText()).toMatch(/Plan the harvest for me.*Straight to it\. I like that\..*You said/s)
})
