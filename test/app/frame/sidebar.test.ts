import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { fakeMac } from '../../fakes/mac/fakeMac'
import { startApplication } from '../../support/application'
import { answerQuestion, person } from '../../support/person'
import { takeScreenshots } from '../../support/screenshots'
import { showAllSurfaces } from '../../support/surfaces'
import { temporaryFolder } from '../../support/temporaryFolder'
import { writtenChat } from '../../support/writtenChat'

const DAY = 86_400_000

/** Three projects, of which the first has chats, and a folder that is no project yet. */
async function estate() {
  const home = temporaryFolder()
  const write = (file: string, content: unknown) => {
    mkdirSync(dirname(join(home, file)), { recursive: true })
    writeFileSync(join(home, file), JSON.stringify(content))
  }
  const projects = ['vineyard', 'cellar', 'shop'].map(name => ({
    id: name,
    name,
    kind: 'local',
    path: join(home, name),
    addedAt: 1,
  }))
  for (const folder of ['vineyard', 'cellar', 'shop', 'code/orchard'])
    mkdirSync(join(home, folder), { recursive: true })
  write('.tarquen/projects.json', projects)
  const chat = (projectId: string, id: string, title: string, days: number, fields = {}) =>
    write(`.tarquen/threads/${projectId}/${id}.json`, {
      ...writtenChat,
      id,
      projectId,
      title,
      updatedAt: Date.now() - days * DAY,
      ...fields,
    })
  chat('vineyard', 'water', writtenChat.title, 0.1)
  chat('vineyard', 'frost', 'Frost warnings for the young vines on the slope', 2)
  chat('vineyard', 'old', 'Harvest of last year', 300, { archivedAt: 1 })
  chat('cellar', 'barrels', 'Barrels', 9, {
    messages: [{ id: 'm', role: 'user', text: 'When do the leases of the oak barrels end?' }],
  })
  const app = await startApplication({ home, env: fakeClaude().env })
  const { page } = app
  const saved = () =>
    JSON.parse(readFileSync(join(home, '.tarquen/projects.json'), 'utf8')).map(
      ({ name }: { name: string }) => name,
    )
  return {
    ...person(page),
    app,
    page,
    saved,
    project: (id: string) => page.locator(`[data-project-row-id="${id}"]`),
    row: (id: string) => page.locator(`[class*="group/thread"][data-thread-id="${id}"]`),
    tabs: page.locator('[data-chrome-tab]'),
    choose: (name: string) => page.getByRole('menuitem', { name }).click(),
  }
}

test('a person orders, names, adds and switches projects', async () => {
  const { app, page, project, row, saved, choose, press } = await estate()
  await row('water').waitFor()
  await project('vineyard').hover()
  await project('vineyard').getByTitle('More').click()
  await page.screenshot({ path: 'test/output/project-menu.png', animations: 'disabled' })
  expect(await row('old').count()).toBe(0)
  await choose('Show archived chats (1)')
  await row('old').waitFor()
  await project('vineyard').click({ button: 'right' })
  await choose('Hide archived chats')
  await row('water').click({ button: 'right' })
  await choose('Archive')
  await row('frost').locator(':focus').waitFor()
  await press('Show archived chats')
  await row('water').waitFor()

  await project('cellar').click({ button: 'right' })
  await choose('Rename project')
  await page.getByRole('textbox', { name: 'Project name' }).and(page.locator(':focus')).waitFor()
  await page.keyboard.type('Wine cellar\n')
  await project('cellar').getByText('Wine cellar').waitFor()
  await project('cellar').dragTo(project('shop'), { targetPosition: { x: 60, y: 28 } })
  await expect.poll(saved).toEqual(['vineyard', 'shop', 'Wine cellar'])
  expect(await project('cellar').getByTitle('Show threads').count()).toBe(1)

  await press('Add project')
  await press('Search my folders')
  await page.getByRole('textbox', { name: 'Find a folder' }).fill('orch')
  await page.getByRole('button', { name: 'orchard ~/code' }).waitFor()
  await press('Open a folder…')
  await page.screenshot({ path: 'test/output/project-picker.png', animations: 'disabled' })
  await press('orchard')
  await answerQuestion(await app.otherWindow('Allow folder access?'), 'Allow folder')
  await page.getByLabel('Switch project. Current project: orchard').waitFor()

  await page.keyboard.press('ControlOrMeta+Shift+p')
  await page.getByRole('listbox', { name: 'Projects' }).waitFor()
  await page.screenshot({ path: 'test/output/project-switcher.png', animations: 'disabled' })
  await page.keyboard.press('Enter')
  await page.getByLabel('Switch project. Current project: vineyard').waitFor()

  await showAllSurfaces(page)
  await press('Views')
  for (const key of ['End', 'Home', 'ArrowDown', 'ArrowDown']) await page.keyboard.press(key)
  await page.screenshot({ path: 'test/output/views-menu.png', animations: 'disabled' })
  await page.keyboard.press('Enter')
  await page.locator('.sidebar-row-active [data-sidebar-nav="team"]').waitFor()
})

test('a person finds chats, keeps them in tabs, and reads two at once', async () => {
  const { app, page, row, tabs, choose, press, say } = await estate()
  await row('water').click()
  await page.keyboard.press('ControlOrMeta+k')
  await page.getByPlaceholder('Search chats, projects, actions...').fill('lease')
  await page.getByRole('option', { name: 'Barrels' }).locator('mark').waitFor()
  await takeScreenshots(page, 'palette')
  await page.keyboard.press('Enter')
  await row('barrels').and(page.locator('.sidebar-row-active')).waitFor()
  expect(await tabs.allInnerTexts()).toEqual([writtenChat.title, 'Barrels'])

  await row('barrels').click({ button: 'right' })
  await choose('Open in new window')
  await expect.poll(app.pages).toHaveLength(2)
  const otherTab = app.pages()[1]!.locator('[data-chrome-tab]')
  await otherTab.getByText('Barrels').waitFor()
  await tabs.last().dblclick()
  await page.getByRole('textbox', { name: 'Tab name' }).fill('Oak')
  await page.keyboard.press('Enter')
  await otherTab.getByText('Oak').waitFor()
  await row('barrels').getByText('Oak').waitFor()
  await page.keyboard.press('ControlOrMeta+k')
  await page.keyboard.type('oak')
  await page.getByRole('option', { name: 'Oak' }).waitFor()
  await page.getByPlaceholder('Search chats, projects, actions...').fill('lease')
  await page.getByRole('option', { name: 'Oak' }).locator('mark').waitFor()
  await page.keyboard.press('Escape')
  expect(await page.title()).toContain('Oak')

  await row('frost').click()
  await say('does not listen')
  await page.getByRole('button', { name: 'Stop' }).waitFor()
  await tabs.first().click()
  await takeScreenshots(page, 'frame')
  await tabs.last().getByRole('button', { name: 'Close tab' }).click()
  await page.getByRole('dialog', { name: 'Close this tab?' }).waitFor()
  await page.screenshot({ path: 'test/output/close-tab.png', animations: 'disabled' })
  await page.keyboard.press('Enter')
  await expect.poll(() => tabs.count()).toBe(2)

  await row('water').getByRole('button').first().focus()
  await page.keyboard.press('Shift+Tab')
  await page.keyboard.press('ArrowRight')
  await choose('Open beside')
  const beside = page.getByRole('complementary', { name: 'Split chat' })
  await beside.getByText('does not listen', { exact: true }).waitFor()
  await takeScreenshots(page, 'split-chat')
  const shell = page.locator('.sidebar-shell')
  await page.setViewportSize({ width: 800, height: 600 })
  await expect.poll(async () => (await beside.boundingBox())?.width).toBe(380)
  expect(await shell.getAttribute('data-sidebar-state')).toBe('closed')
  await press('Close split chat')
  await expect.poll(() => shell.getAttribute('data-sidebar-state')).toBe('open')

  await page.evaluate(`Date.now = () => ${Date.now() + 30 * DAY}`)
  await page.evaluate(`document.dispatchEvent(new Event('visibilitychange'))`)
  await row('barrels').getByText('1mo').waitFor()

  await row('barrels').click({ button: 'right' })
  await choose('Archive')
  await row('barrels').waitFor({ state: 'detached' })
  await page.keyboard.press('ControlOrMeta+k')
  await page.keyboard.type('oak')
  await page.getByRole('option', { name: 'Oak' }).getByText('Archived').waitFor()
})

test('on a Mac, Spotlight finds folders and a guarded one raises the question about access', async () => {
  const home = temporaryFolder()
  const [guarded, far] = [join(home, 'Documents/taxes'), join(home, 'far/away/orchard')]
  for (const folder of [guarded, far]) mkdirSync(folder, { recursive: true })
  const mac = fakeMac()
  mac.answer('mdfind', { when: '"*orch*"', stdout: `${far}\n` })
  const { page } = await startApplication({ home, env: { ...mac.env, TARQUEN_FAKE_PICK_DIRECTORY: guarded } })
  const { press } = person(page)
  await press('Find or create a project')
  await press('Search my folders')
  await page.getByRole('textbox', { name: 'Find a folder' }).fill('orch"*')
  await expect.poll(() => mac.calls('mdfind')[0]?.args[2]).toContain('== "*orch*"cd')
  await page.getByRole('textbox', { name: 'Find a folder' }).fill('orch')
  await page.getByRole('button', { name: 'orchard ~/far/away' }).waitFor()

  await press('Open a folder…')
  await press('Choose folder')
  const question = page.getByRole('alertdialog', { name: 'Grant Nuvro Full Disk Access' })
  await question.getByRole('group', { name: 'Access to Documents' }).getByText('Not now').click()
  await page.screenshot({ path: 'test/output/permission-moment.png', animations: 'disabled' })
  await press('Continue')
  await question.waitFor({ state: 'detached' })
  await expect
    .poll(() => readFileSync(join(home, '.tarquen/permission-moment.json'), 'utf8'))
    .toContain('dismissed')
})
