import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { isPidAlive } from '../../../src/lib/base/process/processIdentity'
import { startFakeBackend } from '../../fakes/backend/server'
import { fakeCodex } from '../../fakes/codex/fakeCodex'
import { fakeMac } from '../../fakes/mac/fakeMac'
import { startApplication } from '../../support/application'
import { fakeHomePlayer, PATIENT } from '../../support/homePlayerAtWork'
import { person, signedInHome, vineyard } from '../../support/person'
import { takeScreenshots } from '../../support/screenshots'

test('a person sets Olni up, has a reply drafted, and keeps a private message on the Mac', async () => {
  const olni = await fakeHomePlayer()
  const backend = await startFakeBackend()
  onTestFinished(backend.close)
  const home = signedInHome()
  mkdirSync(join(home, '.tarquen'))
  const folder = vineyard()
  mkdirSync(join(folder, 'nuvro/team/scout'), { recursive: true })
  writeFileSync(join(folder, 'nuvro/team/scout/MEMBER.md'), '---\nname: Scout\n---\n')
  writeFileSync(
    join(home, '.tarquen/projects.json'),
    JSON.stringify([{ id: 'p1', name: 'vineyard', path: folder }]),
  )
  const { page, quit } = await startApplication({
    home,
    env: {
      ...olni.env,
      ...fakeCodex().env,
      ...fakeMac().env,
      TARQUEN_BACKEND_URL: backend.url,
      TARQUEN_START_VIEW: '',
    },
  })
  const { chat, press, say } = person(page)
  const teammate = (slug: string) => page.locator(`[data-member="${slug}"]`)

  olni.behave({ pip: 'dies' })
  const card = page.getByRole('region', { name: 'Olni' })
  await card.getByRole('button', { name: 'Set up' }).click()
  await card.getByText('Olni could not be set up. Try again.').waitFor()
  await takeScreenshots(page, 'olni-failed')
  olni.behave({})
  await card.getByRole('button', { name: 'Try again' }).click()
  await teammate('home-player').click({ timeout: 60_000 })

  const savedMail = () => readFileSync(join(home, '.tarquen/inbox-cache.json'), 'utf8')
  await expect.poll(savedMail, PATIENT).toContain('Lunch Thursday?')
  await say('Decline the lunch and the tasting')
  const draft = chat.getByRole('region', { name: 'Draft' })
  await draft.getByText('Draft to Maya Okafor · Re: Lunch Thursday?').waitFor()
  await draft.getByText(/may have added a reason.*My week is already full/).waitFor()
  await chat.getByText('1 answer so far. Nothing left this Mac.').waitFor()
  await takeScreenshots(page, 'olni-draft')
  await draft.getByRole('button', { name: /^Jonas Weber/ }).click()
  await chat.getByRole('log').getByText('Hi Jonas,').waitFor()

  await teammate('scout').click()
  await chat.getByText('Nothing left this Mac.').waitFor({ state: 'hidden' })
  olni.behave({ replies: [{ kind: 'private', when: 'first', hangs: true }] })
  await say('Prune the first row')
  await chat.getByText('Olni reads it first').waitFor()
  await say('Then the second')
  await expect.poll(() => chat.getByRole('log').innerText(), PATIENT).toMatch(/first row.*the second/s)
  await say('Move my dentist appointment')
  await chat.getByText('This looks private').waitFor()
  await page.reload()
  await teammate('scout').click()
  await chat.getByText('This looks private').waitFor()
  await takeScreenshots(page, 'olni-held')
  await press('Ask Olni instead')
  await chat
    .getByRole('log')
    .getByText(/^I am here, on your Mac.*reply\.$/)
    .waitFor()
  expect(olni.requests('answer').at(-1)?.messages.at(-1)?.content).toBe('Move my dentist appointment')

  await teammate('scout').click()
  // Olni's own chat says the same as Scout's is about to.
  await chat.getByText('Nothing left this Mac.').waitFor({ state: 'hidden' })
  await chat.getByRole('button', { name: 'Settings of Scout' }).click()
  await chat
    .locator('.members-choice')
    .getByRole('button', { name: /^Engine/ })
    .click()
  await page.getByRole('menuitemradio', { name: 'Olni model' }).click()
  await chat.getByText('Nothing left this Mac.').waitFor()
  await say('Who can see my dentist bill?')
  await chat.getByText('4 answers so far.').waitFor()
  expect(olni.requests('answer').at(-1)?.messages[0]?.content).toMatch(/^You are Scout,/)
  expect(JSON.stringify(backend.requests)).not.toMatch(/dentist|Decline the lunch/)

  await quit()
  const inProject = readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter(entry => entry.isFile())
    .map(({ parentPath, name }) => readFileSync(join(parentPath, name), 'utf8'))
  expect(inProject.join()).not.toMatch(/dentist|Decline the lunch/)
  await expect.poll(() => olni.calls('serve').filter(({ pid }) => isPidAlive(pid)), PATIENT).toEqual([])
})
