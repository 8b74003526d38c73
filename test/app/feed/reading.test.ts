import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { FeedCardWire } from '../../../src/types'
import { fakeNuvro } from '../../fakes/nuvro/fakeNuvro'
import { FEED_FILE, feedCard, teammate } from '../../fakes/nuvro/feedFile'
import { startApplication } from '../../support/application'
import { gitProject } from '../../support/gitProject'
import { answerQuestion } from '../../support/person'
import { takeScreenshots } from '../../support/screenshots'

test('a person works through the feed from the keyboard, and the card that they read stays in its place', async () => {
  const cards = [
    feedCard('c1', { title: 'Lay a drip line', why: 'The beans get too much water.' }),
    feedCard('c2', { title: 'Give the empty bed to garlic' }),
    feedCard('post:c3', {
      kind: 'post',
      body: 'Frost on Thursday.',
      replies: [{ id: 'r1', author: teammate('Ava'), text: 'I can cover the beans.', at: '' }],
    }),
    ...Array.from({ length: 50 }, (_, at) =>
      feedCard(`old${at}`, { kind: 'update', body: 'Watered. '.repeat(at) }),
    ),
  ]
  const { root } = gitProject({
    'nuvro/team/ava/MEMBER.md': '# Ava\n',
    [FEED_FILE]: JSON.stringify({ cards }),
  })
  const tool = fakeNuvro()
  // Its cards would come first.
  tool.fail({ 'feed setup': 'refuses' })
  const { page, otherWindow } = await startApplication({
    env: { ...tool.env, TARQUEN_FAKE_PICK_DIRECTORY: root },
  })
  const button = (name: string) => page.getByRole('button', { name, exact: true }).first()
  const card = (id: string) => page.locator(`[id="card-${id}"]`)
  const topOf = async (id: string) => Math.round((await card(id).boundingBox())!.y)
  const calls = (verb: string) => tool.calls().flatMap(({ args }) => (args[1] === verb ? args.join(' ') : []))
  const hasRun = (line: string) =>
    expect.poll(() => calls(line.split(' ')[1]!), { timeout: 20_000 }).toContain(line)
  const keys = (letters: string) => page.keyboard.type(letters)
  function teamAdds(...added: FeedCardWire[]): void {
    const feed = JSON.parse(readFileSync(join(root, FEED_FILE), 'utf8'))
    writeFileSync(join(root, FEED_FILE), JSON.stringify({ ...feed, cards: [...added, ...feed.cards] }))
  }
  // The team came with the folder.
  const question = otherWindow('Trust this folder?')
  await button('Add a folder').click()
  await answerQuestion(await question, 'Trust folder')
  await button('Element').click()
  await button('Do this: Ava').waitFor()

  // Neither the decision before it nor the cards that come in above move the next card.
  await keys('j')
  const place = await topOf('c2')
  await keys('a')
  await hasRun('feed decide --json -- c1 approve')
  await page.getByRole('region', { name: 'Working' }).getByText('Lay a drip line').waitFor()
  expect(await topOf('c2')).toBe(place)
  teamAdds(feedCard('n1'), feedCard('n2'))
  await page.getByRole('button', { name: /^\d new$/ }).waitFor()
  await card('n1').waitFor({ state: 'attached' })
  await card('c1').waitFor({ state: 'detached' })
  expect(await topOf('c2')).toBe(place)

  // Nor does a head that grows.
  await keys('t')
  await button('Ava').waitFor()
  await expect.poll(() => topOf('c2')).toBe(place)
  await keys('t')

  // Letters in a talk are words, not decisions.
  await keys('e')
  await keys('a tax, never more\n')
  await card('c2').getByText('The team will remember').waitFor()
  await button('Make it smaller').click()
  await card('c2').getByText('A first step: Give').waitFor()
  await card('c2').getByRole('textbox').fill('@')
  await page.keyboard.press('Escape')
  await keys(' @a\nAnd you?\n')
  await card('c2').getByText('From where I stand').waitFor()
  // The talk has outgrown the screen, and its field is still on it.
  const field = (await card('c2').getByRole('textbox').boundingBox())!
  const list = (await page.locator('.feed-scroller').boundingBox())!
  expect(field.y + field.height).toBeLessThanOrEqual(list.y + list.height)
  await takeScreenshots(page, 'feed-talk')
  await page.keyboard.press('Escape')
  expect(calls('decide')).toHaveLength(1)

  await keys('jx')
  await card('post:c3').getByText('Dismissed').waitFor()
  await keys('x')
  await hasRun('feed dismiss --undo --json -- post:c3')
  await card('post:c3')
    .locator('[data-do-this]')
    .evaluate((press: { click(): void }) => {
      press.click()
      press.click()
    })
  await card('post:c3').getByText('Working on it').waitFor()
  expect(calls('work')).toEqual(['feed work --reply r1 --json -- post:c3'])

  // What is typed while a reply is being sent stays.
  await card('post:c3').getByRole('button', { name: 'Reply' }).click()
  await keys('Thank you\nAnd the peas?')
  await card('post:c3').getByText('Thank you').waitFor()
  expect(await card('post:c3').getByRole('textbox').inputValue()).toBe('And the peas?')
  await page.keyboard.press('Escape')

  await button('Ask for ideas').click()
  await page.getByRole('article', { name: 'Write down what changed this week' }).waitFor()
  await page.getByRole('textbox', { name: 'Tell or ask the team' }).fill('Who has the spade?')
  await page.keyboard.press('Enter')
  await page.getByText('I would try it small first').waitFor()
  await page.keyboard.press('Escape')
  await keys('t')
  await button('Ava').click()
  await hasRun('feed member --json -- off ava')

  // Older pages come by themselves, and only the cards near the screen are on the page.
  await page.mouse.move(700, 500)
  await expect
    .poll(() => page.mouse.wheel(0, 2000).then(() => card('old49').count()), { timeout: 60_000 })
    .toBe(1)
  expect(await card('c2').count()).toBe(0)

  // A key decides about nothing that is out of sight: it only brings the card back.
  await keys('k')
  const chosen = (await page.locator('[data-card-id]:focus').getAttribute('data-card-id'))!
  // In one look: a card that leaves the page between two would be waited for.
  const isInSight = () =>
    card(chosen).evaluateAll((cards: { getBoundingClientRect(): { top: number } }[]) =>
      cards.some(shown => shown.getBoundingClientRect().top > 0),
    )
  await expect.poll(() => page.mouse.wheel(0, 2000).then(isInSight)).toBe(false)
  const dismissed = calls('dismiss').length
  // Waits until the scrolling has ended.
  await page.locator('[data-card-id]').last().hover()
  await keys('x')
  await expect.poll(isInSight).toBe(true)
  expect(calls('dismiss')).toHaveLength(dismissed)
})
