import { mkdirSync, readdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { fakeClaude, fakeClaudeBin } from '../fakes/claude/fakeClaude'
import { hasRealEngine } from '../support/hasRealEngine'
import { newChat, openVineyard, person } from '../support/person'
import { takeScreenshots } from '../support/screenshots'

test('a chat that cannot be saved says so, and is saved once that works', async () => {
  const { home, inPage, page } = await openVineyard(fakeClaude())
  const { chat, reads, say } = person(page)
  const [project] = await inPage(tarquen => tarquen.listProjects())
  const folder = join(home, '.tarquen/threads', project!.id)
  rmSync(folder, { recursive: true, force: true })
  mkdirSync(join(folder, '..'), { recursive: true })
  writeFileSync(folder, 'in the way')
  await say('Keep this')
  await reads('You said: Keep this')
  const notice = chat.getByText('This chat isn’t saved')
  await notice.waitFor()
  await takeScreenshots(page, 'unsaved-chat')
  rmSync(folder)
  await notice.waitFor({ state: 'detached' })
  expect(readdirSync(folder)).toHaveLength(1)
})

test.skipIf(hasRealEngine)('that no engine can answer is said before the first message', async () => {
  const { home, page } = await openVineyard({})
  const { chat, press } = person(page)
  const notice = chat.getByText('No engine is ready')
  await notice.waitFor()
  await takeScreenshots(page, 'no-engine')
  mkdirSync(join(home, '.local/bin'), { recursive: true })
  symlinkSync(fakeClaudeBin, join(home, '.local/bin/claude'))
  await press('Check again')
  await notice.waitFor({ state: 'detached' })
})

test('no link in an answer takes the page away', async () => {
  const { page } = await newChat('Claude')
  const { chat, reads, say } = person(page)
  const targets = ['', '?a=1', 'index.html', '#top', 'http:index.html', 'file:index.html']
  await say(`${targets.map((target, at) => `[link${at}](${target})`).join(' ')} ![link6](javascript:void(0))`)
  const answer = chat.getByRole('article', { name: 'Nuvro' })
  await answer.getByText('link6', { exact: true }).waitFor()
  await page.evaluate(`
    window.navigations = []
    navigation.onnavigate = event => {
      navigations.push(event.destination.url)
      event.preventDefault()
    }`)
  for (let at = 0; at <= targets.length; at++) await answer.getByText(`link${at}`, { exact: true }).click()
  await say('Still there?')
  await reads('You said: Still there?')
  expect(await page.evaluate('navigations')).toEqual([])
  await page.evaluate('navigation.onnavigate = null')
})

test('the running time stands once: at the reply, or at the composer while the reply is out of sight', async () => {
  const { page } = await newChat('Claude')
  const { chat, say } = person(page)
  const times = chat.getByText(/^\d+s$/).filter({ visible: true })
  await say('streams 1000')
  await chat.getByText('word999').waitFor()
  await page.getByRole('button', { name: 'Send' }).waitFor()
  await say('sleeps')
  await chat.getByText('Working').waitFor()
  expect(await times.count()).toBe(1)
  await chat.hover()
  await page.mouse.wheel(0, -100_000)
  await page
    .getByRole('region', { name: 'New message' })
    .getByText(/^\d+s$/)
    .waitFor()
})
